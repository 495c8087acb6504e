/**
 * Writes a spreadsheet's serial dates (days since the end of 1899, the time of day as the fraction)
 * by one section of a format code. A serial is a wall-clock time, so everything is computed in UTC.
 */
import { DAY_MS } from '#/base/time';

/** `elapsedMs` counts from serial 0. */
type DatePiece = string | ((date: Date, elapsedMs: number) => string);

export interface DateFormat {
  pieces: DatePiece[];
  /** The code shows elapsed time, such as `[h]:mm`. */
  isDuration: boolean;
}

/** The serial after 9999-12-31. */
const END_SERIAL = 2_958_466;

const EPOCH_MS = Date.UTC(1899, 11, 30);
const ELAPSED_UNIT_MS = { h: 3_600_000, m: 60_000, s: 1000 };

/** Not in the catalogs: a format code can ask for a language other than the app's. */
const ENGLISH = {
  months:
    'January February March April May June July August September October November December'.split(
      ' ',
    ),
  days: 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' '),
};
const INDONESIAN = {
  months:
    'Januari Februari Maret April Mei Juni Juli Agustus September Oktober November Desember'.split(
      ' ',
    ),
  days: 'Minggu Senin Selasa Rabu Kamis Jumat Sabtu'.split(' '),
};

const BUILT_IN_CODES = new Map([
  [15, 'd-mmm-yy'],
  [16, 'd-mmm'],
  [17, 'mmm-yy'],
  [18, 'h:mm AM/PM'],
  [19, 'h:mm:ss AM/PM'],
  [20, 'h:mm'],
  [21, 'h:mm:ss'],
  [45, 'mm:ss'],
  [46, '[h]:mm:ss'],
  [47, 'mm:ss.0'],
]);

const PIECE = /"[^"]*"?|[\\_*].?|\[[^\]]*\]|am\/pm|a\/p|y+|m+|d+|h+|s+|\.0+|./gis;
const TOKEN = /^(?:\[(?:h+|m+|s+)\]|am\/pm|a\/p|y+|m+|d+|h+|s+|\.0+)$/i;
const ELAPSED = /\[(?:h+|m+|s+)\]/i;

export function builtInDateFormat(id: number, locale: string): string | undefined {
  const shortDate = locale === 'id' ? 'dd/mm/yyyy' : 'm/d/yyyy';
  if (id === 14 || (id >= 27 && id <= 36) || (id >= 50 && id <= 58)) return shortDate;
  return id === 22 ? `${shortDate} h:mm` : BUILT_IN_CODES.get(id);
}

function isDateSection(section: string): boolean {
  const bare = section
    .replace(/"[^"]*"|[\\_*].|\[[^\]]*\]/gs, (part) =>
      part[0] === '[' && ELAPSED.test(part) ? part.slice(1, -1) : '',
    )
    .replace(/s\.0+/i, 's');
  return !/[0#?]/.test(bare) && /[ydhsm]/i.test(bare);
}

/** Undefined for a section that shows numbers. */
export function dateFormatOf(section: string, locale: string): DateFormat | undefined {
  if (!isDateSection(section)) return undefined;
  const language = /\[\$-[\da-f]*(421|409)\]/i.exec(section)?.[1];
  const names = (language ? language === '421' : locale === 'id') ? INDONESIAN : ENGLISH;
  const written = section.match(PIECE) ?? [];
  const tokens = written.filter((piece) => TOKEN.test(piece)).map((token) => token.toLowerCase());
  const hasAmPm = tokens.some((token) => token.startsWith('a'));
  let count = 0;
  const pieces = written.map((piece) => {
    if (!TOKEN.test(piece)) return literalOf(piece);
    const at = count++;
    // "m" means minutes after hours or before seconds, and the month anywhere else.
    const isInTime = /^\[?h/.test(tokens[at - 1] ?? '') || /^s/.test(tokens[at + 1] ?? '');
    return tokenWriter(tokens[at]!, { names, hasAmPm, isInTime });
  });
  return { pieces, isDuration: ELAPSED.test(section) };
}

function literalOf(piece: string): string {
  if (piece.startsWith('"')) return piece.replaceAll('"', '');
  if (piece.startsWith('\\')) return piece.slice(1);
  return /^(?:[_*]|\[.*\])/s.test(piece) ? '' : piece;
}

function tokenWriter(
  token: string,
  { names, hasAmPm, isInTime }: { names: typeof ENGLISH; hasAmPm: boolean; isInTime: boolean },
): DatePiece {
  const size = token.startsWith('[') ? token.length - 2 : token.length;
  const padded = (value: number) => String(value).padStart(Math.min(size, 2), '0');
  const name = (full = '') => (size === 3 ? full.slice(0, 3) : full);
  switch (token[0]) {
    case 'y':
      return (date) => String(date.getUTCFullYear()).slice(size > 2 ? 0 : -2);
    case 'd':
      return (date) => (size > 2 ? name(names.days[date.getUTCDay()]) : padded(date.getUTCDate()));
    case 'm':
      if (size > 4) return (date) => names.months[date.getUTCMonth()]!.slice(0, 1);
      if (size > 2) return (date) => name(names.months[date.getUTCMonth()]);
      return (date) => padded(isInTime ? date.getUTCMinutes() : date.getUTCMonth() + 1);
    case 'h':
      return (date) => padded(hasAmPm ? date.getUTCHours() % 12 || 12 : date.getUTCHours());
    case 's':
      return (date) => padded(date.getUTCSeconds());
    case '.':
      return (date) => `.${String(date.getUTCMilliseconds()).padStart(3, '0')}`.slice(0, size);
    case 'a':
      return (date) => (date.getUTCHours() < 12 ? 'AM' : 'PM').slice(0, size === 3 ? 1 : 2);
    default:
      return (_, ms) => padded(Math.floor(ms / ELAPSED_UNIT_MS[token[1] as 'h' | 'm' | 's']));
  }
}

/** Moves a stored serial to the one epoch that `dateText` counts from. */
function adjustedSerial(serial: number, format: DateFormat, is1904: boolean): number {
  if (format.isDuration) return serial;
  if (is1904) return serial + 1462;
  // The 1900 system counts a 29 February 1900 that never was.
  return serial >= 1 && serial < 60 ? serial + 1 : serial;
}

/** Null for a number that is no date. `is1904` says that the workbook's dates count from 1904. */
export function dateText(format: DateFormat, serial: number, is1904: boolean): string | null {
  if (serial < 0 || serial >= END_SERIAL) return null;
  const elapsedMs = Math.round(adjustedSerial(serial, format, is1904) * DAY_MS);
  const date = new Date(EPOCH_MS + elapsedMs);
  let text = '';
  for (const piece of format.pieces)
    text += typeof piece === 'string' ? piece : piece(date, elapsedMs);
  return text;
}
