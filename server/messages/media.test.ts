/*
 * Exercises attachments and profile pictures from upload to removal, with a new service for each
 * test. Uploads pass raw bytes as the body. Where a test expects a refusal or looks at status and
 * headers it uses ask; elsewhere get returns the reply's content directly. The tests cover who may
 * read a file and for how long, how ranges are cut, and what happens when the account's space runs
 * out.
 */
import { expect, test } from 'vitest';
import { createService } from '../handler';
import { messageId, signIn } from '../testClient';

/**
 * The first six bytes are the PNG signature that fileType looks for. The total of 12 bytes is what
 * the ranges and the quota below are worked out from.
 */
const png = new Uint8Array([0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10, 1, 2, 3, 4]);

test('media are served by range to members, until the last message with them is deleted', async () => {
  const service = createService();
  const ani = await signIn(service);
  const budi = await signIn(service);
  const eve = await signIn(service);
  const { id } = await ani.get('POST /v1/conversations', { kind: 'direct', memberIds: [budi.id] });
  const chat = `/v1/conversations/${id}`;
  const media = await ani.get(`POST ${chat}/media?name=kucing%20%F0%9F%90%88.png`, png);
  expect(media).toMatchObject({ mime: 'image/png', name: 'kucing 🐈.png', size: 12 });
  const sent = await ani.get(`POST ${chat}/messages`, {
    id: messageId(),
    body: '',
    mediaId: media.id,
  });
  expect(sent).toMatchObject({ kind: 'image', media });

  const path = `/v1/media/${media.id}`;
  // An end past the file is cut to byte 11. A start at 12 lies beyond the last byte, and "lines"
  // isn't a unit the server knows, so both get the whole file with status 200.
  const cases: [range: string, status: number, contentRange: string | null, length: number][] = [
    ['bytes=0-3', 206, 'bytes 0-3/12', 4],
    ['bytes=0-99', 206, 'bytes 0-11/12', 12],
    ['bytes=4-', 206, 'bytes 4-11/12', 8],
    ['bytes=12-', 200, null, 12],
    ['lines=1-2', 200, null, 12],
  ];
  for (const [Range, status, contentRange, length] of cases) {
    const reply = await budi.ask(`GET ${path}`, undefined, { Range });
    const got = [reply.status, reply.headers.get('Content-Range'), reply.body.length];
    expect(got, Range).toEqual([status, contentRange, length]);
  }
  const head = await budi.ask(`HEAD ${path}`);
  // HEAD states the full length but sends no bytes.
  expect([head.headers.get('Content-Length'), head.body.length]).toEqual(['12', 0]);

  const empty = await ani.get(`POST ${chat}/media?name=kosong.txt`, new Uint8Array());
  const range = { Range: 'bytes=0-99' };
  // An empty file has no byte 0, so even a well-formed range gets a plain 200.
  expect((await budi.ask(`GET /v1/media/${empty.id}`, undefined, range)).status).toBe(200);

  // Someone outside the chat gets the same answer as for an unknown id.
  expect((await eve.ask(`GET ${path}`)).status).toBe(404);
  const check = { ids: [media.id, 'unknown'] };
  expect(await budi.get('POST /v1/media/check', check)).toEqual({ ids: [media.id] });
  await ani.get(`DELETE ${chat}/messages/${sent.id}`);
  // The record outlives its bytes, so a member gets 410 rather than 404, and the check leaves the
  // id out.
  expect((await budi.ask(`GET ${path}`)).status).toBe(410);
  expect(await budi.get('POST /v1/media/check', check)).toEqual({ ids: [] });
});

test('a full account is told how long uploads have to wait', async () => {
  const service = createService();
  const ani = await signIn(service);
  const group = { kind: 'group', memberIds: [], title: 'Album' };
  const { id } = await ani.get('POST /v1/conversations', group);
  // One upload of 12 bytes fits into 20; a second would make 24.
  await service.control('/limits', { accountMediaBytes: 20 });
  const upload = () => ani.ask(`POST /v1/conversations/${id}/media?name=a`, png);
  expect((await upload()).status).toBe(200);
  const refused = await upload();
  expect([refused.body.error.code, refused.status]).toEqual(['quota_exceeded', 413]);
  expect(refused.headers.get('Retry-After')).toBe('3600');
});

test('every new picture has a new id, and the old one is gone', async () => {
  const service = createService();
  const ani = await signIn(service);
  const { avatar } = await ani.get('PUT /v1/me/avatar', png);
  // The same bytes are uploaded again, so the new id can't come from the content.
  const next = await ani.get('PUT /v1/me/avatar', png);
  expect(next.avatar).not.toBe(avatar);
  const path = `/v1/users/${ani.id}/avatar`;
  expect((await ani.ask(`GET ${path}?v=${next.avatar}`)).headers.get('Content-Type')).toBe(
    'image/png',
  );
  // The old id isn't answered with the new picture, so a cached address never changes its content.
  expect((await ani.ask(`GET ${path}?v=${avatar}`)).status).toBe(404);
});
