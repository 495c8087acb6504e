/*
 * Exercises an open preview from three sides: loading its bytes, resetting its choices and laying
 * out its tables. The loading tests replace the network call and the native PDF module, then run
 * the real `loadPreview` and check its result. The state tests apply `withChoice` to plain
 * objects. The table tests call `tableGrid` with a window size and compare the column at which
 * each cell starts.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { cellStyles } from '#/model/tables/tableCells';
import { chatApi } from '#/net/clients';
import { cacheFiles } from '#/platform/cacheFiles';
import { pdfNative } from '#/platform/documents/pdfNative';
import type { PdfDocument } from '#/platform/documents/pdfNative.types';
import { loadPreview } from './load/loadPreview';
import { firstState, withChoice } from './previewState';
import { tableGrid } from './table/tableGrid';

// Vitest hoists this call above the imports, so `loadPreview` already gets the stub.
vi.mock('#/platform/documents/pdfNative', () => ({ pdfNative: { open: vi.fn() } }));
// Without this, a canned answer of the spied `chatApi` method would reach the next test.
afterEach(() => vi.restoreAllMocks());

const fetching = () => vi.spyOn(chatApi, 'mediaPreviewBytes');
const MIB = 1024 * 1024;

// Each row gives the kind, the byte cap, the answer and the resulting load. The text is one byte
// longer than its cap and is shown cut, whereas null in place of bytes means too big.
test.each([
  ['text', 2 * MIB, new Uint8Array(2 * MIB + 1).fill(97), { status: 'ready', truncated: true }],
  ['json', 2 * MIB, Uint8Array.of(123, 0), { status: 'binary' }],
  ['xlsx', 8 * MIB, null, { status: 'toobig' }],
  ['docx', 8 * MIB, Uint8Array.of(1, 2), { status: 'binary' }],
  ['zip', 25 * MIB, Uint8Array.of(1, 2), { status: 'binary' }],
] as const)('a %s file is fetched up to %i bytes', async (kind, cap, bytes, load) => {
  const { signal } = new AbortController();
  const fetch = fetching().mockResolvedValue(bytes);
  expect(await loadPreview('m', kind, signal)).toMatchObject(load);
  // The third argument is true just for text and JSON, the two kinds with the 2 MiB cap.
  expect(fetch).toHaveBeenCalledWith('m', cap, cap === 2 * MIB, signal);
});

test('a failed request can be told from an unreadable file', async () => {
  fetching().mockRejectedValue(new Error('offline'));
  expect(await loadPreview('m', 'zip', new AbortController().signal)).toEqual({ status: 'failed' });
});

test('a PDF that opens after its preview has closed is closed and erased', async () => {
  fetching().mockResolvedValue(Uint8Array.of(1));
  const preview = new AbortController();
  const close = vi.fn();
  // The abort comes while the file is in the cache and the PDF is still being opened, so the
  // document arrives when nobody is left to show it.
  vi.mocked(pdfNative.open).mockImplementation(async () => {
    expect(await cacheFiles.list('cache')).toHaveLength(1);
    preview.abort();
    return { close } as unknown as PdfDocument;
  });
  await loadPreview('m', 'pdf', preview.signal);
  expect(close).toHaveBeenCalledOnce();
  // Polled, because the erasing may end after `loadPreview` has returned.
  await vi.waitFor(async () => expect(await cacheFiles.list('cache')).toEqual([]));
});

test('choices reset what depends on them', () => {
  const searching = withChoice(firstState({ name: 'a.md' }), { isSearching: true });
  expect(searching).toMatchObject({ view: 'raw', isSearching: true });
  // A nonzero match, a query and a sort are set first, so that each reset below shows.
  const busy = { ...searching, query: 'x', match: 3, sort: { column: 0, desc: true } };
  expect(withChoice(busy, { level: 'warn' })).toMatchObject({ query: 'x', match: 0 });
  expect(withChoice(busy, { view: 'formatted' })).toMatchObject({ query: '', isSearching: false });
  const otherSheet = withChoice(busy, { sheet: 1 });
  expect(otherSheet).toMatchObject({ query: '', sort: undefined, isSearching: true });
});

test('a merged range spans its columns, and dissolves when the rows are rearranged', () => {
  const rows = Array.from({ length: 3 }, () => ['a', 'b', 'c']);
  const table = { rows, cut: false, merges: [{ row: 1, col: 0, rows: 2, cols: 2 }] };
  const room = { windowWidth: 320, fontScale: 1 };
  const merged = { column: 0, width: 112, isSticky: false };
  const placesOf = (index: number, isRearranged = false) =>
    tableGrid(table, isRearranged, room).placesOf(rows[index]!, index);
  // Row 1 has two places instead of three, as the merged one covers columns 0 and 1. It is open
  // below because the range goes on in row 2, where it ends.
  expect(placesOf(1)).toMatchObject([{ ...merged, isOpenBelow: true }, { column: 2 }]);
  expect(placesOf(2)[0]).toEqual({ ...merged, isOpenBelow: false });
  expect(placesOf(1, true)).toHaveLength(3);
});

test('a text of a sheet takes in empty cells as far as it needs, but not in the header row', () => {
  const rows = [
    ['SIMPLE MONTHLY BUDGET', '', '', '', '', ''],
    ['Item', '', 'Sum', '', 'Notes', ''],
    ['Household and garden', '', '5', 'Paid in two parts', '', ''],
  ];
  const table = { sheet: true as const, rows, cut: false, top: 1, widths: Array(6).fill(4) };
  const startsOf = (index: number, windowWidth = 400) =>
    tableGrid(table, false, { windowWidth, fontScale: 1 })
      .placesOf(rows[index]!, index)
      .map(({ column }) => column);
  // The title covers columns 0 to 2, so the next place starts at 3. In the last row "Household and
  // garden" stops before the 5 in column 2, and the text in column 3 takes in column 4.
  expect(startsOf(0)).toEqual([0, 3, 4, 5]);
  expect(startsOf(1)).toEqual([0, 1, 2, 3, 4, 5]);
  expect(startsOf(2)).toEqual([0, 2, 3, 5]);
  expect(startsOf(0, 150), 'a narrow window wraps it').toEqual([0, 1, 2, 3, 4, 5]);
  // Styles are looked up by the row array itself. At 2.5 times the size, the title needs one more
  // column even though it wraps.
  cellStyles.set(rows[0]!, [{ size: 2.5 }]);
  expect(startsOf(0, 150), 'but not within a word').toEqual([0, 2, 3, 4, 5]);
});

test('columns grow with the text, and a first column that fills the window scrolls away', () => {
  const table = { rows: [['A rather long description', 'Sum']], cut: false };
  const firstAt = (fontScale: number) =>
    tableGrid(table, false, { windowWidth: 320, fontScale }).placesOf(table.rows[0]!, 0)[0];
  expect(firstAt(1)).toMatchObject({ width: 208, isSticky: true });
  // At 280 of 320 px, a sticky column would leave just 40 px for the others.
  expect(firstAt(2)).toMatchObject({ width: 280, isSticky: false });
});
