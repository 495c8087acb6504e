/** Reading a file must cost in proportion to its size. All files stay within the readers' limits. */
import { readWorkbook } from '#/preview/readers/sheet/readWorkbook';
import { readDocument } from '#/preview/readers/word/readDocument';
import { docx, paragraph, repeated, rowsXml, run, tableXml, xlsx } from '#test/officeFiles';
import { type Bench, ratioOf } from './measure';

const ROUNDS = 7;
const STYLES = '<cellXfs><xf/><xf numFmtId="4"/></cellXfs>';
/**
 * The range ends at row 5000, the last row of the larger sheet. The smaller sheet carries the same
 * range, though it has only 500 rows.
 */
const COLOR_SCALE = `<conditionalFormatting sqref="B1:D5000"><cfRule type="colorScale">
  <cfvo type="min"/><cfvo type="max"/><color indexed="1"/><color indexed="3"/>
  </cfRule></conditionalFormatting>`;
const SENTENCE = 'The boats came in early, and the market opened before sunrise. ';

/**
 * Builds the file up front, outside the returned function, so that a timed call pays only for
 * reading.
 */
function workbookReader(rows: number) {
  // Columns 0, 4, 8, 12 and 16 hold text and the other 15 hold numbers.
  const values = Array.from({ length: rows }, (_, row) =>
    Array.from({ length: 20 }, (_, column) => (column % 4 ? row * 13.37 + column : `Item ${row}`)),
  );
  const file = xlsx({ Sheet: rowsXml(values, 1) + COLOR_SCALE }, { 'xl/styles.xml': STYLES });
  return async () => {
    const sheet = readWorkbook(file)?.sheet(0);
    // A reader that gave up early would look fast, so a cut or partial sheet ends the benchmark.
    if (sheet?.rows.length !== rows || sheet.cut || sheet.partial)
      throw new Error('not read whole');
  };
}

function documentReader(pages: number) {
  // Makes 12 blocks: a heading, ten paragraphs and a table. The check below relies on that count,
  // so 100 pages must give 1,200 blocks.
  const page = (number: number) =>
    paragraph(`Chapter ${number}`, '<outlineLvl val="0"/>') +
    `<p>${run(SENTENCE.repeat(3))}${run(SENTENCE, '<b/>')}</p>`.repeat(10) +
    tableXml(Array(4).fill(Array(3).fill(paragraph('A cell'))));
  const file = docx(repeated(pages, page));
  return async () => {
    const result = readDocument(file);
    if (result?.blocks.length !== pages * 12 || result.cut) throw new Error('not read whole');
  };
}

export const benches: Bench[] = [
  {
    name: 'a sheet of 100,000 cells, against one of 10,000',
    limit: 20,
    ratio: () => ratioOf(workbookReader(5000), workbookReader(500), ROUNDS),
  },
  {
    name: 'a document of 100 pages, against one of 10',
    limit: 20,
    ratio: () => ratioOf(documentReader(100), documentReader(10), ROUNDS),
  },
];
