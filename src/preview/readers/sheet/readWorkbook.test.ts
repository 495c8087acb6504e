/*
 * Checks the workbook reader from zipped bytes to finished tables, with small packages built in
 * memory. Many cases go through `sheetOf`, which wraps one sheet's XML in a workbook; the rule
 * cases go through `ruled`, which adds fixed cells and looks. Looks, links, text runs and sort
 * values are not part of the sheet object: they stand in shared maps keyed by the row array
 * itself, so a test has to look them up with the very rows it got back.
 */
import { expect, test } from 'vitest';
import { cellLinks, cellRuns, cellStyles, sortValues } from '#/model/tables/tableCells';
import {
  anchorXml,
  gif,
  type Parts,
  packZip,
  relationsXml,
  repeated,
  rowsXml,
  xlsx,
} from '#test/officeFiles';
import { SAMPLE_WORKBOOK } from '#test/officeSamples';
import { readWorkbook } from './readWorkbook';

/**
 * The second `!` only quiets the type checker: a sheet that can't be read still comes back as
 * null, which one test relies on.
 */
const sheetOf = (xml: string, more?: Parts) => readWorkbook(xlsx({ A: xml }, more))!.sheet(0)!;
const cell = (reference: string, value: string | number) =>
  `<c r="${reference}"><v>${value}</v></c>`;

test('reads a workbook with its looks, links, notes and figures', () => {
  const book = readWorkbook(packZip(SAMPLE_WORKBOOK), 'id')!;
  expect(book).toMatchObject({ names: ['Sales', 'Dates'], colors: ['#00b050', undefined] });
  const sheet = book.sheet(0)!;
  expect(sheet).toStrictEqual({
    sheet: true,
    cut: false,
    top: 1,
    rows: [
      ['Harvest 2024', ''],
      ['Fruit', 'Amount'],
      ['Mango', '1.250,50'],
      ['Lime', '(80,00)'],
      ['Papaya', '300,00'],
    ],
    merges: [{ row: 0, col: 0, rows: 1, cols: 2 }],
    widths: [20, undefined],
    notes: [{ mark: 'B4', text: 'A refund' }],
    figures: [
      { at: 'C2', chart: expect.objectContaining({ labels: ['1', '2', '3'] }) },
      { at: 'AA10', width: 200, height: 100, src: expect.stringMatching(/^data:image\/gif/) },
    ],
  });
  const [title, header, mango, lime] = sheet.rows;
  expect(cellRuns.get(title!)).toEqual([[{ text: 'Harvest ' }, { text: '2024', bold: true }]]);
  expect(cellStyles.get(header!)![0]).toEqual({
    fill: '#4472c4',
    color: '#ffffff',
    bold: true,
    border: 'b',
  });
  expect(cellStyles.get(mango!)).toMatchObject([
    { fill: '#dae3f3' },
    { fill: '#00ff00', bar: { size: 1, color: '#a2b9e2' } },
  ]);
  // The bars run from the lowest amount, -80, to the highest, 1250.50, so this row gets the
  // minimum size of 0.04 and the mango row the full 1.
  expect(cellStyles.get(lime!)![1]).toMatchObject({
    color: '#e11d48',
    indent: 1,
    bar: { size: 0.04 },
  });
  // The cell shows "(80,00)", but it sorts by the number -80.
  expect([cellLinks.get(mango!)![0]!.host, sortValues.get(lime!)![1]]).toEqual([
    'example.org',
    -80,
  ]);
  expect(book.sheet(1)!.rows).toEqual([['Picked'], ['01/01/2024']]);
  // The book lists two sheets, so index 2 has no path and gives null instead of throwing.
  expect(book.sheet(2)).toBeNull();
});

// Skipping the "veryHidden" sheet leaves an empty list, which makes the whole workbook null. A
// document type declaration fails the scan of one sheet, so there the workbook opens and only the
// sheet is null.
test('gives null without a visible sheet, and for a sheet that is refused', () => {
  expect(
    readWorkbook(packZip({ 'xl/workbook.xml': '<sheet name="A" state="veryHidden"/>' })),
  ).toBeNull();
  expect(sheetOf('<!DOCTYPE a>')).toBeNull();
});

/**
 * A cell's `s` is a position in `cellXfs`: 1 picks format 3, with thousands separators, and 2
 * picks format 14, a date.
 */
const FORMATS = {
  'xl/styles.xml': '<cellXfs><xf/><xf numFmtId="3"/><xf numFmtId="14"/></cellXfs>',
};

// The edge cases: "constructor" is no valid index into the shared texts; a formula shows itself
// only when it has no stored value, not when that value is empty; 1e999 is too large for a number
// and keeps its written form; -1 can't be a date and stays a number.
test.each([
  ['<c t="b"><v>1</v></c>', 'TRUE'],
  ['<c t="e"><v>#N/A</v></c>', '#N/A'],
  ['<c t="s"><v>constructor</v></c>', ''],
  ['<c><f>A1+1</f></c>', '=A1+1'],
  ['<c t="str"><f>IF(A1,"","")</f><v></v></c>', ''],
  ['<c><v>0.30000000000000004</v></c>', '0.3'],
  ['<c><v>1e999</v></c>', '1e999'],
  ['<c s="1"><v>-12345678901234567890</v></c>', '-12,345,678,901,234,567,890'],
  ['<c s="2"><v>-1</v></c>', '-1'],
])('shows %s as "%s"', (xml, expected) => {
  // The second cell holds 1, so the row has content even where the first one shows nothing.
  expect(sheetOf(`<row>${xml}<c><v>1</v></c></row>`, FORMATS).rows[0]![0]).toBe(expected);
});

// Targets resolve against the folder of the main part, except "/looks.xml", which starts at the
// package root. The result "7.0" shows that the styles were found and that the file's own format 9
// wins over the built-in percent format of that number.
test('finds the parts of a workbook by their relationships, also behind backslashes', () => {
  const book = readWorkbook(
    packZip({
      '_rels\\.rels': relationsXml({ officeDocument: 'book\\main.xml' }),
      'book\\main.xml': '<workbook><sheets><sheet name="A" id="first"/></sheets></workbook>',
      'book\\_rels\\main.xml.rels': relationsXml({
        first: 'sheets\\a.xml',
        styles: '/looks.xml',
        sharedStrings: 'texts.xml',
      }),
      'book\\sheets\\a.xml': `<worksheet><row><c t="s"><v>0</v></c>${cell('B1', 7)}</row></worksheet>`,
      'book\\texts.xml': '<sst><si><t>Fruit</t></si></sst>',
      'looks.xml': '<numFmt numFmtId="9" formatCode="0.0"/><cellXfs><xf numFmtId="9"/></cellXfs>',
    }),
  );
  expect(book?.sheet(0)?.rows).toEqual([['Fruit', '7.0']]);
});

// Day 0 is 1 January 1904 in this system. The replaced workbook part carries the flag.
test('counts dates from 1904 when the workbook says so', () => {
  const main = { 'xl/workbook.xml': '<workbookPr date1904="true"/><sheet id="sheet1"/>' };
  expect(sheetOf(rowsXml([[0]], 2), { ...FORMATS, ...main }).rows).toEqual([['1/1/1904']]);
});

test('joins fonts, fills, borders and alignment into a look', () => {
  const styles = `<fonts><font><sz val="11"/></font>
    <font><b val="false"/><i val="true"/><u val="none"/><strike val="0"/><sz val="14"/><color rgb="red"/></font></fonts>
    <fills><fill><patternFill patternType="solid"><fgColor theme="0" tint="-0.25"/></patternFill></fill></fills>
    <borders><border><left style="thin"/><top style="none"/><bottom style="thin"/></border></borders>
    <cellStyleXfs><xf/></cellStyleXfs>
    <cellXfs><xf fontId="1"><alignment horizontal="center" vertical="center" indent="12"/></xf></cellXfs>`;
  // The blank row before the value is kept and the one after it is dropped.
  const { rows } = sheetOf(`<row><c/></row>${rowsXml([[1]])}<row><c/></row>`, {
    'xl/styles.xml': styles,
  });
  expect(rows).toEqual([[''], ['1']]);
  // Size is relative to the first font: 14 / 11 gives 1.27. The tint of -0.25 darkens white from
  // 255 to 191, which is bf. The indent of 12 is held to 8, and the colour "red" is no hex value,
  // so no text colour appears.
  expect(cellStyles.get(rows[0]!)).toEqual([
    {
      italic: true,
      size: 1.27,
      fill: '#bfbfbf',
      border: 'lb',
      align: 'center',
      valign: 'middle',
      indent: 8,
    },
  ]);
});

// Column B and row 2 are hidden, so the merge A1:C2 shrinks to one row by two columns, and B3:B40
// disappears with its column. The 36 blank rows between 3 and 40 are shortened to 10.
test('removes hidden rows and columns, and shortens long gaps', () => {
  const sheet = sheetOf(`<col min="2" max="2" hidden="1"/><pane state="frozen" ySplit="3"/>
    <row r="1">${cell('A1', 1)}${cell('B1', 2)}${cell('C1', 3)}</row>
    <row r="1e20" hidden="1">${cell('A2', 4)}</row><row r="2.5">${cell('C3', 5)}</row>
    <row r="40">${cell('A40', 6)}</row><mergeCell ref="A1:C2"/><mergeCell ref="B3:B40"/>`);
  expect(sheet.rows).toEqual([['1', ''], ['', '5'], ...Array(10).fill(['', '']), ['6', '']]);
  expect(sheet).toMatchObject({ top: 1, merges: [{ row: 0, col: 0, rows: 1, cols: 2 }] });
});

// BH is column 60, the last that fits, and BI is column 61. The links follow the rows in the XML,
// so a sheet that is cut must still be scanned to its end.
test('says when rows or columns were left out, and still reads the links after them', () => {
  expect(['BH1', 'BI1'].map((at) => sheetOf(`<row>${cell(at, 1)}</row>`).cut)).toEqual([
    false,
    true,
  ]);
  const { rows, cut } = sheetOf(
    `${rowsXml(Array(6000).fill([1]))}<hyperlink ref="A2:A9" id="a"/>`,
    {
      'xl/worksheets/_rels/sheet1.xml.rels': relationsXml({ a: 'https://example.org' }),
    },
  );
  expect([rows.length, cut, cellLinks.has(rows[1]!)]).toEqual([5001, true, true]);
});

// Two charts and two pictures can't be resolved, yet each kind is named once. The third anchor has
// a negative width, so the figure takes the GIF's own 64 by 48.
test('names each kind of lost figure once, and ignores an anchor size that is not positive', () => {
  const anchors = repeated(
    2,
    () => anchorXml(0, 0, '<chart id="x"/>') + anchorXml(0, 0, '<blip/>'),
  );
  const sheet = sheetOf('', {
    'xl/worksheets/_rels/sheet1.xml.rels': relationsXml({ a: '../drawings/drawing1.xml' }),
    'xl/drawings/drawing1.xml':
      anchors + anchorXml(1, 2, '<ext cx="-952500" cy="952500"/><blip embed="a"/>'),
    'xl/drawings/_rels/drawing1.xml.rels': relationsXml({ a: '/a.gif' }),
    'a.gif': gif(64, 48),
  });
  expect(sheet).toMatchObject({
    lost: ['chart', 'picture'],
    figures: [{ at: 'B3', width: 64, height: 48 }],
  });
});

/** The looks of the cells 5, 9, 9, 1 and "Pear" under rules; "dxfId" 0 is bold and red, 1 blue and italic. */
function ruled(rules: string) {
  // The border's green must not turn up as a text colour; the exact comparison of the first look
  // in the priority test would show it.
  const dxfs = `<dxfs><dxf><font><b/></font><bgColor rgb="FF0000"/><border><color rgb="00FF00"/></border></dxf>
    <dxf><font><i/></font><bgColor rgb="0000FF"/></dxf></dxfs>`;
  // Column B exists for the formulas that compare two cells; the rules cover column A only.
  const cells = rowsXml([
    [5, 5],
    [9, 0],
    [9, 9],
    [1, 0],
    ['Pear', 'PEAR'],
  ]);
  const { rows, partial } = sheetOf(
    `${cells}<conditionalFormatting sqref="A1:A5">${rules}</conditionalFormatting>`,
    { 'xl/styles.xml': dxfs },
  );
  return { looks: rows.map((row) => cellStyles.get(row)?.[0]), partial };
}
const rule = (attributes: string, ...formulas: string[]) =>
  `<cfRule dxfId="0" ${attributes}>${formulas.map((text) => `<formula>${text}</formula>`).join('')}</cfRule>`;

// One mark for each row: "x" where the rule gave a look. For A1=B1 the rows compare 5=5, 9=0, 9=9,
// 1=0 and Pear=PEAR, and case is ignored, hence "x.x.x". The average of 5, 9, 9 and 1 is 6, so 5
// and 1 lie below it, and the text takes no part.
test.each([
  [rule('type="cellIs" operator="greaterThan"', '5'), '.xx..'],
  [rule('type="cellIs" operator="notBetween"', '$A$4', '5'), '.xx.x'],
  [rule('type="expression"', 'A1=B1'), 'x.x.x'],
  [rule('type="expression"', '=OR(AND($B1&lt;>0,A1&lt;9),A1>"a,b")'), 'x...x'],
  [rule('type="beginsWith" text="pE"'), '....x'],
  [rule('type="uniqueValues"'), 'x..xx'],
  [rule('type="top10" rank="1"'), '.xx..'],
  [rule('type="top10" rank="50" percent="1" bottom="1"'), 'x..x.'],
  [rule('type="aboveAverage" aboveAverage="0"'), 'x..x.'],
  [rule('type="expression"', 'MOD(ROW(),2)=0'), 'partial'],
  [rule('type="constructor"'), 'partial'],
])('%s matches %s', (xml, expected) => {
  const { looks, partial } = ruled(xml);
  expect(partial ? 'partial' : looks.map((look) => (look ? 'x' : '.')).join('')).toBe(expected);
});

// Priority decides, not the order in the XML. The 5 matches priority 1 and stops, so it never
// turns italic but still gets its icon. The 1 takes bold and red from priority 2, then only italic
// from priority 3, because its fill is already set.
test('the first rule wins each field, and a stop holds off all but graded rules', () => {
  const { looks } = ruled(`<cfRule type="notContainsBlanks" dxfId="1" priority="3"/>
    ${rule('type="cellIs" operator="equal" priority="1" stopIfTrue="1"', '5')}
    ${rule('type="cellIs" operator="equal" priority="2"', '1')}
    <cfRule type="iconSet" priority="4"><iconSet iconSet="3Arrows"><cfvo type="percent" val="0"/>
    <cfvo type="percent" val="33"/><cfvo type="percentile" val="67"/></iconSet></cfRule>`);
  // The icon steps are 1 + 8 * 0.33 = 3.64 and the 67th percentile, 9, so 5 gets the middle icon,
  // 9 the top one and 1 the bottom one.
  expect(looks[0]).toEqual({ bold: true, fill: '#ff0000', icon: { char: '►', color: '#d97706' } });
  expect(looks[1]).toMatchObject({ italic: true, fill: '#0000ff', icon: { char: '▲' } });
  expect(looks[3]).toMatchObject({
    bold: true,
    italic: true,
    fill: '#ff0000',
    icon: { char: '▼' },
  });
});

test("escaped characters, ISO dates and a rule's number format show as in an office program", () => {
  const styles = `<numFmt numFmtId="200" formatCode="dd/mm/yyyy hh:mm"/>
    <cellXfs><xf/><xf numFmtId="200"/></cellXfs>
    <dxfs><dxf><numFmt numFmtId="2" formatCode="0.00"/></dxf></dxfs>`;
  // "_x000D_" is an escaped carriage return and "_x005F_" an escaped underscore. The latter must
  // be decoded once only, or "_x0041_" would turn into "A".
  const cells = `<c t="str"><v>a_x000D_\nb_x005F_x0041_</v></c>
    <c t="d" s="1"><v>2024-03-05T14:30:00</v></c><c t="d" s="1"><v>soon</v></c>
    ${cell('D1', 10)}${cell('E1', 20)}`;
  // This look has nothing but a number format, so a match changes the cell's text: 10 is below 15
  // and becomes "10.00", while 20 stays as it is.
  const rule = `<conditionalFormatting sqref="D1:E1">
    <cfRule type="cellIs" operator="lessThan" dxfId="0"><formula>15</formula></cfRule>
    </conditionalFormatting>`;
  const { rows } = sheetOf(`<sheetData><row>${cells}</row></sheetData>${rule}`, {
    'xl/styles.xml': styles,
  });
  expect(rows).toEqual([['a\nb_x0041_', '05/03/2024 14:30', 'soon', '10.00', '20']]);
});
