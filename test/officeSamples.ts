/** One small document and one small workbook that use most of what the readers know. */
import {
  anchorXml,
  documentParts,
  gif,
  paragraph,
  plotXml,
  relationsXml,
  rowsXml,
  run,
  tableXml,
  workbookParts,
} from './officeFiles';

const LIST_ITEM = '<numId val="1"/><ilvl val="0"/>';
const drawing = (content: string) =>
  `<p><r><inline><extent cx="952500" cy="476250"/>${content}</inline></r></p>`;

export const SAMPLE_DOCUMENT = documentParts(
  [
    paragraph('Harvest report', '<pStyle val="H1"/>'),
    `<p><pPr><ind left="720" hanging="360"/><spacing before="0" after="150" line="360"/></pPr>
      ${run('Mangoes ', '<b/><color val="C00000"/><sz val="22"/>')}
      <hyperlink id="web">${run('did well')}</hyperlink><r><footnoteReference id="2"/></r></p>`,
    paragraph('Pick', LIST_ITEM),
    paragraph('Pack', LIST_ITEM),
    `<p><pPr><tabs><tab val="right" leader="dot" pos="4500"/></tabs></pPr>
      <r><t>Total</t><tab/><t>12</t></r></p>`,
    tableXml(
      [
        [paragraph('Fruit'), paragraph('Crates')],
        [`<tcPr><gridSpan val="2"/><shd fill="FFEECC"/></tcPr>${paragraph('Mango')}`],
      ],
      '<tblStyle val="Grid"/><tblLook val="0420"/><gridCol w="1500"/><gridCol w="3000"/>',
    ),
    `<p><oMath><f><num>${run('a+b')}</num><den>${run('2')}</den></f></oMath></p>`,
    drawing('<blip embed="picture"/>'),
    drawing('<chart id="chart"/>'),
    '<sectPr><footerReference id="footer"/></sectPr>',
  ].join(''),
  {
    'word/_rels/document.xml.rels': relationsXml({
      web: 'https://example.org/',
      picture: 'media/a.gif',
      chart: 'charts/chart1.xml',
      footer: 'footer1.xml',
    }),
    'word/styles.xml': `<styles><docDefaults><sz val="22"/></docDefaults>
      <style styleId="H1"><name val="heading 1"/><sz val="33"/></style>
      <style type="table" styleId="Grid"><tblBorders><top val="single"/></tblBorders>
        <tblStylePr type="firstRow"><b/><color val="FFFFFF"/><shd fill="4472C4"/></tblStylePr>
      </style></styles>`,
    'word/numbering.xml': `<numbering><abstractNum abstractNumId="0"><lvl ilvl="0"><start val="1"/>
      <numFmt val="lowerLetter"/><lvlText val="%1)"/></lvl></abstractNum>
      <num numId="1"><abstractNumId val="0"/></num></numbering>`,
    'word/footnotes.xml': `<footnotes><footnote id="2">${paragraph('Despite the rain.')}</footnote></footnotes>`,
    'word/footer1.xml': `<ftr><p>${run('Page ')}<fldSimple instr="PAGE">${run('7')}</fldSimple></p></ftr>`,
    'word/media/a.gif': gif(),
    'word/charts/chart1.xml': plotXml('pieChart', [[3, 1]]),
  },
);

export const SAMPLE_WORKBOOK = workbookParts(
  {
    Sales: `<tabColor rgb="FF00B050"/><cols><col min="1" max="1" width="20"/></cols>
      <row r="1"><c r="A1" t="s"><v>0</v></c></row>
      ${rowsXml(
        [
          ['Fruit', 'Amount'],
          ['Mango', 1250.5],
          ['Lime', -80],
          ['Papaya', 300],
        ],
        1,
      )}
      <mergeCell ref="A1:B1"/><hyperlink ref="A3" id="web"/>
      <conditionalFormatting sqref="B3:B5"><cfRule type="dataBar" priority="1">
        <cfvo type="min"/><cfvo type="max"/><color theme="4" tint="0.5"/></cfRule>
        <cfRule type="colorScale" priority="2"><cfvo type="num" val="0"/>
        <cfvo type="percent" val="100"/><color indexed="9"/><color rgb="FF00FF00"/></cfRule>
      </conditionalFormatting>`,
    Dates: rowsXml([['Picked'], [45292]], 2),
  },
  {
    'xl/sharedStrings.xml': `<sst><si>${run('Harvest ')}${run('2024', '<b/>')}</si></sst>`,
    'xl/styles.xml': `<styleSheet><numFmt numFmtId="164" formatCode="#,##0.00;[Red](#,##0.00)"/>
      <fonts><font><sz val="11"/><color theme="1"/></font></fonts>
      <cellXfs><xf/><xf numFmtId="164"><alignment indent="1"/></xf><xf numFmtId="14"/></cellXfs>
      </styleSheet>`,
    'xl/worksheets/_rels/sheet1.xml.rels': relationsXml({
      web: 'https://example.org/',
      table: '../tables/table1.xml',
      notes: '../comments1.xml',
      drawing: '../drawings/drawing1.xml',
    }),
    'xl/tables/table1.xml':
      '<table ref="A2:B5"><tableStyleInfo name="TableStyleMedium2" showRowStripes="1"/></table>',
    'xl/comments1.xml': '<comments><comment ref="B4"><t> A refund </t></comment></comments>',
    'xl/drawings/drawing1.xml':
      anchorXml(26, 9, '<ext cx="1905000" cy="952500"/><blip embed="picture"/>') +
      anchorXml(2, 1, '<chart id="chart"/>'),
    'xl/drawings/_rels/drawing1.xml.rels': relationsXml({
      picture: '../media/a.gif',
      chart: '../charts/chart1.xml',
    }),
    'xl/media/a.gif': gif(),
    'xl/charts/chart1.xml': plotXml('barChart', [[1250.5, -80, 300]]),
  },
);
