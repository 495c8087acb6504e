/** The type of a file: from its first bytes, else from its name. Uploads come without one. */
const signatures: [at: number, bytes: string, mime: string][] = [
  [0, '\x89PNG\r\n', 'image/png'],
  [0, '\xff\xd8\xff', 'image/jpeg'],
  [0, 'GIF8', 'image/gif'],
  [8, 'WEBP', 'image/webp'],
  [0, '%PDF-', 'application/pdf'],
  [8, 'M4A ', 'audio/mp4'],
  [4, 'ftyphei', 'image/heic'],
  [4, 'ftyp', 'video/mp4'],
  [0, 'OggS', 'audio/ogg'],
  [0, 'ID3', 'audio/mpeg'],
  [8, 'WAVE', 'audio/wav'],
];

/**
 * Keys are in lower case and without the dot, as fileType looks them up.
 */
const byEnding: Record<string, string> = {
  csv: 'text/csv',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  gz: 'application/gzip',
  json: 'application/json',
  m4a: 'audio/mp4',
  md: 'text/markdown',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
  pdf: 'application/pdf',
  svg: 'image/svg+xml',
  txt: 'text/plain',
  wav: 'audio/wav',
  webm: 'video/webm',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  xml: 'application/xml',
  zip: 'application/zip',
};

export function fileType(bytes: Uint8Array, name = ''): string {
  // Turns each byte into the character with the same code, so that signatures can be compared as
  // strings. No signature reaches past byte 12.
  const start = String.fromCharCode(...bytes.subarray(0, 16));
  // The first match wins, so the longer "ftyphei" and the "M4A " entry have to stay above plain
  // "ftyp", which would match such files too.
  const known = signatures.find(([at, sign]) => start.startsWith(sign, at));
  // A name without a dot counts as its own ending: "a" finds nothing and gives
  // application/octet-stream.
  const ending = name.split('.').at(-1)?.toLowerCase() ?? '';
  return known?.[2] ?? byEnding[ending] ?? 'application/octet-stream';
}

const pictures = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];
/**
 * HEIC and SVG have types above but don't count as pictures here.
 */
export const isPicture = (mime: string) => pictures.includes(mime);
