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
        return null;
      }
    },
    async write(text) {
      // The marks stay in memory; the next one writes the whole record again.
      await files.writeText('documents', fileName(), text).catch(() => {});
    },
  });
}
