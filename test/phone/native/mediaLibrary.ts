/** expo-media-library. The gallery keeps the name and content of what is added to it. */
import { readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { SharedObject, standIn } from '../harness/standIn';
import { pathOf } from './fileSystem';
import { expoRequest } from './permissionQuestion';

/**
 * Records each created asset in `saved`, so a test can inspect the gallery. Albums and queries are
 * bare shared objects.
 */
export const mediaLibrary = standIn({
  state: () => ({ saved: [] as { name: string; content: Buffer }[] }),
  install(host, state) {
    class Asset extends SharedObject {
      static async create(uri: string) {
        // The content is read at once, so deleting the source file later does not affect the saved
        // copy. A missing file throws and adds nothing.
        state.saved.push({ name: basename(pathOf(uri)), content: readFileSync(pathOf(uri)) });
        return new Asset();
      }
    }
    return {
      expo: {
        ExpoMediaLibrary: {},
        ExpoMediaLibraryNext: {
          Asset,
          Album: SharedObject,
          Query: SharedObject,
          requestPermissionsAsync: expoRequest(host, () => 'granted'),
        },
      },
    };
  },
});
