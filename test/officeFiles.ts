/**
 * Makes archives, documents and workbooks for unit tests, journeys and benchmarks.
 * The XML is written without namespace prefixes, which the readers drop anyway.
 */
import { crc32, deflateRawSync } from 'node:zlib';

export type Parts = Record<string, string | Uint8Array>;

/** Packs `{path: content}` into a ZIP archive. A path that ends in "/" is a folder. */
export function packZip(parts: Parts, { isStored = false } = {}): Buffer {
  const entries: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const [path, content] of Object.entries(parts)) {
    const name = Buffer.from(path);
    const data = Buffer.from(content);
    const packed = isStored ? data : deflateRawSync(data);
    // The local header and the directory's header have these fields in common.
    const common = Buffer.alloc(26);
    common.writeUInt16LE(20, 0);
    common.writeUInt16LE(isStored ? 0 : 8, 4);
    common.writeUInt32LE(crc32(data), 10);
    common.writeUInt32LE(packed.length, 14);
    common.writeUInt32LE(data.length, 18);
    common.writeUInt16LE(name.length, 22);
    const place = Buffer.alloc(14);
    place.writeUInt32LE(offset, 10);
    directory.push(Buffer.concat([Buffer.from('PK\x01\x02\x14\x00'), common, place, name]));
    entries.push(Buffer.concat([Buffer.from('PK\x03\x04'), common, name, packed]));
    offset += entries.at(-1)!.length;
  }
  const listing = Buffer.concat(directory);
  const end = Buffer.alloc(22);
  end.write('PK\x05\x06');
  end.writeUInt16LE(entries.length, 8);
  end.writeUInt16LE(entries.length, 10);
  end.writeUInt32LE(listing.length, 12);
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...entries, listing, end]);
}

export const repeated = (count: number, xmlOf: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => xmlOf(index)).join('');

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/**
 * A relationship part from `{id: target}`; a target with a scheme is external. The id also names
 * the kind of relationship, such as "styles".
 */
export function relationsXml(targets: Record<string, string>): string {
  const rows = Object.entries(targets).map(([id, target]) => {
    const mode = /^\w+:/.test(target) ? ' TargetMode="External"' : '';
    return `<Relationship Id="${id}" Type="relationships/${id}" Target="${escaped(target)}"${mode}/>`;
  });
  return `<Relationships>${rows.join('')}</Relationships>`;
}

export const run = (text: string, properties = '') =>
  `<r><rPr>${properties}</rPr><t>${escaped(text)}</t></r>`;

export const paragraph = (text: string, properties = '') =>
  `<p><pPr>${properties}</pPr>${run(text)}</p>`;

/** A document's table from the XML of each cell's content. */
export function tableXml(rows: string[][], properties = ''): string {
  const rowXml = (cells: string[]) =>
    `<tr>${cells.map((cell) => `<tc>${cell}</tc>`).join('')}</tr>`;
  return `<tbl><tblPr>${properties}</tblPr>${rows.map(rowXml).join('')}</tbl>`;
}

export const documentParts = (body: string, more: Parts = {}): Parts => ({
  'word/document.xml': `<document><body>${body}</body></document>`,
  ...more,
});

export const docx = (body: string, more?: Parts) => packZip(documentParts(body, more));

/** A sheet's rows from their values; numbers get the cell format `style`. */
export function rowsXml(rows: (string | number)[][], style = 0): string {
  const cell = (value: string | number) =>
    typeof value === 'number'
      ? `<c s="${style}"><v>${value}</v></c>`
      : `<c t="inlineStr"><is><t>${escaped(value)}</t></is></c>`;
  return rows.map((row) => `<row>${row.map(cell).join('')}</row>`).join('');
}

/** `sheets` is `{name: content}`; the parts are xl/worksheets/sheet1.xml and so on. */
export function workbookParts(sheets: Record<string, string>, more: Parts = {}): Parts {
  const list = Object.entries(sheets).map(([name, xml], index) => ({
    name,
    xml,
    id: `sheet${index + 1}`,
  }));
  const tabs = list.map(({ name, id }) => `<sheet name="${name}" id="${id}"/>`);
  return {
    'xl/workbook.xml': `<workbook><sheets>${tabs.join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relationsXml(
      Object.fromEntries(list.map(({ id }) => [id, `worksheets/${id}.xml`])),
    ),
    ...Object.fromEntries(
      list.map(({ id, xml }) => [`xl/worksheets/${id}.xml`, `<worksheet>${xml}</worksheet>`]),
    ),
    ...more,
  };
}

export const xlsx = (sheets: Record<string, string>, more?: Parts) =>
  packZip(workbookParts(sheets, more));

export const pointsXml = (values: (string | number)[]) =>
  values.map((value, index) => `<pt idx="${index}"><v>${value}</v></pt>`).join('');

/** One chart-type element, such as "barChart", with a series for each list of values. */
export function plotXml(kind: string, series: (string | number)[][], properties = ''): string {
  const content = series.map((values) => `<ser><val>${pointsXml(values)}</val></ser>`);
  return `<${kind}>${properties}${content.join('')}</${kind}>`;
}

/** A sheet drawing's anchor at a cell; column and row count from 0. */
export const anchorXml = (column: number, row: number, content: string) =>
  `<twoCellAnchor><from><col>${column}</col><row>${row}</row></from>${content}</twoCellAnchor>`;

/** A GIF of one black pixel that claims the given size. */
export function gif(width = 1, height = 1): Buffer {
  const screen = Buffer.from('GIF89a\0\0\0\0\x80\0\0', 'latin1');
  screen.writeUInt16LE(width, 6);
  screen.writeUInt16LE(height, 8);
  const colors = [0, 0, 0, 255, 255, 255];
  const image = [0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, 0x44, 1, 0, 0x3b];
  return Buffer.concat([screen, Buffer.from([...colors, ...image])]);
}
