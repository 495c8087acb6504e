import { expect, test, vi } from 'vitest';
import type { ChatRow, MessageRow } from '#/model/records';
import { dialogs } from '#/ui/overlays/dialogs';
import { sendForward } from './sendForward';

const messages = ['m1', 'm2', 'm3'].map((id) => ({ id }) as MessageRow);
const target = { id: 'to', name: 'Budi' } as ChatRow;

/** Forwards all three and gives the word about a failure, if there is one. */
async function forwardAll(onForward: (message: MessageRow) => Promise<void>, isProtected = false) {
  const stop = dialogs.watch(() => {});
  const protect = { own: false, effective: isProtected };
  await sendForward({ chat: { protect } as ChatRow, onForward }, messages, target);
  const said = dialogs.first();
  if (said) dialogs.close(said.id);
  stop();
  return said?.message;
}

test('messages go one after the other, so that they arrive in their order', async () => {
  const steps: string[] = [];
  const said = await forwardAll(async ({ id }) => {
    steps.push(`${id} begins`);
    await Promise.resolve();
    steps.push(`${id} ends`);
  });
  expect(steps).toEqual(messages.flatMap(({ id }) => [`${id} begins`, `${id} ends`]));
  expect(said).toBeUndefined();
});

test.each([
  [new Error('text_only'), 'Only text messages can be forwarded to this conversation'],
  [new TypeError(), expect.stringContaining('could not be forwarded')],
])('after a failure the rest stays here: %s', async (error, text) => {
  const onForward = vi.fn(async () => {});
  onForward.mockResolvedValueOnce().mockRejectedValueOnce(error);
  expect(await forwardAll(onForward)).toEqual(text);
  expect(onForward).toHaveBeenCalledTimes(2);
});

test('nothing leaves a protected chat', async () => {
  const onForward = vi.fn(async () => {});
  expect(await forwardAll(onForward, true)).toContain('protected chat');
  expect(onForward).not.toHaveBeenCalled();
});
