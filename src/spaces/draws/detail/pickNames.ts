/** Reads entrants from a text or CSV file that the user picks. */
import { discard } from '#/media/files/temporaryFiles';
import { decodeText } from '#/model/files/decodeText';
import { cacheFiles } from '#/platform/cacheFiles';
import { pickers } from '#/platform/pickers';
import { parseNames } from '#/spaces/core/draws/entrantNames';

/** The picker offers every kind of file, also videos. */
const MAX_FILE_BYTES = 1024 * 1024;

/** Empty when the picker is cancelled. Rejects when the file is unreadable or too large. */
export async function pickNames(): Promise<string[]> {
  const picked = await pickers.pickDocument();
  if (!picked) return [];
  try {
    if ((picked.size ?? 0) > MAX_FILE_BYTES) throw new Error('the file is too large');
    // Not every file provider reports a size, so the read has a limit too.
    const bytes = await cacheFiles.readStart(picked.uri, MAX_FILE_BYTES + 1);
    if (bytes.length > MAX_FILE_BYTES) throw new Error('the file is too large');
    const text = decodeText(bytes, false);
    if (text === undefined) throw new Error('the file is no text');
    return parseNames(text);
  } finally {
    await discard(picked);
  }
}
