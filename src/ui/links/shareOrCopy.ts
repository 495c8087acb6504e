/** Offers a text in the system's share sheet. */
import { Share } from 'react-native';
import { isAbortError } from '#/base/errors';

/** Calls `copy` where there is no share sheet, as in most desktop browsers. */
export async function shareOrCopy(message: string, copy: () => unknown): Promise<void> {
  try {
    await Share.share({ message });
  } catch (error) {
    // A browser reports a dismissed sheet as an abort.
    if (!isAbortError(error)) await copy();
  }
}
