/*
 * Follows shared content through sorting, and shared text into a draft that may already hold
 * something. The expected values also show the defaults for fields that the phone left out.
 */
import { expect, test } from 'vitest';
import { draftWithShared, incomingShare } from './incomingShare';

test('shared content is sorted into text, media and files', () => {
  const file = (path: string, mimeType?: string) => ({ path, mimeType });
  const share = incomingShare(
    {
      text: ' look ',
      webUrl: 'https://a.id',
      files: [
        file('/tmp/a.JPG', 'IMAGE/JPEG'),
        file('content://b', 'image/svg+xml'),
        { ...file('/tmp/c'), fileName: ' c.txt ', size: 3 },
        { mimeType: 'image/png' },
      ],
    },
    10,
  );
  expect(share?.text).toBe('look\nhttps://a.id');
  expect(share?.media).toEqual([
    { uri: 'file:///tmp/a.JPG', name: 'a.JPG', type: 'image/jpeg', size: 0, width: 0, height: 0 },
  ]);
  // An SVG counts as a file although its type begins with "image/". The entry without a path is
  // dropped, and a missing type becomes the general binary one.
  expect(share?.files.map(({ uri, name, type, size }) => [uri, name, type, size])).toEqual([
    ['content://b', 'b', 'image/svg+xml', 0],
    ['file:///tmp/c', 'c.txt', 'application/octet-stream', 3],
  ]);
  expect(incomingShare({ files: Array(12).fill(file('/a', 'video/mp4')) }, 10)?.media).toHaveLength(
    10,
  );
  // An address that the text already contains isn't added again.
  expect(incomingShare({ text: 'see https://a.id', webUrl: 'https://a.id' }, 1)?.text).toBe(
    'see https://a.id',
  );
  expect(incomingShare({ text: ' ', files: [{}] }, 1)).toBeUndefined();
  expect(incomingShare(null, 1)).toBeUndefined();
});

test('shared text goes below what was written', () => {
  expect(draftWithShared('a \n\n', 'b')).toBe('a\nb');
  expect(draftWithShared(' ', 'b')).toBe('b');
  // With nothing to add, the draft keeps even its trailing space.
  expect(draftWithShared('a ', '')).toBe('a ');
});
