/**
 * Fetches an attachment and reads it as its kind. Whatever the file holds, the result is a status;
 * the readers of office files and PDFs are loaded when the first such file is opened.
 */
import { isUnanswered } from '#/base/errors';
import { sleep } from '#/base/retry';
import { getLocale } from '#/i18n/locale';
import { discard, writeTemporaryFile } from '#/media/files/temporaryFiles';
import { MAX_UPLOAD } from '#/model/chats/limits';
import { MAX_PREVIEW_BYTES, type PreviewKind, previewText } from '#/model/files/previewText';
import { chatApi } from '#/net/clients';
import type { PdfDocument } from '#/platform/documents/pdfNative.types';
import { MAX_OFFICE_BYTES } from '#/preview/readers/office/limits';
import type { Workbook } from '#/preview/readers/sheet/workbook';
import type { WordDocument } from '#/preview/readers/word/blocks';
import { documentText } from '#/preview/readers/word/documentText';
import { type ZipListing, zipList } from '#/preview/readers/zip/zipList';

export interface ReadyFile {
  status: 'ready';
  /** Empty for a workbook. */
  text: string;
  /** Only the beginning of the file is shown. */
  truncated: boolean;
  book?: Workbook;
  doc?: WordDocument;
}

export type PreviewLoad =
  | ReadyFile
  | { status: 'zip'; list: ZipListing }
  | { status: 'pdf'; pdf: PdfDocument }
  | { status: 'loading' | 'binary' | 'toobig' }
  | { status: 'failed'; isUnanswered?: boolean };

/** Time for the loading state to reach the screen before a reader blocks the thread. */
export const PAINT_MS = 60;

/** Files of the other kinds are text, of which a beginning can be shown. */
const WHOLE_FILE_CAPS: Partial<Record<PreviewKind, number>> = {
  xlsx: MAX_OFFICE_BYTES,
  docx: MAX_OFFICE_BYTES,
  pdf: MAX_UPLOAD,
  zip: MAX_UPLOAD,
};

export const isOffice = (kind: PreviewKind) => kind === 'xlsx' || kind === 'docx';

/** Never rejects. Aborting the signal also closes a PDF that was opened, now or later. */
export async function loadPreview(
  mediaId: string,
  kind: PreviewKind,
  signal: AbortSignal,
): Promise<PreviewLoad> {
  const cap = WHOLE_FILE_CAPS[kind];
  try {
    const bytes = await chatApi.mediaPreviewBytes(mediaId, cap ?? MAX_PREVIEW_BYTES, !cap, signal);
    if (!bytes) return { status: 'toobig' };
    const read = await readerOf(kind, signal);
    await sleep(PAINT_MS);
    if (signal.aborted) return { status: 'failed' };
    return (await readOrNull(() => read(bytes))) ?? { status: 'binary' };
  } catch (error) {
    // The file or the reader's code could not be fetched; the screen offers another try.
    return { status: 'failed', isUnanswered: isUnanswered(error) || undefined };
  }
}

type Reader = (bytes: Uint8Array) => PreviewLoad | null | undefined | Promise<PreviewLoad>;

async function readOrNull(read: () => ReturnType<Reader>) {
  try {
    return await read();
  } catch {
    // The file comes from a stranger; one that breaks its reader is shown as unreadable.
    return null;
  }
}

async function readerOf(kind: PreviewKind, signal: AbortSignal): Promise<Reader> {
  switch (kind) {
    case 'zip':
      return (bytes) => {
        const list = zipList(bytes);
        return list && { status: 'zip', list };
      };
    case 'xlsx': {
      const { readWorkbook } = await import('#/preview/readers/sheet/readWorkbook');
      return (bytes) => {
        const book = readWorkbook(bytes, getLocale());
        return book && { status: 'ready', text: '', truncated: false, book };
      };
    }
    case 'docx': {
      const { readDocument } = await import('#/preview/readers/word/readDocument');
      return (bytes) => {
        const doc = readDocument(bytes);
        return doc && { status: 'ready', text: documentText(doc.blocks), truncated: doc.cut, doc };
      };
    }
    case 'pdf': {
      const { pdfNative } = await import('#/platform/documents/pdfNative');
      return (bytes) => openPdf(pdfNative.open, bytes, signal);
    }
    default:
      return (bytes) => {
        const decoded = previewText(bytes);
        return decoded && { status: 'ready', ...decoded };
      };
  }
}

/** The phone's renderer reads only from a file, which is erased as soon as the preview ends. */
async function openPdf(
  open: (uri: string) => Promise<PdfDocument>,
  bytes: Uint8Array,
  signal: AbortSignal,
): Promise<PreviewLoad> {
  const onAbort = (step: () => void) =>
    signal.aborted ? step() : signal.addEventListener('abort', step);
  const file = await writeTemporaryFile('pdf', 'preview.pdf', bytes);
  onAbort(() => void discard(file));
  const pdf = await open(file.uri);
  onAbort(pdf.close);
  return { status: 'pdf', pdf };
}
