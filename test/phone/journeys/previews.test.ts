/*
 * Each journey opens content from a chat in the app's viewer. The helper sends a file as an
 * attachment and opens it from its own message, so every format passes through the picker, the
 * upload and the download before it is shown. A viewer covers the chat, so it must be closed
 * before the next file can be attached. The checks look at the visible text, the clipboard, the
 * drawings handed to the native side and the files left on disk.
 */
import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { docx, packZip, paragraph, rowsXml, tableXml, xlsx } from '../../officeFiles';
import { SAMPLE_DOCUMENT, SAMPLE_WORKBOOK } from '../../officeSamples';
import { pdfFile } from '../../pdfFile';
import { clipboard } from '../native/clipboard';
import { documents } from '../native/documents';
import { addFile, contentUriOf } from '../native/fileSystem';
import { pickers } from '../native/pickers';
import { createWorld } from '../world';

async function openChat(firstMessage: string) {
  const world = createWorld();
  const ani = await world.signUp('Ani');
  await world.say(await world.addUser('Budi'), ani, firstMessage);
  await ani.press(/^Budi, /);
  async function open(name: string, content: Uint8Array | string) {
    // The picker receives a content URI instead of a file path, so the app can't assume that a
    // picked file has a path.
    const uri = contentUriOf(addFile(ani, `other/${name}`, content));
    ani.native(pickers).documents.push({ uri, name });
    await ani.press('Attach');
    await ani.press('Files');
    // The name goes into the pattern unescaped. A dot matches itself among others, but a name with
    // brackets or a plus sign would break the pattern.
    await ani.see(new RegExp(`^You, .*${name}.*Sent$`));
    await ani.press(new RegExp(`^Open file ${name}`));
  }
  return { ani, open };
}

test('records, an archive, a document and a workbook open', async () => {
  const { ani, open } = await openChat('Hello');
  await open('app.log', '{"level":50,"msg":"disk full"}\n{"level":30,"msg":"started"}');
  await ani.press('Error 1');
  await ani.press('Search in file');
  await ani.type('Search in file', 'disk');
  await ani.see('1/1');
  // Back closes the search here and leaves the file open, as the next press is still on the file's
  // own controls.
  ani.back();
  await ani.press('Pretty');
  await ani.press('Fold');
  await ani.see('Unfold');
  await ani.press('Table');
  await ani.longPress('started');
  await ani.press('Copy cell');
  await ani.waitFor(() => ani.native(clipboard).text === 'started');
  await ani.press('disk full');
  await ani.see('record-1.json');
  ani.back();
  await ani.press('level');
  // The file has 50 before 30, so this order on screen appears only once the rows are sorted by
  // level.
  await ani.waitFor(() => ani.names().indexOf('30') < ani.names().indexOf('50'));
  await ani.press('More');
  await ani.press('Copy text');
  // The copy follows the sorted table, while "#" keeps each record's position in the file: record
  // 2 with level 30 comes before record 1 with level 50.
  await ani.waitFor(
    () => ani.native(clipboard).text === '#\tlevel\tmsg\n2\t30\tstarted\n1\t50\tdisk full',
  );
  await ani.press('Close');

  await open('bundle.zip', packZip({ 'docs/plan.txt': 'x' }));
  await ani.see('docs/plan.txt');
  await ani.press('Close');
  // Latin-1 writes each character as one byte, so the file contains 0xE9 and 0x80, which is not
  // valid UTF-8 here. In Windows-1252 they are "é" and "€"; plain Latin-1 would give a control
  // character for the second. The columns are separated by semicolons.
  await open('windows.csv', Buffer.from('Kind;Price\nCaf\xe9;\x80 2', 'latin1'));
  await ani.see('Café');
  await ani.see('€ 2');
  await ani.press('Close');
  await open('report.docx', packZip(SAMPLE_DOCUMENT));
  await ani.see('Harvest report');
  await ani.press('Close');
  await open('arabic.docx', docx(tableXml([[paragraph('تفاح', '<bidi/>')]], '<bidiVisual/>')));
  await ani.see('تفاح');
  await ani.press('Close');
  // The view element stands before the rows and marks the whole sheet as running from right to
  // left. The check below asks for the text, not for its position.
  const mirrored = `<sheetView rightToLeft="1"/>${rowsXml([
    ['تفاح', 'موز'],
    [1, 2],
  ])}`;
  await open('arabic.xlsx', xlsx({ Fruit: mirrored }));
  await ani.see('تفاح');
  await ani.press('Close');
  await open('sales.xlsx', packZip(SAMPLE_WORKBOOK));
  await ani.see('Pictures and charts');
});

test('a formula reaches the drawing page, and a PDF leaves no file behind', async () => {
  const { ani, open } = await openChat('```math\nE = mc^2\n```');
  await ani.press('Show formula');
  await ani.waitFor(() => ani.native(documents).drawings.length > 0);
  // The fence and its language are stripped: the native side gets the bare formula.
  expect(ani.native(documents).drawings).toMatchObject([{ kind: 'formula', source: 'E = mc^2' }]);
  await ani.seeNo('Opening…');
  await ani.press('Close');

  await open('paper.pdf', pdfFile('One', 'Two'));
  await ani.see('2 pages');
  await ani.press('More');
  // At three pixels per unit, a window 360 wide doubled is 360 × 2 × 3 = 2160 pixels. The expected
  // width of 2000 / 3 units is 2000 pixels, so the page is held at that limit.
  await ani.press('Zoom 2×');
  // Twice the window would be 2160 pixels.
  await ani.waitFor(async () => (await ani.seeView('PdfView')).style.width === 2000 / 3);
  const page = await ani.seeView('PdfView');
  // The error is raised by hand on the view that was found, which shows page 2 according to the
  // message.
  page.emit('onPdfError', { message: 'damaged' });
  await ani.see('Could not display page 2.');
  await ani.press('Try again');
  await ani.seeNo('Could not display page 2.');

  const path = page.props.source as string;
  // The file must exist while the document is open; otherwise its absence after closing would
  // prove nothing.
  expect(existsSync(path)).toBe(true);
  await ani.press('Close');
  await ani.waitFor(() => !existsSync(path));
});
