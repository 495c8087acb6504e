/**
 * Decodes a text file of unknown encoding: UTF-16 with a byte-order mark, UTF-8 or, as older
 * programs for Windows write it, Windows-1252. The phone's `TextDecoder` supports only UTF-8.
 */

/** A zero byte within this many leading bytes marks a file as binary. */
const ZERO_WINDOW = 8192;
const CHARACTERS_AT_ONCE = 4096;
/** What Windows-1252 has in place of the control characters from U+0080 on. */
const WINDOWS_CHARACTERS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';
/** U+FFFD as it stands in a UTF-8 file that was damaged before, read byte by byte. */
const WRITTEN_REPLACEMENT = 'ï¿½';

/** Undefined for binary data. `isCut` says that the file goes on after `bytes`. */
export function decodeText(bytes: Uint8Array, isCut: boolean): string | undefined {
  const mark = (bytes[0] ?? 0) * 256 + (bytes[1] ?? 0);
  if (mark === 0xfffe || mark === 0xfeff) return decodeUtf16(bytes, mark === 0xfffe);
  if (bytes.subarray(0, ZERO_WINDOW).includes(0)) return undefined;
  const whole = new TextDecoder().decode(bytes);
  // The cut may have split a character.
  const text = isCut ? whole.replace(/\ufffd{1,3}$/, '') : whole;
  if (!text.includes('\ufffd') || (mark === 0xefbb && bytes[2] === 0xbf)) return text;
  const singleBytes = decodeSingleBytes(bytes);
  return isMostlyBroken(text, singleBytes) ? windowsText(singleBytes) : text;
}

function decodeUtf16(bytes: Uint8Array, isLittle: boolean): string {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const parts: string[] = [];
  for (let at = 2; at + 1 < bytes.length; ) {
    const units: number[] = [];
    for (; units.length < CHARACTERS_AT_ONCE && at + 1 < bytes.length; at += 2) {
      units.push(view.getUint16(at, isLittle));
    }
    parts.push(String.fromCharCode(...units));
  }
  return parts.join('');
}

/** One character for each byte. `apply` takes the bytes as they are; spreading them is slow. */
function decodeSingleBytes(bytes: Uint8Array): string {
  const parts: string[] = [];
  for (let at = 0; at < bytes.length; at += CHARACTERS_AT_ONCE) {
    const piece = bytes.subarray(at, at + CHARACTERS_AT_ONCE);
    parts.push(Reflect.apply(String.fromCharCode, undefined, piece));
  }
  return parts.join('');
}

const countOf = (text: string, part: string) => text.split(part).length - 1;

/** Whether `text` has more broken than sound sequences of several bytes. */
function isMostlyBroken(text: string, singleBytes: string): boolean {
  // Without ASCII and the second halves of surrogate pairs, each character left is one sequence.
  const sequences = text.replace(/[^\x80-\udbff\ue000-\uffff]+/g, '').length;
  const broken = countOf(text, '\ufffd') - countOf(singleBytes, WRITTEN_REPLACEMENT);
  return 2 * broken > sequences;
}

const windowsText = (singleBytes: string) =>
  singleBytes.replace(/[\x80-\x9f]/g, (char) => WINDOWS_CHARACTERS[char.charCodeAt(0) - 0x80]!);
