/** Replaces the platform's recorder in unit tests. A recording is a file in the cache. */
import { vi } from 'vitest';
import { audio } from '#/platform/audio';
import { cacheFiles } from '#/platform/cacheFiles';
import { permissions } from '#/platform/permissions';

export interface FakeMicrophone {
  /** How many recorders hold the microphone. */
  open: number;
  sound: Uint8Array;
  onPrepare?(): void;
}

export function fakeMicrophone(): FakeMicrophone {
  const microphone: FakeMicrophone = { open: 0, sound: Uint8Array.of(1) };
  vi.spyOn(permissions, 'read').mockResolvedValue('granted');
  vi.spyOn(audio, 'createRecorder').mockImplementation(() => {
    let uri: string | null = null;
    return {
      async prepare() {
        uri = (await cacheFiles.write(`cache/Audio/${++microphone.open}`, microphone.sound)).uri;
        microphone.onPrepare?.();
      },
      record() {},
      async stop() {
        if (uri) microphone.open--;
        return uri;
      },
      uri: () => uri,
    };
  });
  return microphone;
}
