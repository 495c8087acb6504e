/*
 * Sends files and messages into a chat, opens them in the app's preview and checks what is drawn
 * and what can be done with it. The `chat` fixture prepares two people and an open conversation,
 * and its `look` does the round of sending, opening and closing, so that a test supplies the
 * content and the steps in between. Several files can follow one another in a test because each
 * round ends back in the chat. The later tests turn to content that tries to load or run
 * something, to protected chats and to encrypted ones.
 */
import type { Locator, Page } from '@playwright/test';
import { docx, packZip, paragraph, repeated, rowsXml, run, xlsx } from '#test/officeFiles';
import { SAMPLE_DOCUMENT, SAMPLE_WORKBOOK } from '#test/officeSamples';
import { pdfFile } from '#test/pdfFile';
import { test as base, expect, NARROW, PHONE } from './support/fixtures';
import { button } from './support/mediaSteps';
import { ANI, BUDI } from './support/people';
import { closePreview, openPreview, previewOf, searchFor, sendFile } from './support/previewSteps';
import { checkScreen } from './support/screens';
import { closeSheet, turnOnEncryption } from './support/settingsSteps';
import { openChat } from './support/steps';

/**
 * The third line has no time or level of its own and belongs to the error above it. The filter has
 * to keep the two together.
 */
const LOG = [
  '2026-03-01 09:00:00 INFO started',
  '2026-03-01 09:00:01 ERROR payment failed',
  '    at charge (pay.js:12)',
  '2026-03-01 09:00:02 WARN slow answer',
].join('\n');
const ORDERS = JSON.stringify({
  shop: 'Warung Ani',
  orders: [
    { id: 7, buyer: { name: 'Citra' }, total: 120 },
    { id: 8, buyer: { name: 'Dewi' }, total: 35 },
  ],
});
const fenced = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``;

/**
 * What a test gets to work with: Ani's page with the chat open, and the ways to put something into
 * it.
 */
interface Chat {
  page: Page;
  id: string;
  /** Budi writes to Ani. */
  receive(text: string): Promise<void>;
  /** Sends a file, opens it, walks it and closes it. */
  look(
    name: string,
    content: string | Buffer,
    walk: (preview: Locator) => Promise<void>,
  ): Promise<void>;
}

/**
 * `isDark` is an option, so a group of tests can switch it with `test.use`. It decides the size of
 * the window as well: dark goes with `NARROW`, light with `PHONE`.
 */
const test = base.extend<{ isDark: boolean; chat: Chat }>({
  isDark: [false, { option: true }],
  chat: async ({ server, openApp, isDark }, use) => {
    // Called inside the fixture, this gives every test that uses `chat` three times the usual
    // time.
    test.slow();
    const [ani, budi] = await server.seed(ANI, BUDI);
    const { conversationId } = await server.say(budi, ani, 'Hello');
    const page = await openApp(ANI, {
      ...(isDark ? { theme: 'dark', viewport: NARROW } : { viewport: PHONE }),
      permissions: ['clipboard-read', 'clipboard-write'],
    });
    await openChat(page, BUDI.name);
    await use({
      page,
      id: conversationId,
      receive: (text) => server.say(budi, ani, text),
      // The step carries the file's name, so a report shows which file failed. If `walk` throws,
      // the preview stays open, which does no harm because the test ends there.
      look: (name, content, walk) =>
        test.step(name, async () => {
          await sendFile(page, name, content);
          const preview = await openPreview(page, name);
          await walk(preview);
          await closePreview(preview);
        }),
    });
  },
});

/**
 * Works because the fixture grants the page the right to read the clipboard.
 */
const clipboardOf = (page: Page) => page.evaluate(() => navigator.clipboard.readText());

test('texts are searched, filtered by level, folded and shown as records', async ({ chat }) => {
  const { page, look } = chat;
  const story = repeated(3000, (line) => `Line ${line}${line % 1000 === 900 ? ' needle' : ''}\n`);
  await look('story.txt', story, async (preview) => {
    // Typed in capitals although the text has small letters, so the search must ignore case.
    await searchFor(preview, 'NEEDLE');
    await expect(preview.getByText('1/3')).toBeVisible();
    await expect(preview.getByText('Line 900 needle')).toBeInViewport();
    // Going back from the first match wraps round to the last.
    await button(preview, 'Previous match').click();
    await expect(preview.getByText('Line 2900 needle')).toBeInViewport();
    await checkScreen(page, 'preview-find');
    await preview.getByRole('textbox').fill('haystack');
    await expect(preview.getByText('No match')).toBeVisible();
    await checkScreen(page, 'preview-no-match');
    await button(preview, 'Close search').click();
  });

  await look('server.log', LOG, async (preview) => {
    await expect(preview).toContainText('started');
    await checkScreen(page, 'preview-log');
    await button(preview, 'Error 1').click();
    await expect(preview).not.toContainText('started');
    await button(preview, 'More').click();
    await checkScreen(page, 'preview-menu');
    await button(preview, 'Copy text').click();
    await expect.poll(() => clipboardOf(page)).toBe(LOG.split('\n').slice(1, 3).join('\n'));
  });

  await look('orders.json', ORDERS, async (preview) => {
    // Counted from 0 in the order of the text: the whole object, the list of orders, then the
    // first order. Folding that one hides Citra and leaves Dewi.
    await button(preview, 'Fold').nth(2).click();
    await expect(preview).not.toContainText('Citra');
    await expect(preview).toContainText('Dewi');
    await checkScreen(page, 'preview-json');
    await button(preview, 'Table').click();
    await expect(button(preview, 'orders (2)')).toBeVisible();
    await checkScreen(page, 'preview-records');
    await preview.getByText('Dewi').click();
    // The record opens as a preview of its own on top of the table. It is closed here, since
    // `look` closes just the one it opened.
    const record = previewOf(page, 'record-2.json');
    await expect(record).toContainText('"total": 35');
    await closePreview(record);
  });
});

test('a long table draws only its near rows, and is sorted and searched', async ({ chat }) => {
  // Row `n` costs three times `n`, so a price tells which row it came from. 6,000 rows are more
  // than the preview takes: it stops at 4,999, `item-0` to `item-4998`.
  const rows = repeated(
    6000,
    (n) => `item-${n},${n * 3},Stored in the hall by the river,Bandung\n`,
  );
  await chat.look('stock.csv', `Name,Price,Place,Town\n${rows}`, async (preview) => {
    const items = preview.getByText(/^item-/);
    await expect(preview).toContainText('Some entries are not shown.');
    await expect(preview).toContainText('4999 rows');
    await checkScreen(chat.page, 'preview-csv');
    expect(await items.count()).toBeLessThan(250);

    // The wheel acts on whatever lies under the pointer, so the pointer has to be over the table
    // first.
    await items.first().hover();
    await expect(async () => {
      await chat.page.mouse.wheel(0, 4000);
      // Any row from 400 on, because a busy browser can scroll past a single one without drawing it.
      expect(await items.allTextContents()).toContainEqual(
        expect.stringMatching(/^item-([4-9]\d\d|\d{4})$/),
      );
    }).toPass({ intervals: [100] });
    await expect.poll(() => items.count()).toBeLessThan(250);

    await button(preview, 'Town').scrollIntoViewIfNeeded();
    const edgesOf = async (column: string) => {
      const { x, width } = (await button(preview, column).boundingBox())!;
      return { left: x, right: x + width };
    };
    // The table has been scrolled sideways to its last column, and the first one still sits at the
    // left edge.
    await expect.poll(async () => (await edgesOf('Name')).left).toBe(0);
    await button(preview, 'Town').press('ArrowLeft');
    await button(preview, 'Place').press('ArrowLeft');
    await expect(button(preview, 'Price')).toBeFocused();
    // Focus has moved left from Town to Price, towards the fixed column. The cell must be scrolled
    // far enough to come out from under it, so its left edge may not lie before the right edge of
    // Name.
    const { right } = await edgesOf('Name');
    await expect
      .poll(async () => (await edgesOf('Price')).left, 'the first column covers no focused cell')
      .toBeGreaterThanOrEqual(right);

    // The second click reverses the order. Prices are compared as numbers: 14994 leads, while as
    // text 9999 from `item-3333` would come before it.
    await button(preview, 'Price').click();
    await button(preview, 'Price').click();
    await expect(items.first()).toHaveText('item-4998');

    // Matches `item-499` itself and `item-4990` to `item-4998`, ten rows in all. They keep the
    // sorted order.
    await searchFor(preview, 'item-499');
    await expect(preview).toContainText('10 rows');
    await items.first().click({ button: 'right' });
    await button(chat.page, 'Copy row').click();
    await expect.poll(() => clipboardOf(chat.page)).toMatch(/^item-4998\t14994\t/);
    // The first arrow goes from the header to the row of `item-4998`, the second to `item-4997`,
    // whose price is 3 × 4997 = 14991.
    await button(preview, 'Price').press('ArrowDown');
    await chat.page.keyboard.press('ArrowDown');
    await chat.page.keyboard.press('Enter');
    await button(chat.page, 'Copy cell').press('Enter');
    await expect.poll(() => clipboardOf(chat.page)).toBe('14991');
    await button(preview, 'Close search').click();

    await button(preview, 'More').press('Enter');
    // The menu was opened by key, so focus has to land on an entry with some text. Escape must
    // then give it back to the button, or a keyboard user would lose their place.
    await expect(preview.locator(':focus')).toHaveText(/./);
    await chat.page.keyboard.press('Escape');
    await expect(button(preview, 'More')).toBeFocused();
  });
});

test("a document's link jumps to a far bookmark, and a markdown file draws its blocks", async ({
  chat,
}) => {
  const { page, look } = chat;
  // The 400 rules put the bookmark far below the visible part. The address and the rent hold tabs,
  // one of them with a right-aligned stop, to see how the text is laid out around them.
  const manual = docx(`<p><hyperlink anchor="end">${run('To the index')}</hyperlink></p>
    ${paragraph(`Address\t: ${'a long street name '.repeat(5)}`)}
    ${paragraph('Rent of the community hall in January\tRp 12.500.000', '<tabs><tab val="right" pos="9000"/></tabs>')}
    ${repeated(400, (n) => paragraph(`Rule ${n}`))}
    <p><bookmarkStart name="end"/>${run('Index of rules')}</p>`);
  await look('manual.docx', manual, async (preview) => {
    for (const words of ['Address', 'Rp 12.500.000']) {
      // A range gives one rectangle for each line that its text occupies, so 1 means that the
      // words were not broken across lines.
      const lines = await preview.getByText(words, { exact: true }).evaluate((element) => {
        const text = document.createRange();
        text.selectNodeContents(element);
        return text.getClientRects().length;
      });
      expect(lines, words).toBe(1);
    }
    await preview.getByRole('link', { name: 'To the index' }).click();
    await expect(preview.getByText('Index of rules')).toBeInViewport();
  });
  await look('notes.md', `# Notes\n${fenced('math', 'a^2')}`, async (preview) => {
    await expect(button(preview, 'Show formula')).toBeVisible();
    await checkScreen(page, 'preview-markdown');
    await button(preview, 'Show formula').click();
    await expect(page.frameLocator('iframe').locator('.katex-html')).toBeVisible();
    await closePreview(previewOf(page, 'message.math'));
  });
});

test.describe('in the dark theme', () => {
  // The checks below compare widths with `NARROW`, which the fixture picks because of this
  // setting.
  test.use({ isDark: true });

  test('an archive, a document, a workbook and a PDF open', async ({ chat }) => {
    const { page, look } = chat;
    // The folder has an entry of its own and counts as one of the 3 items. 2,048 bytes are shown
    // as 2.0 KB.
    const archive = packZip({ 'docs/': '', 'docs/plan.txt': 'x'.repeat(2048), 'readme.md': 'Hi' });
    await look('bundle.zip', archive, async (preview) => {
      await expect(preview).toContainText('3 items');
      await expect(preview).toContainText('2.0 KB');
      await checkScreen(page, 'preview-zip');
    });

    await look('report.docx', packZip(SAMPLE_DOCUMENT), async (preview) => {
      await expect(preview.getByRole('heading', { name: 'Harvest report' })).toBeVisible();
      await checkScreen(page, 'preview-document');
      await searchFor(preview, 'harvest report');
      // Searching has switched the document from its pages to the plain text view.
      await expect(button(preview, 'Text')).toHaveAttribute('aria-pressed', 'true');
      await button(preview, 'Close search').click();
    });

    await look('sales.xlsx', packZip(SAMPLE_WORKBOOK), async (preview) => {
      await expect(preview).toContainText('Pictures and charts');
      await checkScreen(page, 'preview-workbook');
      await preview.locator('svg rect').first().click();
      await expect(preview.getByText('1: 1.3K')).toBeVisible();
      await page.keyboard.press('ArrowRight');
      await expect(preview.getByText('2: -80')).toBeVisible();
      await button(preview, 'Dates').click();
      await expect(preview).not.toContainText('Mango');
    });

    // In a sheet that runs from right to left the first column belongs at the right edge. The long
    // titles make the four columns wider than the window, so that there is something to scroll.
    const columns = ['Name', 'Street', 'Town', 'Phone'].map((title) => `${title} of the member`);
    const mirrored = `<sheetView rightToLeft="1"/>${rowsXml([columns, columns])}`;
    await look('members.xlsx', xlsx({ Members: mirrored }), async (preview) => {
      const rightEdge = async () => {
        const { x, width } = (await button(preview, columns[0]!).boundingBox())!;
        return x + width;
      };
      await expect.poll(rightEdge).toBe(NARROW.width);
      await button(preview, columns[3]!).scrollIntoViewIfNeeded();
      await expect(button(preview, columns[3]!)).toBeInViewport({ ratio: 1 });
      await expect.poll(rightEdge, 'the first column stays in place').toBe(NARROW.width);
      // The arrow keys go by what is seen. To the right of the fourth column lies the third.
      await button(preview, columns[3]!).press('ArrowRight');
      await expect(button(preview, columns[2]!)).toBeFocused();
    });

    await look('broken.docx', 'not an archive', async (preview) => {
      await expect(preview).toContainText('This file cannot be read here.');
      await expect(button(preview, 'Open with another app')).toBeVisible();
      await checkScreen(page, 'preview-unreadable');
    });

    // Unlike the file before it, this one can be read. It just holds nothing that the preview
    // draws, and so gets a different message.
    await look('shapes.docx', docx('<p><r><pict><shape/></pict></r></p>'), async (preview) => {
      await expect(preview).toContainText('no text or pictures that can be shown here');
      await expect(button(preview, 'Open with another app')).toBeVisible();
    });

    await look('paper.pdf', pdfFile('One', 'Two', 'Three'), async (preview) => {
      const first = preview.getByRole('img', { name: '1', exact: true }).locator('canvas');
      // Returns the width of the canvas and the colour of its central pixel, here opaque red. At
      // double zoom the canvas itself must be twice as wide, so the page is drawn again and not
      // merely stretched.
      const middle = () =>
        first.evaluate((canvas: HTMLCanvasElement) => {
          const { width, height } = canvas;
          const { data } = canvas.getContext('2d')!.getImageData(width / 2, height / 2, 1, 1);
          return [width, ...data];
        });
      await expect(preview).toContainText('3 pages');
      await expect.poll(middle).toEqual([NARROW.width, 255, 0, 0, 255]);
      await checkScreen(page, 'preview-pdf');
      await button(preview, 'More').click();
      await preview.getByRole('checkbox', { name: 'Zoom 2×' }).click();
      await expect.poll(middle).toEqual([2 * NARROW.width, 255, 0, 0, 255]);
    });
  });

  test('a formula, a diagram and a table of a message open', async ({ chat }) => {
    const { page, receive } = chat;
    const drawing = page.frameLocator('iframe');
    await receive(fenced('math', String.raw`x = \frac{-b \pm \sqrt{b^2 - 4ac}}{2a}`));
    await button(page, 'Show formula').click();
    await expect(drawing.locator('.katex-html .sqrt')).toBeVisible();
    await checkScreen(page, 'preview-formula');
    await closePreview(previewOf(page, 'message.math'));

    await receive(fenced('mermaid', 'flowchart TD\nOrder --> Paid{Paid?}\nPaid -->|yes| Ship'));
    await button(page, 'Show diagram').click();
    // The diagram is shown as an image, so its labels can be found in the source of the image and
    // not as text on the page.
    await expect(drawing.locator('img')).toHaveAttribute('src', /Ship/);
    await checkScreen(page, 'preview-diagram');
    await closePreview(previewOf(page, 'message.mmd'));

    await receive(`| Fruit | Kilos |\n|---|---|\n${repeated(9, (n) => `| kind ${n} | ${n} |\n`)}`);
    await button(page, /^Open table/).click();
    const table = previewOf(page, 'table.tsv');
    await expect(table).toContainText('9 rows');
    await button(table, 'More').click();
    await button(table, 'Forward').click();
    await expect(page.getByRole('dialog', { name: /^Forward/ })).toBeVisible();
  });
});

test('hostile drawings make no request and run no script', async ({ chat, pageErrors }) => {
  const { page, look } = chat;
  const trap = 'http://127.0.0.1:9/trap';
  const script = "console.error('a script ran')";
  // Collects each request for a trap. The numbers at the end of the URLs tell which piece of
  // content made it. The route is set on the whole context, so it covers frames and newly opened
  // pages too.
  const escaped: string[] = [];
  await page.context().route('**/trap*', (route) => {
    escaped.push(route.request().url());
    return route.abort();
  });
  pageErrors.allow(/Content Security Policy/);
  const drawing = page.frameLocator('iframe');

  const svg = `<svg width="90" height="90" onload="${script}"><script>${script}</script>
    <style>@import url(${trap}1);</style><image href="${trap}2" width="9" height="9"/>
    <a href="${trap}3"><rect width="90" height="90"/></a></svg>`;
  await look('a.svg', svg, async () => {
    // The click would follow the link in the drawing if the drawing were live.
    await drawing.locator('img').click();
    // The policy itself: markup that gets into the page by some flaw is inert as well.
    const blocked = await drawing.locator('main').evaluate((main, html) => {
      const seen = new Set<string>();
      return new Promise<string[]>((resolve) => {
        document.addEventListener('securitypolicyviolation', ({ effectiveDirective }) => {
          // `add` returns the set, so its size can be read at once. The promise resolves when two
          // different directives have been reported: one for the image that was not loaded, one
          // for the `onerror` script that the failed image would have started.
          if (seen.add(effectiveDirective).size === 2) resolve([...seen].sort());
        });
        main.innerHTML = html;
      });
    }, `<img src="${trap}4" onerror="${script}">`);
    expect(blocked).toEqual(['img-src', 'script-src-attr']);
  });

  const formula = String.raw`\href{${trap}5}{x}\includegraphics{${trap}6}\htmlStyle{background:url(${trap}7)}{y}`;
  await look('b.math', formula, async () => {
    await expect(drawing.locator('.katex-html')).toBeVisible();
    await expect(drawing.locator('a, img')).toHaveCount(0);
  });
  // The macro calls itself twice and would expand without end. It has to finish with a message.
  await look('c.math', String.raw`\def\a{\a\a}\a`, async (preview) => {
    await expect(preview).toContainText('This formula cannot be drawn.');
  });

  // The first line asks the diagram library to relax its own rules, and the label and the link
  // then try to make use of that.
  const diagram = `%%{init: {"securityLevel": "loose"}}%%
    flowchart TD\nA["<video src='${trap}8' onerror=${script}>"] --> B\nclick B href "${trap}9"`;
  await look('d.mmd', diagram, () => drawing.locator('img').click());
  await look('e.mmd', `flowchart TD\nA@{ "img": "${trap}10", label: "x" }`, async (preview) => {
    await expect(preview).toContainText('This diagram cannot be drawn.');
  });
  // Checked after the last file, so that one look covers all of the content above.
  expect(escaped).toEqual([]);
});

test('a protected chat shows its files, and lets nothing out', async ({ chat, server }) => {
  const { page, look } = chat;
  const budi = await server.clientOf(BUDI);
  await budi.get(`PUT /v1/conversations/${chat.id}/protect`, { on: true });
  await look('prices.csv', 'Name,Price\nTea,5', async (preview) => {
    await expect(preview).toContainText('Tea');
    await expect(button(preview, 'More')).toHaveCount(0);
    await preview.getByText('Tea').click({ button: 'right' });
    await button(preview, 'Original').click();
    await expect(button(page, 'Copy row')).toHaveCount(0);
    await expect(preview.getByText('Tea,5')).toHaveCSS('user-select', 'none');
    await button(preview, 'More').click();
    await expect(preview.getByRole('checkbox', { name: 'Wrap lines' })).toBeChecked();
    // The checkbox above proves that the menu is open, so the missing entries really are missing
    // and not just hidden with it.
    await expect(button(preview, /Copy|Save|Share|Forward|another app/)).toHaveCount(0);
    await page.keyboard.press('Escape');
  });
  await look('report.docx', packZip(SAMPLE_DOCUMENT), async (preview) => {
    await expect(preview.getByText('Harvest report')).toHaveCSS('user-select', 'none');
  });
});

test('a document from an encrypted chat opens once a failed download is tried again', async ({
  chat,
  server,
  openApp,
  pageErrors,
}) => {
  pageErrors.allow(/ERR_CONNECTION_RESET/);
  const budi = await openApp(BUDI);
  await openChat(budi, ANI.name);
  // Both sides need to have published their keys before encryption is turned on.
  await server.keysPublished(ANI, BUDI);
  await turnOnEncryption(chat.page);
  await closeSheet(chat.page);
  const download = /\/v1\/media\//;
  // Set on Budi's page alone, so Ani can still send the file.
  await budi.route(download, (route) => route.abort('connectionreset'));
  await sendFile(chat.page, 'report.docx', packZip(SAMPLE_DOCUMENT));

  const preview = await openPreview(budi, 'report.docx');
  await expect(button(preview, 'Try again')).toBeVisible();
  await budi.unroute(download);
  // The wait starts before the click, or a quick answer could be missed.
  const answer = budi.waitForResponse(download);
  await button(preview, 'Try again').click();
  await expect(preview.getByText('Harvest report')).toBeVisible();
  // A zip archive holds the names of its entries in plain bytes, so an unencrypted document would
  // contain this one. Its absence shows that the file was decrypted on Budi's device.
  expect((await (await answer).body()).includes('word/document.xml')).toBe(false);
});
