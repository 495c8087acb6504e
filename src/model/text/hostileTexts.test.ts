/** Anybody can send any text, so every text parser must stay fast on hostile input. */
import { expect, test } from 'vitest';
import { splitPreview } from '#/model/bodies/linkPreview';
import { readPageHead } from '#/model/bodies/pageHead';
import { shareOf } from '#/model/bodies/shareBody';
import { safeDiagramSource, svgDataUri } from '#/model/files/drawingSources';
import { formatJson } from '#/model/files/formatJson';
import { formatXml } from '#/model/files/formatXml';
import { findAll, previewLines } from '#/model/files/previewLines';
import { isLongMessage } from '#/model/messages/messageBlocks';
import { normalizeEmail, normalizePhone } from '#/model/people/contactInput';
import { initials } from '#/model/people/people';
import { parseDelimited, pastedCells } from '#/model/tables/delimited';
import { cleanLine, trimInvisible } from './cleanText';
import { splitLinks } from './links';
import { parseMarkdown } from './markdown';
import { splitMentions } from './mentions';
import { plainMarkdown } from './plainMarkdown';

const PIECES = [
  '*',
  '**',
  '**a',
  '**a ',
  ' **a',
  '**a** ',
  '_',
  '_a',
  ' _a',
  '_a_',
  '~~',
  '~~a ',
  '`',
  '`a',
  '``a`',
  '**_~~',
  '**_a',
  '_a **b ~~c ',
  '***a',
  '**\n',
  '_a\n',
  '**a `**` ',
  '_a `_`\n',
  'www.',
  'www.a.id ',
  'www.a.id',
  'http://',
  'http://a.id/(',
  'https://a.id/)',
  'http://a.id/_',
  'www.a.id** ',
  '|',
  '|\n',
  'a|b\n',
  '|a\n--|--\n',
  '-|',
  '\\|',
  '| -- ',
  '--|',
  '>',
  '> \n',
  '> a\n',
  '- ',
  '- a\n',
  '- [ ] ',
  '1. ',
  '1. a\n',
  '```',
  '```\n',
  '```a\n',
  '``` \n```\n',
  '$$',
  '$$\n',
  '$$a\n',
  '$$ \n\n',
  '# ',
  '#',
  '# \r',
  '[ ]',
  ' ',
  '\n',
  '\r\n',
  '\t',
  '\ta',
  'a\tb\n',
  'a\t\n',
  '"',
  '",',
  '""',
  ';"',
  '{"',
  '{"a":',
  '[[',
  '["',
  '["",',
  '{"a":"\\',
  '<',
  '<a',
  '<a>',
  '<a>\n',
  '<a b="',
  '<a b="">',
  '<a b ',
  '</',
  '<!--',
  '<!-- -',
  '<!DOCTYPE [',
  '<?',
  '<svg ',
  '<meta ',
  '<meta name="',
  '<meta name=\'a" ',
  '<title',
  '<title>',
  '<script>',
  '&',
  '&a',
  '&#1',
  'name ',
  'name = ',
  'content="',
  '%%{',
  '%%{}%%',
  '---\n',
  'url ',
  'img ',
  '< ',
  '\n\u0001qm-lp:',
  '\u0001qm-poll:[',
  '@',
  '@a',
  '@ann ',
  '(',
  '(a',
  '(0',
  '( ',
  '\u200b',
  '\u202e',
  'a.',
  'a@',
  '\ud83d',
  '\u{1f600}',
  '\u00e9',
];
const PREFIXES = ['', '{"', '[["', '<?xml', '<a\n', '```', '$$', '"', '+'];
const CANDIDATES = Array.from({ length: 1000 }, (_, i) => ({
  id: `${i}`,
  name: 'an'.repeat(1 + (i % 40)) + i,
}));

const readers: Record<string, (text: string) => unknown> = {
  parseMarkdown: (text) => isLongMessage(parseMarkdown(text)),
  document: (text) => parseMarkdown(text, { headings: true }),
  plainMarkdown,
  splitLinks,
  splitPreview,
  shareOf,
  pastedCells,
  parseDelimited: (text) => parseDelimited(text),
  formatJson: (text) => formatJson(text, 'pretty'),
  formatXml: (text) => formatXml(text, 'pretty'),
  readPageHead: (text) => readPageHead(text, ''),
  diagram: safeDiagramSource,
  svg: svgDataUri,
  mentions: (text) => splitMentions(text, CANDIDATES),
  initials,
  trimInvisible,
  cleanLine: (text) => cleanLine(text, 100),
  phone: (text) => normalizePhone(text),
  email: normalizeEmail,
  lines: (text) => previewLines(text, 40),
  find: (text) => findAll(text, 'aab'),
};

const fill = (prefix: string, piece: string, length: number) =>
  (prefix + piece.repeat(Math.ceil(length / piece.length))).slice(0, length);

/** At this length the limit is far from both a linear scan and the fastest quadratic one. */
const LENGTH = 16_000;
const AT_MOST_MS = 32;

test.each(Object.keys(readers))('%s stays fast on hostile input', (name) => {
  const read = readers[name]!;
  for (const prefix of PREFIXES) {
    for (const piece of PIECES) {
      const text = fill(prefix, piece, LENGTH);
      let fastest = Number.POSITIVE_INFINITY;
      // One fast run is proof enough. A busy machine slows down many in a row, since it also delays
      // the optimizing compiler.
      for (let run = 0; run < 300 && fastest > AT_MOST_MS; run++) {
        const start = performance.now();
        read(text);
        fastest = Math.min(fastest, performance.now() - start);
      }
      expect(fastest, JSON.stringify(prefix + piece)).toBeLessThan(AT_MOST_MS);
    }
  }
});
