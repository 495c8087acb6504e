/**
 * Turns end-to-end encryption on, and accepts changed keys. Messages that those keys had locked are
 * opened again, and the senders of those that still fail get a report.
 */
import { abortError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import type { ChangedKey, ControlMessage, DeviceRef, E2EE } from '#/crypto/types';
import { saveSettings } from '#/engine/actions/chatSettings';
import { noEncryption } from '#/engine/chatErrors';
import { newestStored } from '#/engine/device/goneHere';
import { setDevicePreview } from '#/engine/engineState';
import type { ChatOperations } from '#/engine/liveChats.types';
import type { AccountWork } from '#/engine/queues.types';
import type { Engine } from '#/engine/types';
import type { KeptMessage } from '#/model/records';
import type { LocalStore } from '#/store/types';
import { markUnopened, reportableRow } from '#/store/unopenedMessages';
import { keepReopened, keysStillChanged, reopenLocked } from './reopenLocked';

/** One call of `acceptKeys`. It is cancelled if the account or the key manager changes. */
interface Acceptance {
  work: AccountWork;
  enc: E2EE;
  store: LocalStore;
  devices: DeviceRef[];
  /** Devices whose changed keys are still not accepted. */
  waiting: DeviceRef[];
  check(): void;
}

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

async function applyControls(
  engine: Engine,
  chatId: ChatId,
  controls: readonly [KeptMessage, ControlMessage][],
  { store, work, check }: Acceptance,
) {
  for (const [row, control] of controls) {
    engine.state.handledControlIds.add(row.id);
    if (control.t !== 'unopened') continue;
    await markUnopened(store, chatId, work.me, row.senderId, control.ids, check);
  }
}

async function reopenChat(engine: Engine, chatId: ChatId, acceptance: Acceptance) {
  const { work, enc, store, devices, waiting, check } = acceptance;
  check();
  const controls: [KeptMessage, ControlMessage][] = [];
  const onControl = (row: KeptMessage, control: ControlMessage) => {
    check();
    controls.push([row, control]);
  };
  const { opened, still } = await reopenLocked(
    enc,
    store,
    chatId,
    devices,
    onControl,
    waiting,
    check,
  );
  await keepReopened(chatId, store, opened, (id) => work.api.mediaRaw(id), check);
  await applyControls(engine, chatId, controls, acceptance);
  for (const row of still) {
    if (!reportableRow(row, work.me)) continue;
    const device = { userId: row.senderId, deviceId: row.fromDevice! };
    engine.unopened.note(chatId, row.id, device);
  }
  if (opened.length + still.length + controls.length === 0) return;
  const newest = await newestStored(store, chatId);
  check();
  setDevicePreview(engine.state, chatId, newest);
  engine.state.outdated.rowsChanged();
}

async function acceptKeys(engine: Engine, keys: ChangedKey[]) {
  const work = engine.captureAccountWork();
  if (!work) throw abortError('key acceptance cancelled');
  const { enc, store } = work;
  if (!enc) throw noEncryption();
  const check = () => {
    work.check();
    if (engine.input.e2ee !== enc) throw abortError('key manager replaced');
  };
  const accepted = keys.map((key) => ({ ...key }));
  const userIds = accepted.map(({ userId }) => userId);
  const chats = [...engine.state.knownChats.values()].filter(
    (chat) => chat.e2ee && chat.members.some(({ userId }) => userIds.includes(userId)),
  );
  await enc.acceptKeys(accepted, check);
  check();
  if (!store) return;
  const waiting = await keysStillChanged(enc, userIds, check, work.signal);
  const devices = accepted.map(({ userId, deviceId }) => ({ userId, deviceId }));
  for (const { id } of chats) {
    await reopenChat(engine, id, { work, enc, store, devices, waiting, check });
  }
  check();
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
