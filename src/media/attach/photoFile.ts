/**
 * A picked photo as the engine gets it. It shows at once; what is sent is made during its delivery,
 * by the preferences that held when the user sent it.
 */
import type { OutgoingFile } from '#/engine/liveChats.types';
import { discard } from '#/media/files/temporaryFiles';
import { readyPhoto } from '#/media/photos/readyPhoto';
import { IMAGE_TYPES } from '#/model/chats/limits';
import type { Coordinates } from '#/platform/pickers.types';
import { photoPref } from '#/ui/prefs/photoPref';
import { type FileDetails, outgoingFile } from './outgoingFile';

export function photoFile(picked: FileDetails, location?: Coordinates): OutgoingFile {
  const prefs = photoPref();
  const original = outgoingFile(picked);
  let isReleased = false;
  let ready: OutgoingFile | undefined;
  return {
    ...original,
    // A photo in another format, such as HEIC, is shown as a picture too.
    type: IMAGE_TYPES.includes(picked.type) ? picked.type : 'image/jpeg',
    async prepare() {
      const made = await readyPhoto(picked, prefs, location);
      if (!made) return original;
      ready = outgoingFile({ ...made, hasPreview: true });
      if (isReleased) await discard(made);
      return ready;
    },
    release() {
      isReleased = true;
      if (!ready) return original.release?.();
      ready.release?.();
      void discard(picked);
    },
  };
}
