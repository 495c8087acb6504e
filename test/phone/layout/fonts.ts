/** The widths of texts in Android's fonts, which `scripts/setup.mjs` installs. */
import { existsSync } from 'node:fs';
import { openSync } from 'fontkit';

const FONT_FOLDERS = [
  ...(process.env.PHONE_FONTS ? [process.env.PHONE_FONTS] : []),
  '/usr/share/fonts/truetype/roboto/unhinted/RobotoTTF',
  '/usr/share/fonts/truetype/noto',
];

export interface FontStyle {
  weight: number;
  italic: boolean;
  mono: boolean;
}

export function fontFile(name: string): string {
  const file = FONT_FOLDERS.map((folder) => `${folder}/${name}.ttf`).find(existsSync);
  if (!file)
    throw new Error(`${name}.ttf is missing. "node scripts/setup.mjs --phone" installs it.`);
  return file;
}

function remembered<T>(read: (key: string) => T): (key: string) => T {
  const known = new Map<string, T>();
  return (key) => {
    if (!known.has(key)) known.set(key, read(key));
    return known.get(key)!;
  };
}

const openFont = remembered((name) => openSync(fontFile(name)));

export const MONO = 'NotoSansMono-Regular';
/** The weights that exist as files. */
const FACES: [weight: number, name: string][] = [
  [100, 'Thin'],
  [300, 'Light'],
  [400, 'Regular'],
  [500, 'Medium'],
  [700, 'Bold'],
  [900, 'Black'],
];
const WIDTH_OF_EMOJI = 1.245;
const WIDTH_OF_OTHER_LETTERS = 0.56;
/** Marks, joiners and variation selectors. */
const TAKES_NO_ROOM = /[\p{M}\p{Cf}\p{Cc}]/u;
const EMOJI = /[\u{1f000}-\u{1ffff}]|\p{Extended_Pictographic}/u;
const EAST_ASIAN = /[\u2e80-\uffff]|[\u{20000}-\u{3ffff}]/u;

/** The width of a character that the font lacks, which Android takes from another font. */
function foreignWidth(char: string): number {
  if (TAKES_NO_ROOM.test(char)) return 0;
  if (EMOJI.test(char)) return WIDTH_OF_EMOJI;
  return EAST_ASIAN.test(char) ? 1 : WIDTH_OF_OTHER_LETTERS;
}

const widthsIn = remembered((name) => {
  const font = openFont(name);
  /** Of one letter, or of two with the kerning between them. Few pairs make up all words. */
  const shapedWidth = remembered((letters) => font.layout(letters).advanceWidth / font.unitsPerEm);
  return remembered((word) => {
    let width = 0;
    let before = '';
    for (const char of word) {
      const isKnown = font.hasGlyphForCodePoint(char.codePointAt(0)!);
      if (!isKnown) width += foreignWidth(char);
      else if (before) width += shapedWidth(before + char) - shapedWidth(before);
      else width += shapedWidth(char);
      before = isKnown ? char : '';
    }
    return width;
  });
});

function wordWidth(word: string, { weight, italic, mono }: FontStyle): number {
  if (mono) return widthsIn(MONO)(word);
  const widthAs = (face: string) =>
    widthsIn(italic ? `Roboto-${face}Italic`.replace('Regular', '') : `Roboto-${face}`)(word);
  const above = FACES.find(([own]) => own >= weight) ?? FACES.at(-1)!;
  const below = FACES.findLast(([own]) => own <= weight) ?? FACES[0]!;
  const width = widthAs(above[1]);
  if (above === below) return width;
  // Android's Roboto has every weight in between.
  const share = (weight - below[0]) / (above[0] - below[0]);
  return widthAs(below[1]) * (1 - share) + width * share;
}

/** In units of the font size. Android shapes each word alone, without kerning around spaces. */
export function textWidth(text: string, style: FontStyle): number {
  const words = text.match(/[ \u00a0]+|[^ \u00a0]+/g) ?? [];
  return words.reduce((sum, word) => sum + wordWidth(word, style), 0);
}
