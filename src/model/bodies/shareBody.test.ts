/*
 * Pins the wire format of places, contacts, polls and stickers, and what happens to bodies that
 * break it. The encoders are compared with literal strings, the decoders are fed handwritten
 * payloads, and shareOf, shareFields and shareCopyText are checked on top of them. Encoding and
 * decoding are tested apart because their rules differ: a poll with the options "Yes" and "yes" is
 * not written, but is read when received.
 */
import { expect, test } from 'vitest';
import { decodeContact, encodeContact } from './contactBody';
import {
  coordsText,
  decodeLocation,
  encodeLocation,
  geoUrl,
  googleMapsUrl,
  mapLink,
} from './locationBody';
import { decodePoll, encodePoll } from './pollBody';
import { shareCopyText, shareFields, shareOf } from './shareBody';
import { encodeSticker, STICKERS } from './stickers';

/**
 * The markers are spelled out instead of imported, so that a change to a marker in the code fails
 * here.
 */
const LOC = '\u0001qm-loc:';
const CONTACT = '\u0001qm-contact:';
const POLL = '\u0001qm-poll:';
const STICKER = '\u0001qm-sticker:';

test('bodies have exactly the bytes that other clients expect', () => {
  // The label's line break and outer spaces are cleaned, and the longitude is rounded to five
  // decimals.
  expect(encodeLocation({ lat: -6.2, lng: 106.816666, label: ' Front\n gate ' })).toBe(
    `${LOC}{"lat":-6.2,"lng":106.81667,"label":"Front gate"}`,
  );
  expect(encodeContact({ name: 'Ana "A"', phone: '0812 3456 789', email: 'A@mail.id' })).toBe(
    `${CONTACT}{"name":"Ana \\"A\\"","phone":"+628123456789","email":"a@mail.id"}`,
  );
  const poll = { question: 'Lunch?', options: ['Rice', ' ', 'Soup'], multiple: true };
  // The blank option disappears, and "m" is written only for a poll with several choices.
  expect(encodePoll(poll)).toBe(`${POLL}{"q":"Lunch?","o":["Rice","Soup"],"m":true}`);
  expect(encodePoll({ ...poll, multiple: false })).toBe(
    `${POLL}{"q":"Lunch?","o":["Rice","Soup"]}`,
  );
  expect(encodeSticker('ok')).toBe(`${STICKER}{"s":"ok"}`);
});

// Halves round upwards, so 12.345675 gives 12.34568 but -12.345675 gives -12.34567. The range is
// checked before rounding: 90.000001 is refused although it would round to 90.
test.each([
  [90, 180, undefined, '{"lat":90,"lng":180}'],
  [89.999996, 0, '\u200b\u0007', '{"lat":90,"lng":0}'],
  [-12.345675, -0.000001, undefined, '{"lat":-12.34567,"lng":0}'],
  [12.345675, 0, 'x'.repeat(81), `{"lat":12.34568,"lng":0,"label":"${'x'.repeat(80)}"}`],
  [90.000001, 0, undefined, undefined],
  [0, -180.1, undefined, undefined],
  [Number.NaN, 0, undefined, undefined],
  [0, Number.POSITIVE_INFINITY, undefined, undefined],
])('the place %s, %s is written or refused', (lat, lng, label, json) => {
  // For a refused place json is undefined, and so is the expected result.
  expect(encodeLocation({ lat, lng, label })).toBe(json && LOC + json);
});

test.each([
  [{ question: ' ', options: ['a', 'b'] }],
  [{ question: 'q', options: ['a'] }],
  [{ question: 'q', options: ['Yes', 'yes'] }],
  [{ question: 'q', options: Array.from({ length: 11 }, (_, i) => `o${i}`) }],
])('a poll that breaks a rule is not written: %j', (poll) => {
  expect(encodePoll({ ...poll, multiple: false })).toBeUndefined();
});

test('contacts need a name and one way to reach them', () => {
  // An unusable phone number is left out as long as the email address is valid. In the next case
  // neither remains, so nothing is written.
  expect(encodeContact({ name: 'Ana', phone: 'call me', email: 'a@mail.id' })).toBe(
    `${CONTACT}{"name":"Ana","email":"a@mail.id"}`,
  );
  expect(encodeContact({ name: 'Ana', phone: 'call me', email: ' ' })).toBeUndefined();
  expect(decodeContact(encodeContact({ name: 'n'.repeat(61), phone: '081234567' })!)?.name).toBe(
    'n'.repeat(60),
  );
  // The name consists of a single direction control character and is empty after cleaning.
  expect(encodeContact({ name: '\u202e', phone: '081234567' })).toBeUndefined();
});

test('received shares are held to the same limits', () => {
  // Spaces around the JSON and unknown members do no harm, and "m" counts only as the literal
  // true, not as the string "true".
  expect(decodePoll(`${POLL} {"q":"q","o":["Yes","yes"],"m":"true","z":1} `)).toEqual({
    question: 'q',
    options: ['Yes', 'yes'],
    multiple: false,
  });
  expect(decodeLocation(`${LOC}{"lat":1,"lng":2,"label":5}`)).toEqual({ lat: 1, lng: 2 });
  // The phone number is not a string and is dropped; the email address is enough to keep the
  // contact.
  expect(
    decodeContact(`${CONTACT}{"name":"A\\u0000B","phone":812345678,"email":"A@MAIL.ID"}`),
  ).toEqual({ name: 'A B', email: 'a@mail.id' });
});

// Some rows look almost valid: 1e999 parses to Infinity, an object with a length is not an array,
// and a link preview behind a place spoils its JSON. The row of 100,000 open brackets must end as
// invalid instead of throwing.
test.each([
  LOC,
  `${LOC}{"lat":1`,
  `${LOC}{"lat":"1","lng":2}`,
  `${LOC}{"lat":90.000001,"lng":2}`,
  `${LOC}{"lat":1e999,"lng":2}`,
  `${LOC}{"lat":1,"lng":2}\n\u0001qm-lp:{}`,
  `${CONTACT}{"name":"A"}`,
  `${CONTACT}[1]`,
  `${POLL}null`,
  `${POLL}"q"`,
  `${POLL}{"q":"q","o":["a"]}`,
  `${POLL}{"q":"q","o":["a"," "]}`,
  `${POLL}{"q":"q","o":{"length":2}}`,
  `${POLL}${'['.repeat(100_000)}`,
  `${STICKER}{"s":"nope"}`,
  `${STICKER}{"s":["ok"]}`,
])('%.60j is an invalid share and shows as text', (body) => {
  // Only shareOf tells a broken share from plain text; shareFields files both under text.
  expect(shareOf(body)).toEqual({ kind: 'invalid' });
  expect(shareFields(body)).toEqual({ kind: 'text' });
  expect(shareCopyText(body)).toBeUndefined();
});

test('a marker counts only at the very start', () => {
  expect(shareOf(` ${STICKER}{"s":"ok"}`)).toBeUndefined();
  expect(shareOf('')).toBeUndefined();
  expect(shareFields(`${STICKER}{"s":"ok","x":1}`)).toEqual({
    kind: 'sticker',
    sticker: { id: 'ok' },
  });
});

test('shares read as plain text when copied', () => {
  const map = 'https://www.openstreetmap.org/?mlat=-6.2&mlon=106.81667#map=16/-6.2/106.81667';
  // The coordinates are padded to five decimals while the link keeps the short number. Without a
  // label the first line is left out.
  expect(shareCopyText(`${LOC}{"lat":-6.2,"lng":106.816666}`)).toBe(`-6.20000, 106.81667\n${map}`);
  expect(shareCopyText(`${POLL}{"q":"q","o":["a","b"]}`)).toBe('q\n\u2022 a\n\u2022 b');
  expect(shareCopyText(`${CONTACT}{"name":"A","email":"a@mail.id"}`)).toBe('A\na@mail.id');
  expect(shareCopyText(encodeSticker('thanks')!)).toBe('\u{1f64f} Thank you');
  expect(STICKERS).toHaveLength(12);
});

test('a place opens in other maps', () => {
  const place = { lat: -6.2, lng: 106.81667 };
  expect(mapLink(place).host).toBe('www.openstreetmap.org');
  expect(googleMapsUrl(place)).toBe(
    'https://www.google.com/maps/search/?api=1&query=-6.2%2C106.81667',
  );
  expect(geoUrl(place)).toBe('geo:-6.2,106.81667?q=-6.2,106.81667');
  // Without rounding first, toFixed would print "-0.00000".
  expect(coordsText({ lat: -0.000001, lng: 0 })).toBe('0.00000, 0.00000');
});
