/**
 * Overwrites a file in place before its caller deletes it, if the user enabled that. It never
 * fails, because the file must be deleted in any case.
 */
import { randomBytes } from '#/crypto/primitives';
import { files } from '#/platform/files';
import { eraseOptions } from './eraseOptions';

const BLOCK_BYTES = 65_536;

export function overwriteFile(path: string): void {
  if (!eraseOptions().overwrite || !files.open) return;
  try {
    if (!files.exists(path)) return;
    const file = files.open(path);
    try {
      let left = file.size;
      file.offset = 0;
      while (left > 0) {
        const count = Math.min(left, BLOCK_BYTES);
        file.writeBytes(randomBytes(count));
        left -= count;
      }
    } finally {
      file.close();
    }
  } catch {
    // Overwriting is best effort, and must not keep the caller from deleting the file.
  }
}
