/** One page for each screen, with its pictures side by side and its faults outlined in red. */
import { fontFile, MONO } from '../layout/fonts';
import type { LayoutFault } from '../layout/layoutFaults';
import { escapeHtml, placedHtml } from './css';

/**
 * The sizes are in dp and become CSS pixels one to one. The faults' rectangles must use the same
 * origin and unit as the markup, or the outlines miss what they mark.
 */
export interface Picture {
  title: string;
  width: number;
  height: number;
  html: string;
  faults: LayoutFault[];
}

/**
 * The family must be one of the two names that `pieceHtml` writes, `Phone` or `PhoneMono`, or the
 * browser falls back to a font with other widths. The sources are file URLs, so the page has to be
 * opened from disk.
 */
const fontFace = (family: string, weight: number, file: string, style = 'normal') =>
  `@font-face{font-family:${family};font-weight:${weight};font-style:${style};src:url(file://${fontFile(file)})}`;

/**
 * Every nested div is placed absolutely in its parent, which all markup from `placedHtml` relies
 * on. The body's 2240 px and two margins of 12 px fill the 2264 px viewport that `teardown` opens.
 */
const styles = () =>
  [
    fontFace('Phone', 400, 'Roboto-Regular'),
    fontFace('Phone', 400, 'Roboto-Italic', 'italic'),
    fontFace('Phone', 500, 'Roboto-Medium'),
    fontFace('Phone', 700, 'Roboto-Bold'),
    fontFace('Phone', 900, 'Roboto-Black'),
    fontFace('PhoneMono', 400, MONO),
    'body{display:flex;flex-wrap:wrap;gap:12px;width:2240px;margin:12px;font:13px Phone}',
    'figure{margin:0}figcaption{margin-bottom:4px}',
    'figure>div{position:relative;overflow:hidden;background:#fff;outline:1px solid #999}',
    'div div{position:absolute;box-sizing:border-box}svg{display:block;overflow:visible}',
  ].join('\n');

/**
 * The z-index of 100 lifts the outline over the bars and the keyboard, which have 99.
 */
function outline({ rect, text }: LayoutFault): string {
  const { left, top, right, bottom } = rect;
  const place = { left, top, width: right - left, height: bottom - top };
  const style = { ...place, border: '2px solid red', 'z-index': '100' };
  return placedHtml(style, `<span title="${escapeHtml(text)}"></span>`);
}

function pictureHtml({ title, width, height, html, faults }: Picture): string {
  const caption = `${title}${faults.length > 0 ? `, ${faults.length} faults` : ''}`;
  const size = `width:${width}px;height:${height}px`;
  const outlines = faults.map(outline).join('');
  return `<figure><figcaption>${caption}</figcaption><div style="${size}">${html}${outlines}</div></figure>`;
}

export const pageHtml = (pictures: Picture[]): string =>
  `<!doctype html><meta charset="utf-8"><style>${styles()}</style>${pictures.map(pictureHtml).join('\n')}`;
