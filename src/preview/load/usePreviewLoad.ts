/** The load of a previewed file and of a workbook's chosen sheet. Late results are dropped. */
import { useEffect, useMemo, useState } from 'react';
import type { PreviewKind } from '#/model/files/previewText';
import type { PreviewSource } from '#/model/messages/messageBlocks';
import { tableText } from '#/model/tables/tableView';
import type { SheetTable, Workbook } from '#/preview/readers/sheet/workbook';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import { loadPreview, PAINT_MS, type PreviewLoad } from './loadPreview';

const LOADING: PreviewLoad = { status: 'loading' };

export function usePreviewLoad({ mediaId, text = '', rows }: PreviewSource, kind: PreviewKind) {
  const [fetched, setFetched] = useState(LOADING);
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new attempt fetches again, but not a new id, which the file gets when it is sent
  useEffect(() => {
    if (!mediaId) return;
    const loading = new AbortController();
    setFetched(LOADING);
    void loadPreview(mediaId, kind, loading.signal).then((load) => {
      if (!loading.signal.aborted) setFetched(load);
    });
    return () => loading.abort();
  }, [kind, attempt]);
  const inline = useMemo(
    (): PreviewLoad => ({ status: 'ready', text: rows ? tableText(rows) : text, truncated: false }),
    [text, rows],
  );
  const retry = () => setAttempt(attempt + 1);
  // A download that broke off may have cost many megabytes, so it is repeated by itself only once.
  const mayRepeat = fetched.status === 'failed' && (fetched.isUnanswered || attempt === 0);
  useRetryOnResume(mayRepeat ? retry : undefined);
  return { load: mediaId ? fetched : inline, retry };
}

interface SheetLoad {
  book: Workbook;
  sheet: number;
  table: SheetTable | null;
}

/** Undefined until the sheet has been read, and null when it is unreadable. */
export function useSheet(book: Workbook | undefined, sheet: number): SheetTable | null | undefined {
  const [read, setRead] = useState<SheetLoad>();
  useEffect(() => {
    if (!book) return;
    const timer = setTimeout(() => setRead({ book, sheet, table: book.sheet(sheet) }), PAINT_MS);
    return () => clearTimeout(timer);
  }, [book, sheet]);
  return read && read.book === book && read.sheet === sheet ? read.table : undefined;
}
