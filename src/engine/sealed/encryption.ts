/** Turns end-to-end encryption on, and lets the user accept changed keys. */
import { abortError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { saveSettings } from '#/engine/actions/chatSettings';
import { noEncryption } from '#/engine/chatErrors';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { Engine } from '#/engine/types';
import { acceptKeys } from './acceptKeys';

async function enableE2EE(engine: Engine, chatId: ChatId) {
  const work = engine.captureAccountWork();
  if (!work) throw abortError('activation cancelled');
  if (!work.enc) throw noEncryption();
  await work.enc.ensureRegistered();
  work.check();
  await work.api.setE2EE(chatId);
  work.check();
  const { deviceSwitchAsked, outdated } = engine.state;
  deviceSwitchAsked.add(chatId);
  try {
    await saveSettings(engine, chatId, { storage: 'device' });
  } catch {
    work.check();
    // Encryption is on all the same; the next pass asks for the switch again.
    deviceSwitchAsked.delete(chatId);
  }
  work.check();
  outdated.historyChanged(chatId);
  engine.kickPass();
}

export function createEncryption(
  engine: Engine,
): Pick<ChatOperations, 'enableE2EE' | 'acceptKeys'> {
  return {
    enableE2EE: (chatId) => enableE2EE(engine, chatId),
    acceptKeys: (keys) => acceptKeys(engine, keys),
  };
}
