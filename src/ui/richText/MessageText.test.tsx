/*
 * Renders messages to static HTML and checks which texts a reader would see. Small builders make
 * the Markdown for lines, tables and code, and `shown` parses it, renders it and reduces the HTML
 * to a list of texts. By default it renders as in a chat, with folding and an `onOpen`; passing
 * props replaces both defaults, which is how the document cases get the whole text.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { parseMarkdown } from '#/model/text/markdown';
import { MessageText, type MessageTextProps } from './MessageText';

const nothing = () => {};
const lines = (count: number) =>
  Array.from({ length: count }, (_, n) => `line ${n + 1}`).join('\n');
/**
 * `rows` includes the header but not the dashes below it, so `table(6)` has five rows of data.
 */
const table = (rows: number) => `|a|b|\n|---|---|\n${'|1|2|\n'.repeat(rows - 1)}`.trim();
const code = (text: string, lang = '') => `\`\`\`${lang}\n${text}\n\`\`\``;

/** The rendered texts, one entry for each run. */
function shown(text: string, props: Partial<MessageTextProps> = { onOpen: nothing, fold: true }) {
  const html = renderToStaticMarkup(
    <MessageText blocks={parseMarkdown(text)} size={15} {...props} />,
  );
  // Each group of tags becomes one break, so neighbouring elements give separate entries.
  // Attributes such as `aria-label` vanish with their tags and are not found by these tests.
  return html
    .replace(/<[^>]+>/g, '¦')
    .split(/¦+/)
    .filter(Boolean);
}

// The columns are the case, the message, the texts that must appear and those that must not. In
// the list case the second item shows 4, not 7, because markers count up from the first number.
test.each<[string, string, string[], string[]]>([
  ['a short table', table(6), ['Open table'], []],
  ['a table of more rows', table(10), ['Open table · 9 rows'], []],
  ['short code', code(lines(8)), [lines(8), 'Copy code'], ['Open']],
  ['long code', code(lines(9)), [lines(8), 'Open'], [lines(9)]],
  ['data, which always opens', code('{\n1\n}', 'json'), ['{\n1\n}', 'Open'], []],
  ['a diagram as its source', code('a', 'mermaid'), ['a', 'Show diagram'], ['Open']],
  ['a list by its first number', '3. three\n7. seven', ['3.', '4.'], ['7.']],
  ['18 lines', lines(18), [], ['Read more']],
  ['19 lines', lines(19), ['Read more'], []],
  ['a word as long as 19 lines', 'x'.repeat(760), ['Read more'], []],
])('a message shows %s', (_, text, present, absent) => {
  const texts = shown(text);
  // Other texts may appear as well, so a case names only what matters to it.
  expect(texts).toEqual(expect.arrayContaining(present));
  for (const other of absent) expect(texts).not.toContain(other);
});

test('a folded text renders only what can be seen of it', () => {
  const items = Array.from({ length: 300 }, (_, n) => `- item ${n}`).join('\n');
  const texts = shown(`Shopping\n\n${items}\n\nThe end`);
  expect(texts).toContain('item 14');
  // Each item gives two entries, its bullet and its text, so drawing all 300 would give more than
  // 600.
  expect(texts.length).toBeLessThan(40);
});

test('a document is shown whole; a protected one has no links or copy buttons', () => {
  // The empty props leave out `onOpen`, so nothing is cut and all nine lines appear.
  expect(shown(code(lines(9)), {})).toEqual([lines(9), 'Copy code']);
  expect(shown(code('secret'), { locked: true })).toEqual(['secret']);
  const link = 'see https://example.org now';
  // Locking alone keeps the link an element of its own: the text before it, the link and the text
  // after it make three entries. With `isDocument` the link is a plain string and merges with its
  // surroundings into one.
  expect(shown(link, { locked: true })).toHaveLength(3);
  expect(shown(link, { locked: true, isDocument: true })).toEqual([link]);
});

test('marks the people of the chat, but not inside another word', () => {
  const people = [{ id: 'u1', name: 'Rani P' }];
  // The first name matches despite its lower case and is shown as typed. The second follows the
  // letter x directly, so it stays in the plain text.
  expect(shown('hi @rani p, mail x@Rani P', { people })).toEqual([
    'hi ',
    '@rani p',
    ', mail x@Rani P',
  ]);
});
