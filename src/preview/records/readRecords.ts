/** Finds the records in JSON lines, in logs made of them and in JSON documents. */
import { formatJson } from '#/model/files/formatJson';
import { formattingBuffer } from '#/model/files/formattingBuffer';
import type { PreviewView } from '#/model/files/previewViews';
import { MAX_TABLE_ROWS } from '#/model/tables/tableCells';
import { canExpand, isObject, pair, parts, pathOf } from './compactJson';
import { type NumberedRecord, type RecordTable, tableOf } from './recordTable';

export interface RecordList {
  /** The key path of the list in its document. */
  name: string;
  table: RecordTable;
}

export interface RecordTables {
  table?: RecordTable;
  /** Of line-based files: every record indented. */
  pretty?: string;
  /** The indented text was too long, so `pretty` is the file as written. */
  prettyLimited?: true;
  /** The numbers of the lines that aren't JSON. */
  broken: number[];
  /** Of a JSON object: its lists of records, the longest first. */
  lists?: RecordList[];
}

const MAX_LISTS = 10;
const MAX_LIST_DEPTH = 3;
const MAX_BROKEN_LOG_LINES = 20;
const MIN_LOG_SHARE = 0.8;

const isLog = (name: string) => /\.log$/i.test(name);
const isDocument = (name: string) => /\.json$/i.test(name);

/** `isCut` says that the text is only the beginning of the file. */
export function readRecords(name: string, text: string, isCut = false): RecordTables | undefined {
  if (isLog(name) || /\.(jsonl|ndjson)$/i.test(name)) return fromLines(text, isCut, isLog(name));
  // A JSON document that is cut off can't be parsed, whereas line-based files keep their complete
  // lines.
  return isDocument(name) && !isCut ? fromDocument(text) : undefined;
}

export function recordViews(
  name: string,
  views: PreviewView[],
  records: RecordTables | undefined,
): PreviewView[] {
  // Without records the caller's views stay as they are. Otherwise the order depends on the kind
  // of file, and a log starts with its raw text.
  if (!records) return views;
  const table: PreviewView[] = records.table ? ['table'] : [];
  if (isDocument(name)) return ['pretty', ...table, 'compact', 'raw'];
  return isLog(name) ? ['raw', 'pretty', ...table] : ['pretty', ...table, 'raw'];
}

function fromLines(text: string, isCut: boolean, isLogFile: boolean): RecordTables | undefined {
  const lines = text.split('\n');
  // The last line of a cut text may be incomplete and would be reported as broken.
  if (isCut) lines.pop();
  const records: NumberedRecord[] = [];
  const broken: number[] = [];
  const pretty = prettyLines();
  let valid = 0;
  let objects = 0;
  for (let number = 1; number <= lines.length; number++) {
    const line = lines[number - 1]!.trim();
    if (!line) continue;
    const compact = formatJson(line, 'compact');
    if (compact.ok) {
      // Counting goes on past the row limit, because the shares below and the table's cut mark
      // need the full number.
      if (++valid <= MAX_TABLE_ROWS) records.push({ number, json: compact.text });
      if (isObject(compact.text)) objects++;
      pretty.addRecord(line);
    } else {
      broken.push(number);
      pretty.add(`⚠ ${number}: ${line}`);
      // Gives up early on a log that is mostly plain text: with 20 objects or fewer, the 21st
      // broken line ends the work.
      if (isLogFile && broken.length > Math.max(MAX_BROKEN_LOG_LINES, objects)) return undefined;
    }
  }
  // A log with 8 objects and 2 broken lines passes, since 8 is not below 0.8 × 10. With 7 and 3 it
  // is no longer treated as records.
  if (!valid || (isLogFile && objects < MIN_LOG_SHARE * (valid + broken.length))) return undefined;
  // At least half of the valid lines must be objects for a table: 3 of 6 are enough, 3 of 7 are
  // not. The indented text is given either way.
  const table = valid <= 2 * objects ? tableOf(records, valid > MAX_TABLE_ROWS) : undefined;
  return { table, broken, ...pretty.result(text) };
}

/**
 * Collects the entries in file order, with a line break before each one but the first.
 */
function prettyLines() {
  const buffer = formattingBuffer();
  let separator = '';
  function add(entry: string) {
    buffer.append(separator + entry);
    separator = '\n';
  }
  return {
    add,
    addRecord(line: string) {
      // Once the buffer is full, further records aren't formatted at all.
      if (buffer.limited) return;
      const result = formatJson(line, 'pretty');
      if (result.ok && result.limited) buffer.stop();
      else add(result.ok ? result.text : line);
    },
    result(input: string) {
      const result = buffer.result(input);
      return result.ok ? { pretty: result.text, prettyLimited: result.limited } : {};
    },
  };
}

function fromDocument(text: string): RecordTables | undefined {
  // Two cheap signs come first, because formatting reads the whole text.
  if (!/^\s*[[{]/.test(text) || !/\[\s*\{/.test(text)) return undefined;
  const compact = formatJson(text.trim(), 'compact');
  if (!compact.ok) return undefined;
  if (!isObject(compact.text)) {
    // A list at the root has no key path, so it gives a table without `lists`.
    const table = listTable(compact.text);
    return table && { table, broken: [] };
  }
  // Every table has one header row, so comparing the row counts compares the records. Lists of
  // equal length keep their order in the document.
  const lists = listsIn(compact.text).sort((a, b) => b.table.rows.length - a.table.rows.length);
  return lists[0] && { table: lists[0].table, lists, broken: [] };
}

function listTable(array: string): RecordTable | undefined {
  // One element beyond the limit shows that the list goes on, without splitting the rest. A single
  // element that isn't an object rules the list out, and an empty list fails in `tableOf` for want
  // of columns.
  const elements = parts(array, MAX_TABLE_ROWS + 1);
  if (!elements.every(isObject)) return undefined;
  const records = elements.slice(0, MAX_TABLE_ROWS).map((json, at) => ({ number: at + 1, json }));
  return tableOf(records, elements.length > MAX_TABLE_ROWS);
}

/**
 * Goes depth first and adds to one shared `lists`, so the inner calls' results can be ignored.
 * Names have at most three keys: a list at a.b.c is found, one at a.b.c.d is not.
 */
function listsIn(json: string, parent = '', depth = 1, lists: RecordList[] = []): RecordList[] {
  for (const member of parts(json)) {
    // The limit takes the first lists found, before the caller sorts them by length.
    if (lists.length === MAX_LISTS) break;
    const [key, value] = pair(member);
    const name = pathOf(parent, key);
    // The text is compact, so these two characters are enough to tell a list that begins with an
    // object.
    const table = value.startsWith('[{') && listTable(value);
    if (table) lists.push({ name, table });
    else if (canExpand(name, value) && depth < MAX_LIST_DEPTH)
      listsIn(value, name, depth + 1, lists);
  }
  return lists;
}
