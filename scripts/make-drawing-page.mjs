/**
 * Makes `assets/drawing.html`, the one page that draws SVG pictures, formulas and diagrams on the
 * phone and in the browser. It holds two packages, so it is made at set-up and not committed.
 * Its content security policy is what keeps a hostile source from making requests or running code.
 */
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';

const fileAt = (path) => new URL(`../${path}`, import.meta.url);
const read = (path, encoding = 'utf8') => readFileSync(fileAt(path), encoding);

const KATEX = 'node_modules/katex/dist';
const formulaStyles = read(`${KATEX}/katex.min.css`).replace(
  /src:url\((fonts\/[^)]+\.woff2)\)[^;}]*/g,
  (_, font) => `src:url(data:font/woff2;base64,${read(`${KATEX}/${font}`, 'base64')})`,
);

const scripts = [
  `${KATEX}/katex.min.js`,
  'node_modules/@mermaid-js/tiny/dist/mermaid.tiny.js',
  'scripts/drawing/page.js',
].map((path) =>
  // These two sequences would end or derail an inline script.
  read(path)
    .replace(/<\/script/gi, '<\\/script')
    .replaceAll('<!--', '\\x3C!--'),
);

const hashOf = (script) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`;
const policy = [
  "default-src 'none'",
  `script-src ${scripts.map(hashOf).join(' ')}`,
  "style-src 'unsafe-inline'",
  'img-src data:',
  'font-src data:',
  "base-uri 'none'",
  "form-action 'none'",
].join('; ');

const page = `<!doctype html>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${policy}">
<meta name="viewport" content="width=device-width, initial-scale=1">
<style>${formulaStyles}${read('scripts/drawing/page.css')}</style>
<main></main>
${scripts.map((script) => `<script>${script}</script>`).join('\n')}
`;

const TARGET = 'assets/drawing.html';
if (!existsSync(fileAt(TARGET)) || read(TARGET) !== page) {
  // A bundler that runs at the same time must never see half of the page.
  const draft = fileAt(`${TARGET}.${process.pid}`);
  writeFileSync(draft, page);
  renameSync(draft, fileAt(TARGET));
}
