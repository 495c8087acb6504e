/*
 * Checks how several messages are forwarded to one chat: in sequence, stopping at the first
 * failure, with the unsent ids returned. Most tests go through `forwardAll`, which runs
 * `sendForward` on three messages with a given handler and hands back the alert's text and the
 * failed ids. The last test calls `sendForward` itself, because it needs a deleted message and
 * reads the toast instead of an alert.
 */
import { expect, test, vi } from 'vitest';
import type { ChatRow, MessageRow } from '#/model/records';
import { dialogs } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { sendForward } from './sendForward';

// Vitest hoists this above the imports, so `sendForward` gets the mocked toast too and the last
// test can read its calls.
vi.mock('#/ui/overlays/toast');

const messages = ['m1', 'm2', 'm3'].map((id) => ({ id, kind: 'text', text: id }) as MessageRow);
const target = { id: 'to', name: 'Budi' } as ChatRow;

/** Forwards all three. `said` is the text of the failure alert, if any. */
async function forwardAll(onForward: (message: MessageRow) => Promise<void>, isProtected = false) {
  const stop = dialogs.watch(() => {});
  const protect = { own: false, effective: isProtected };
  const failed = await sendForward(
    { chat: { protect, messages } as ChatRow, onForward },
    ['m1', 'm2', 'm3'],
    target,
  );
  const said = dialogs.first();
  // Closes the alert, so that the next run doesn't find it as the first dialog.
  if (said) dialogs.close(said.id);
  stop();
  return { said: said?.message, failed };
}

test('messages are sent one after the other, so that they arrive in their order', async () => {
  const steps: string[] = [];
  const result = await forwardAll(async ({ id }) => {
    steps.push(`${id} begins`);
    // Gives up control in the middle of a send. If the sends ran at once, "m2 begins" would be
    // recorded before "m1 ends".
    await Promise.resolve();
    steps.push(`${id} ends`);
  });
  expect(steps).toEqual(messages.flatMap(({ id }) => [`${id} begins`, `${id} ends`]));
  expect(result).toEqual({ said: undefined, failed: [] });
});

// Undefined means that no text was found, either because the alert has none or because there is no
// alert.
test.each([
  [new Error('text_only'), 'Only text messages can be forwarded to this conversation'],
  [new Error('refused'), undefined],
  [new TypeError(), expect.stringContaining('could not be forwarded')],
])('a failure stops the remaining messages, which can be tried again: %s', async (error, text) => {
  const onForward = vi.fn(async () => {});
  // The first send succeeds and the second fails. So m1 is done, m2 and m3 come back as failed,
  // and the handler is called twice, never for m3.
  onForward.mockResolvedValueOnce().mockRejectedValueOnce(error);
  expect(await forwardAll(onForward)).toEqual({ said: text, failed: ['m2', 'm3'] });
  expect(onForward).toHaveBeenCalledTimes(2);
});

test('a protected chat refuses to forward', async () => {
  const onForward = vi.fn(async () => {});
  expect((await forwardAll(onForward, true)).said).toContain('protected chat');
  expect(onForward).not.toHaveBeenCalled();
});

// With m2 deleted, three ids lead to two sends and a toast that counts 2. With m2 alone nothing is
// sent and the toast says so.
test.each([
  [['m1', 'm2', 'm3'], 2, '2 messages forwarded to Budi'],
  [['m2'], 0, 'This message cannot be forwarded'],
])('a message deleted while the sheet was open is not counted: %j', async (ids, sent, text) => {
  const onForward = vi.fn(async () => {});
  const now = messages.map((m) => (m.id === 'm2' ? { ...m, deleted: true } : m));
  // This chat has no `protect` at all, and forwarding still goes ahead.
  await sendForward({ chat: { messages: now } as ChatRow, onForward }, ids, target);
  expect(onForward).toHaveBeenCalledTimes(sent);
  expect(toast).toHaveBeenLastCalledWith(text);
});
