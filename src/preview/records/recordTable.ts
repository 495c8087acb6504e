/** Lays JSON records out as a table: one row for each record, one column for each key path. */
import {
  type DelimitedTable,
  MAX_TABLE_COLUMNS,
  sortValues,
  wholeText,
} from '#/model/tables/tableCells';
import { canExpand, isObject, pair, parts, pathOf } from './compactJson';

export interface RecordTable extends DelimitedTable {
  /** Each row has its record's JSON in `wholeText`. */
  records: true;
}

/** `json` is compact; `number` is the record's line or its place in a list, from 1. */
export interface NumberedRecord {
  number: number;
  json: string;
}

const MAX_DEPTH = 6;
const MAX_CELL = 300;
const MAX_LISTED = 5;

const shortened = (text: string) => (text.length > MAX_CELL ? `${text.slice(0, MAX_CELL)}…` : text);

/**
 * Strings are decoded, and [1,2,3] becomes "1, 2, 3". With more than five elements, or any nested
 * one, only the count is shown: six give "[6]".
 */
function cell(json: string): string {
  if (json.startsWith('"')) return shortened(JSON.parse(json));
  if (!json.startsWith('[') || json === '[]') return shortened(json);
  const elements = parts(json);
  const isListed = elements.length <= MAX_LISTED && !elements.some((part) => /^[[{]/.test(part));
  return isListed ? shortened(elements.map(cell).join(', ')) : `[${elements.length}]`;
}

type Field = [path: string, json: string];

/**
 * {"a":{"b":1},"c":{}} gives a.b with 1 and c with {}. An empty object is kept as a field, since
 * expanding it would make it vanish.
 */
function flatten(json: string, parent = '', depth = 0, fields: Field[] = []): Field[] {
  for (const member of parts(json)) {
    const [key, value] = pair(member);
    const path = pathOf(parent, key);
    if (canExpand(path, value) && value !== '{}' && depth < MAX_DEPTH) {
      flatten(value, path, depth + 1, fields);
    } else fields.push([path, value]);
  }
  return fields;
}

/** Undefined when no record has a field. */
export function tableOf(records: readonly NumberedRecord[], cut: boolean): RecordTable | undefined {
  const columns = new Map<string, number>();
  let isNarrow = false;
  const rows = records.map(({ number, json }) => {
    const row = [String(number)];
    const numbers: (number | string | undefined)[] = [number];
    // A record that isn't an object gets a single field, named "value".
    const fields: Field[] = isObject(json) ? flatten(json) : [['value', json]];
    for (const [path, value] of fields) {
      // Columns open in the order in which their paths first appear. Index 0 is taken by the
      // record's number, so they start at 1.
      if (!columns.has(path) && columns.size < MAX_TABLE_COLUMNS) {
        columns.set(path, columns.size + 1);
      }
      const column = columns.get(path);
      // A field that finds no column left is only marked here; the record's full JSON still has
      // it.
      if (column === undefined) isNarrow = true;
      else {
        row[column] = cell(value);
        // Numbers stay JSON text, so no digits are lost.
        numbers[column] = /^-?\d/.test(value) ? value : undefined;
      }
    }
    // Both stores use the row array itself as the key, so rows must be changed in place and not
    // copied.
    wholeText.set(row, json);
    sortValues.set(row, numbers);
    return row;
  });
  if (columns.size === 0) return undefined;
  // Rows laid out before a later column appeared are too short, and others have gaps. All get the
  // empty text there.
  for (const row of rows) for (let at = 1; at <= columns.size; at++) row[at] ??= '';
  const header = ['#', ...[...columns.keys()].map(shortened)];
  return { rows: [header, ...rows], cut, records: true, narrow: isNarrow || undefined };
}
