/*
 * Checks the plaintext formats carried inside encrypted messages, control messages and file
 * payloads, and the sealing of file contents. Valid values must survive encoding and decoding
 * unchanged. Malformed ones are built by putting arbitrary JSON behind the marker, which reaches
 * the decoders with fields that the encoders' types would not allow. Decoders answer unusable
 * input with null, whereas opening a sealed file throws.
 */
import { expect, test } from 'vitest';
import { CONTROL_MARKER, decodeControl, encodeControl, unseenControl } from './controls';
import { decodeFilePayload, encodeFilePayload, FILE_MARKER } from './filePayload';
import { E2EE_FILE_OVERHEAD, openFile, sealFile } from './sealedFile';
import type { ControlMessage } from './types';

const react = { t: 'react', id: 'm1', seq: 3, emoji: '👍', on: true } as const;
const control = (value: unknown) => decodeControl(CONTROL_MARKER + JSON.stringify(value));

test('control bodies come back as they were sent, without foreign fields', () => {
  const controls: ControlMessage[] = [react, { t: 'unopened', ids: ['m1', 'm2'] }];
  for (const one of controls) expect(decodeControl(encodeControl(one))).toEqual(one);
  expect(control({ ...react, extra: 1 })).toEqual(react);
  // A plain ASCII mark is accepted for removal only; the same '+1' with `on: true` is among the
  // rejected bodies below.
  expect(control({ ...react, emoji: '+1', on: false })).not.toBeNull();
});

// The rows based on `react` stay valid apart from the emoji or the one field they break. For
// example, 33 times 'é' is not ASCII and has no spaces, so only the limit of 32 can reject it.
test.each([
  ['no marker', 'text'],
  ['no JSON', `${CONTROL_MARKER}{`],
  ...[
    null,
    {},
    { t: 'other' },
    { t: 'unopened', ids: 'm1' },
    { ...react, id: '' },
    { ...react, id: 'x'.repeat(65) },
    { ...react, seq: 0 },
    { ...react, seq: 1.5 },
    { ...react, seq: '3' },
    { ...react, on: 1 },
    { ...react, emoji: '+1' },
    { ...react, emoji: '👍 👍' },
    { ...react, emoji: 'é'.repeat(33) },
    { ...react, emoji: 'a\u007f', on: false },
  ].map((value) => [JSON.stringify(value), CONTROL_MARKER + JSON.stringify(value)]),
])('not a control message: %s', (_why, body) => expect(decodeControl(body!)).toBeNull());

test('a report keeps the first 50 ids that can be ids', () => {
  const ids = Array.from({ length: 60 }, (_, index) => `m${index}`);
  // Filtering must come before cutting: of 62 entries two are dropped, and m0 to m49 remain.
  // Cutting first would leave only 48.
  const report = control({ t: 'unopened', ids: ['x'.repeat(65), 7, ...ids] });
  expect(report).toEqual({ t: 'unopened', ids: ids.slice(0, 50) });
});

test('a silent message without a copy for this device is hidden', () => {
  const row = { silent: true, enc: true, body: '' };
  expect(unseenControl(row)).toBe(true);
  // Any sealed copy makes the row visible, even one that could not be opened, because only its
  // presence counts.
  expect(unseenControl({ ...row, sealed: '{}' })).toBe(false);
  expect(unseenControl({ ...row, secure: true })).toBe(false);
});

const payload = { id: 'f1', key: 'k', name: 'a.pdf', mime: 'text/plain', size: 3, caption: 'c' };
const file = (value: unknown) => decodeFilePayload(FILE_MARKER + JSON.stringify(value));

test('file bodies: defaults for what is missing, nothing for what is unusable', () => {
  expect(decodeFilePayload(encodeFilePayload(payload))).toEqual(payload);
  expect(file({ id: 'f1', key: 'k', size: 3, name: null })).toEqual({
    ...payload,
    name: 'berkas',
    mime: 'application/octet-stream',
    caption: '',
  });
  expect(file({ ...payload, name: 'x'.repeat(250) })?.name).toHaveLength(200);
  expect(file({ ...payload, name: '' })?.name).toBe('');
  // Converting this object to a string would throw, as neither of its methods is callable. The
  // decoder must test the type instead.
  expect(file({ ...payload, name: { toString: 1, valueOf: 1 } })?.name).toBe('berkas');
  for (const bad of [null, 7, { ...payload, size: '12' }, { ...payload, id: 1 }]) {
    expect(file(bad)).toBeNull();
  }
  expect(decodeFilePayload('text')).toBeNull();
  expect(decodeFilePayload(`${FILE_MARKER}{`)).toBeNull();
});

test('files open with their own key only', () => {
  const bytes = Uint8Array.of(1, 2, 3);
  // Sealing the same bytes twice must give two different keys, or the wrong-key check below would
  // prove nothing.
  const [one, other] = [sealFile(bytes), sealFile(bytes)];
  expect(one.data).toHaveLength(3 + E2EE_FILE_OVERHEAD);
  expect(openFile(one.data, one.key)).toEqual(bytes);
  expect(() => openFile(one.data, other.key)).toThrow();
  expect(() => openFile(one.data.slice(0, 27), one.key)).toThrow('encrypted file too short');
  // An empty file seals to the overhead alone, so the minimum length must still admit exactly that
  // size.
  const empty = sealFile(new Uint8Array());
  expect(openFile(empty.data, empty.key)).toHaveLength(0);
});
