/*
 * Runs fake 409 answers through `fetchT` and `readRefusal` to check which bodies yield an
 * `ApiError` and which reject.
 */
import { expect, test } from 'vitest';
import { ApiError, NetworkError } from '#/base/errors';
import { readRefusal } from './refusal';
import { fetchT } from './timedFetch';

const refusedWith = async (text: string, type: string) =>
  readRefusal(
    await fetchT('http://refusal.test/v1/x', {}, async () => {
      return new Response(text, { status: 409, headers: { 'Content-Type': type } });
    }),
  );

test('a refusal that arrives cut off is a lost answer, and a proxy’s page is a refusal', async () => {
  const text = JSON.stringify({ error: { code: 'devices_changed' }, devices: [] });
  expect(await refusedWith(text, 'application/json')).toMatchObject({ code: 'devices_changed' });
  // The cut falls inside the code's string; the JSON label turns the parse failure into a
  // `NetworkError`, which `readRefusal` passes on.
  await expect(refusedWith(text.slice(0, 30), 'application/json')).rejects.toThrow(NetworkError);
  expect(await refusedWith('<html>', 'text/html')).toEqual(new ApiError(409, 'error', ''));
});
