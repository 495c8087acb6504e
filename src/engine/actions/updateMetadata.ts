/** Changes a chat's name or description. The row is updated once the server has accepted the text. */
import { abortError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { createKeyedSerial } from '#/base/serial';
import type { Engine } from '#/engine/types';
import type { ChatRow } from '#/model/records';
import type { SendSession } from '#/net/types';

/** One request at a time for each user, chat and field, so that the last change wins. */
const inTurn = createKeyedSerial();

export async function updateMetadata(
  engine: Engine,
  chatId: ChatId,
  field: 'name' | 'bio',
  text: string,
  send: (api: SendSession, signal: AbortSignal) => Promise<void>,
): Promise<void> {
  const work = engine.captureAccountWork();
  if (!work) throw abortError('metadata update cancelled');
  await inTurn(`${work.me}/${chatId}/${field}`, () => {
    work.check();
    return send(work.api, work.signal);
  });
  work.check();
  const shown = text.trim().replace(/\s+/g, ' ');
  const change = (row: ChatRow) =>
    field === 'name' ? { ...row, name: shown } : { ...row, bio: shown || undefined };
  engine.showChange(`${chatId}/${field}`, chatId, change).answered();
  engine.kickPass();
}
