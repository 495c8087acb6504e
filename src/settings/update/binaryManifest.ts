/**
 * Reads which app an Android package holds from its `AndroidManifest.xml`. In a package that file is
 * binary XML: a row of chunks, each of which begins with its type and its size.
 */
import { fromUtf8 } from '#/crypto/bytes';
import { u16le, u32le } from '#/preview/readers/byteFields';

export interface PackageIdentity {
  name: string;
  build: number;
}

const TEXTS = 0x0001;
const RESOURCE_IDS = 0x0180;
const ELEMENT_START = 0x0102;
const HEADER_SIZE = 8;
const UTF8_TEXTS = 0x100;
/** `android:versionCode`. A packer may have removed the attribute's name. */
const VERSION_CODE = 0x0101021b;
const INTEGER_TYPES = [0x10, 0x11];
const NONE = 0xffffffff;
/** From this length on, the length takes further bytes. */
const MAX_NAME = 128;

/** Undefined when the first element, which describes the package, doesn't name both. */
export function readManifest(bytes: Uint8Array): PackageIdentity | undefined {
  let texts: Uint8Array | undefined;
  let ids: Uint8Array | undefined;
  for (let at = u16le(bytes, 2); at < bytes.length; ) {
    const type = u16le(bytes, at);
    const size = u32le(bytes, at + 4);
    const chunk = bytes.subarray(at, at + size);
    if (type === ELEMENT_START) return texts && ids && identityOf(chunk, texts, ids);
    // With two of them, Android could read the other one.
    if (size < HEADER_SIZE || (type === TEXTS && texts) || (type === RESOURCE_IDS && ids)) break;
    if (type === TEXTS) texts = chunk;
    if (type === RESOURCE_IDS) ids = chunk;
    at += size;
  }
  return undefined;
}

function identityOf(element: Uint8Array, texts: Uint8Array, ids: Uint8Array) {
  const content = u16le(element, 2);
  const first = content + u16le(element, content + 8);
  const size = u16le(element, content + 10);
  const count = u16le(element, content + 12);
  let name: string | undefined;
  let build: number | undefined;
  for (let index = 0; index < count; index++) {
    const at = first + index * size;
    const nameIndex = u32le(element, at + 4);
    const id = u32le(ids, HEADER_SIZE + 4 * nameIndex);
    const value = u32le(element, at + 16);
    if (id === VERSION_CODE) {
      if (INTEGER_TYPES.includes(element[at + 15] ?? 0)) build ??= value;
    } else if (u32le(element, at) === NONE && textAt(texts, nameIndex) === 'package') {
      name ??= textAt(texts, u32le(element, at + 8));
    }
  }
  return name !== undefined && build !== undefined ? { name, build } : undefined;
}

/** Undefined for a text that is too long to be a name. */
function textAt(texts: Uint8Array, index: number): string | undefined {
  if (index >= u32le(texts, 8)) return undefined;
  const at = u32le(texts, 20) + u32le(texts, u16le(texts, 2) + 4 * index);
  if (u32le(texts, 16) & UTF8_TEXTS) {
    // The length in characters comes first, then that in bytes.
    const length = texts[at + 1] ?? 0;
    return length < MAX_NAME ? fromUtf8(texts.subarray(at + 2, at + 2 + length)) : undefined;
  }
  const length = u16le(texts, at);
  if (length >= MAX_NAME) return undefined;
  let text = '';
  for (let unit = 1; unit <= length; unit++) {
    text += String.fromCharCode(u16le(texts, at + 2 * unit));
  }
  return text;
}
