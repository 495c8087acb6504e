/**
 * What a loaded file shows under the user's choices. A file can hold megabytes, so every step is
 * computed again only when its own inputs change.
 */
import { useMemo } from 'react';
import type { FormatResult } from '#/model/files/formattingBuffer';
import { findAll } from '#/model/files/previewLines';
import { formatPreview, type PreviewKind } from '#/model/files/previewText';
import { type PreviewView, previewViews } from '#/model/files/previewViews';
import type { PreviewSource } from '#/model/messages/messageBlocks';
import { parseDelimited } from '#/model/tables/delimited';
import { MAX_TABLE_ROWS } from '#/model/tables/tableCells';
import { viewRows } from '#/model/tables/tableView';
import type { PreviewLoad, ReadyFile } from './load/loadPreview';
import { useSheet } from './load/usePreviewLoad';
import { isLineView, type PreviewState } from './previewState';
import { logLevels, logOnly } from './records/logLevels';
import { type RecordTables, readRecords, recordViews } from './records/readRecords';
import type { ShownTable } from './table/tableGrid';

export type PreviewContent = ReturnType<typeof usePreviewContent>;

/**
 * One constant object, so that the steps depending on the file don't run again on each render
 * while it loads.
 */
const NO_FILE: ReadyFile = { status: 'ready', text: '', truncated: false };

/**
 * The records are read first, because both the list of views and the contents of the text and
 * table views depend on them. All hooks run for every kind of source, as React needs them in the
 * same order; the steps that don't apply return early with little work.
 */
export function usePreviewContent(
  source: PreviewSource,
  kind: PreviewKind,
  load: PreviewLoad,
  state: PreviewState,
) {
  const { name, rows } = source;
  const { query } = state;
  const file = load.status === 'ready' ? load : NO_FILE;
  // A source that brings its own rows has nothing to read, nor does an empty file.
  const records = useMemo(
    () => (rows || !file.text ? undefined : readRecords(name, file.text, file.truncated)),
    [name, rows, file],
  );
  const views: PreviewView[] = rows ? ['table'] : recordViews(name, previewViews(name), records);
  const lines = useLines(name, kind, file, records, state);
  const table = useTable(source, file, records, state);
  // Only archives have entries. The search ignores case, and an empty query keeps all of them.
  const entries = useMemo(() => {
    const wanted = query.toLowerCase();
    const all = load.status === 'zip' ? load.list.entries : [];
    return all.filter((entry) => entry.name.toLowerCase().includes(wanted));
  }, [load, query]);
  return { name, kind, load, file, state, records, views, entries, ...lines, ...table };
}

/**
 * Goes from formatting through the level filter and the tabs to the matches, each step working on
 * the result of the one before.
 */
function useLines(
  name: string,
  kind: PreviewKind,
  { text, truncated }: ReadyFile,
  records: RecordTables | undefined,
  { view, level, query }: PreviewState,
) {
  const formatted = useMemo((): FormatResult => {
    if (view === 'pretty' && records?.pretty !== undefined) {
      return { ok: true, text: records.pretty, limited: records.prettyLimited };
    }
    // A truncated text is shown raw, since its end is missing and it can't be parsed as a whole.
    const isFormatted = text && !truncated && (view === 'pretty' || view === 'compact');
    return formatPreview(kind, text, isFormatted ? view : 'raw');
  }, [kind, text, truncated, view, records]);
  // Only in the raw view do the line numbers of the filter agree with the lines of the file.
  const isLog = view === 'raw' && /\.log$/i.test(name);
  // Kept apart from the filter, so that choosing another level doesn't scan the text again.
  const levels = useMemo(() => (isLog ? logLevels(text) : undefined), [isLog, text]);
  const filtered = useMemo(
    () => levels && level && logOnly(text, levels.lines, level),
    [text, levels, level],
  );
  // `??` keeps an empty filter result empty instead of falling back to the whole text. When
  // formatting fails, the raw text is shown.
  const shownText = filtered?.text ?? (formatted.ok ? formatted.text : text);
  const hasGrid = isLineView(view);
  // A tab becomes four spaces and so shifts what follows by three characters. The matches are
  // therefore positions in `gridText`, not in `shownText`.
  const gridText = useMemo(
    () => (hasGrid ? shownText.replaceAll('\t', '    ') : ''),
    [hasGrid, shownText],
  );
  const matches = useMemo(() => findAll(gridText, query), [gridText, query]);
  return { formatted, levels, lineNumbers: filtered?.numbers, shownText, gridText, matches };
}

function useTable(
  { name, rows }: PreviewSource,
  { text, truncated, book }: ReadyFile,
  records: RecordTables | undefined,
  { view, sheet, list, query, sort }: PreviewState,
) {
  // A hook can't be called inside the memo below, so this runs even when there is no book.
  const sheetTable = useSheet(book, sheet);
  // The sources are tried in a fixed order: a workbook, given rows, records and last the text as
  // delimited columns. A `list` without a matching entry falls back to the default table.
  const table = useMemo((): ShownTable | undefined => {
    if (view !== 'table') return undefined;
    if (book) return sheetTable ?? undefined;
    if (rows) return { rows, cut: false };
    if (records) return records.lists?.[list]?.table ?? records.table;
    const separator = /\.tsv$/i.test(name) ? '\t' : undefined;
    return parseDelimited(text, separator, MAX_TABLE_ROWS, truncated);
  }, [view, book, sheetTable, rows, records, list, name, text, truncated]);
  // A step of its own, so that typing a query or sorting doesn't parse the file again.
  const listed = useMemo(
    () => (table ? viewRows(table.rows, query, sort, table.top) : []),
    [table, query, sort],
  );
  return { sheetTable, table, listed };
}
