/** Hands a CSV text to another app as a temporary file, which is removed some minutes later. */
import { Share } from 'react-native';
import { shareFile } from '#/media/files/exportFiles';
import { writeTemporaryFile } from '#/media/files/temporaryFiles';
import { fileExport } from '#/platform/fileExport';

/** With `mayShareText`, a device that can't share files shares the text as a message instead. */
export async function shareCsv(csv: string, fileName: string, mayShareText = false): Promise<void> {
  // A device that can't answer the question can't share a file either.
  if (await fileExport.canShare().catch(() => false)) {
    await shareFile(await writeTemporaryFile('csv', fileName, csv), fileName, 'text/csv');
  } else if (mayShareText) {
    await Share.share({ message: csv });
  } else {
    throw new Error('File sharing is unavailable');
  }
}
