/** Maps the characters of symbol fonts, which the phone doesn't have, to Unicode. */
type CharTable = Partial<Record<number, string>>;

// biome-ignore format: a code table reads better in rows
const WINGDINGS: CharTable = {
  40: '☎', 42: '✉', 74: '☺', 108: '●', 110: '■', 111: '☐', 113: '☐', 118: '❖', 159: '•', 167: '▪',
  168: '☐', 216: '➢', 223: '←', 224: '→', 225: '↑', 226: '↓', 232: '➔', 240: '⇨', 251: '✗',
  252: '✓', 253: '☒', 254: '☑',
};
// biome-ignore format: a code table reads better in rows
const WINGDINGS_2: CharTable = {
  42: '☐', 79: '✗', 80: '✓', 81: '☒', 82: '☑', 83: '☒', 84: '☒', 163: '☐',
};
// biome-ignore format: a code table reads better in rows
const SYMBOL: CharTable = {
  163: '≤', 165: '∞', 171: '↔', 172: '←', 173: '↑', 174: '→', 175: '↓', 176: '°', 177: '±',
  179: '≥', 180: '×', 181: '∝', 182: '∂', 183: '•', 184: '÷', 185: '≠', 186: '≡', 187: '≈',
  188: '…', 214: '√', 215: '⋅', 217: '∧', 218: '∨', 222: '⇒', 229: '∑', 242: '∫',
};
/** What the Symbol font shows for A to Z and for a to z. */
const GREEK_CAPITALS = 'ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ';
const GREEK_SMALL = 'αβχδεφγηιϕκλμνοπθρστυϖωξψζ';
const UNKNOWN = '\ufffd';

/** `code` is hexadecimal. An unusable code gives the empty text. */
export function symbolChar(font = '', code = ''): string {
  const stored = Number.parseInt(code, 16);
  if (!(stored >= 32 && stored <= 0x10ffff)) return '';
  // Symbol fonts are usually stored in the private use block that starts at U+F000.
  const char = stored >= 0xf000 && stored <= 0xf0ff ? stored - 0xf000 : stored;
  switch (font.toLowerCase()) {
    case 'wingdings':
      return WINGDINGS[char] ?? UNKNOWN;
    case 'wingdings 2':
      return WINGDINGS_2[char] ?? UNKNOWN;
    case 'symbol': {
      const known = GREEK_CAPITALS[char - 65] ?? GREEK_SMALL[char - 97] ?? SYMBOL[char];
      return known ?? (char < 127 ? String.fromCharCode(char) : UNKNOWN);
    }
    default:
      // Surrogates and the private use area.
      return stored >= 0xd800 && stored <= 0xf8ff ? UNKNOWN : String.fromCodePoint(stored);
  }
}
