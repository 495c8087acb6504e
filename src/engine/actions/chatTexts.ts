/** Names and descriptions: the row changes when the server has taken the new text. */
import { abortError } from '#/base/errors';
import type { Engine } from '#/engine/types';
import type { SendSession } from '#/net/types';

/**
 * Rejects if there is no account to work for or the request fails, and the row then keeps its old
 * text.
 */
export async function saveText(
  engine: Engine,
  chatId: string,
  field: 'name' | 'bio',
  text: string,
  send: (api: SendSession, signal: AbortSignal) => Promise<void>,
): Promise<void> {
  const work = engine.captureAccountWork();
  if (!work) throw abortError('metadata update cancelled');
  await send(work.api, work.signal);
  // The account may have changed during the request; its successor's rows must not be touched.
  work.check();
  // For example, '  New   name ' is shown as 'New name'.
  const shown = text.trim().replace(/\s+/g, ' ');
  engine.changeChat(chatId, (row) => {
    if (field === 'name') return { ...row, name: shown };
    const { bio: _, ...rest } = row;
    return shown ? { ...rest, bio: shown } : rest;
  });
  engine.kickPass();
}
