/** Where the marks of played voice notes are kept: one file for each server. */
import { scoped } from '#/base/serverList';
import { initVoicePlayed } from '#/model/marks/voicePlayed';
import { files } from '#/platform/files';

const fileName = () => `${scoped('voice-played')}.json`;

export async function initVoicePlayedPref(): Promise<void> {
  await initVoicePlayed({
    async read() {
      try {
        return files.readTextSync('documents', fileName());
      } catch {
        // There is no file until the first voice note has been played.
        return null;
      }
    },
    async write(text) {
      // A failed write is ignored: the marks stay in memory, and the next write stores them all.
      await files.writeText('documents', fileName(), text).catch(() => {});
    },
  });
}
