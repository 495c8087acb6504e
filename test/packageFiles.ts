/** Makes the binary `AndroidManifest.xml` of an Android package, with only what tells its identity. */
import { packZip } from './officeFiles';

const u16 = (...values: number[]) => Buffer.from(Uint16Array.from(values).buffer);
const u32 = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);

/** `fields` are the part of the header that belongs to the type. */
function chunk(type: number, fields: Buffer, content: Buffer): Buffer {
  const size = 8 + fields.length + content.length;
  return Buffer.concat([u16(type, 8 + fields.length), u32(size), fields, content]);
}

function textPool(texts: string[], isUtf8: boolean): Buffer {
  const packed = texts.map((text) => {
    const bytes = Buffer.from(text, isUtf8 ? 'utf8' : 'utf16le');
    const length = isUtf8 ? Buffer.of(text.length, bytes.length) : u16(text.length);
    return Buffer.concat([length, bytes, Buffer.alloc(isUtf8 ? 1 : 2)]);
  });
  const offsets = packed.map((_, at) => Buffer.concat(packed.slice(0, at)).length);
  const fields = u32(texts.length, 0, isUtf8 ? 0x100 : 0, 28 + 4 * texts.length, 0);
  return chunk(1, fields, Buffer.concat([u32(...offsets), ...packed]));
}

const NONE = 0xffffffff;

export function binaryManifest(name: string, build: number, { isUtf8 = false } = {}): Buffer {
  // The names of attributes with a resource id may be missing.
  const texts = ['', '', 'package', 'android', 'manifest', name, 'another.name'];
  const attribute = (space: number, key: number, text: number, type: number, value: number) =>
    Buffer.concat([u32(space, key, text), u16(8, type << 8), u32(value)]);
  const attributes = [
    attribute(3, 0, 6, 3, 6),
    attribute(3, 1, NONE, 0x10, build),
    attribute(3, 2, 6, 3, 6),
    attribute(NONE, 2, 5, 3, 5),
  ];
  const element = Buffer.concat([
    u32(NONE, 4),
    u16(20, 20, attributes.length, 0, 0, 0),
    ...attributes,
  ]);
  const content = [
    textPool(texts, isUtf8),
    chunk(0x0180, Buffer.of(), u32(0x0101021c, 0x0101021b)),
    chunk(0x0100, u32(1, NONE), u32(3, 3)),
    chunk(0x0102, u32(2, NONE), element),
  ];
  return chunk(3, Buffer.of(), Buffer.concat(content));
}

export const androidPackage = (name: string, build: number) =>
  packZip({ 'AndroidManifest.xml': binaryManifest(name, build) }, { isStored: true });
