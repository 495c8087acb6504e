/**
 * The random actions of the soak: what users do, and the faults that hit their devices. Each message
 * is recorded when it is sent, so that the final checks know what must have arrived.
 */
import { newMessageId } from '#/base/ids';
import type { MessageRow } from '#/model/records';
import { elapsedMs } from '#test/simulation/clock';
import type { Device } from '#test/simulation/device';
import { pick, type Random } from '#test/simulation/random';
import type { World } from '#test/simulation/world';
import { fillStore, shiftClock } from './deviceFaults';

export interface SoakChat {
  id: string;
  title: string;
  /** People leave it, are removed, and come back. */
  hasChangingMembers?: boolean;
  /** One member switches it between device and server storage. */
  hasChangingStorage?: boolean;
  /** It is plain at first. */
  isEncryptedLater?: boolean;
}

export interface Sent {
  chatId: string;
  sender: Device;
  text: string;
  /** The device has saved it, so it must reach the server. */
  mustArrive: boolean;
  /** The device is known to have saved it, however soon it was killed. */
  isSaved?: boolean;
  /** The user cleared the chat, or signed out, perhaps before it was sent. */
  isDiscarded?: boolean;
  /** Sent as a text right away, so it must keep its order among the texts of its device. */
  isOrdered?: boolean;
  isScheduled?: boolean;
  isFile?: boolean;
}

export interface Counts {
  messages: number;
  files: number;
  scheduled: number;
  edits: number;
  deletions: number;
  reactions: number;
  memberChanges: number;
  switches: number;
  clears: number;
  signOuts: number;
  kills: number;
  storeFailures: number;
  faultsBetweenWrites: number;
  outages: number;
  fullStores: number;
  clockShifts: number;
}

export const ZERO_COUNTS: Counts = {
  messages: 0,
  files: 0,
  scheduled: 0,
  edits: 0,
  deletions: 0,
  reactions: 0,
  memberChanges: 0,
  switches: 0,
  clears: 0,
  signOuts: 0,
  kills: 0,
  storeFailures: 0,
  faultsBetweenWrites: 0,
  outages: 0,
  fullStores: 0,
  clockShifts: 0,
};

export interface Soak {
  world: World;
  devices: Device[];
  chats: SoakChat[];
  /** By message id. */
  sent: Map<string, Sent>;
  /** The messages that each device was told to remove, by device name. */
  removed: Map<string, Set<string>>;
  counts: Counts;
}

export type Action = (soak: Soak, device: Device, chat: SoakChat) => void;

/** The time that an app needs to save a message in its outbox. */
const SAVED_AFTER_MS = 500;
/** What a full storage could not take is saved with the next pass, which may be slow to come. */
const RETRIED_AFTER_MS = 120_000;
const STORE_FAILS_MS = 8000;
const OUTAGE_MIN_MS = 20_000;
export const OUTAGE_MAX_MS = 120_000;

/** Any action may fail under the injected faults; the final checks look at what came of it. */
export const expectedFailure = () => {};

/** Two devices of one person could contradict each other. Where that matters, only phones act. */
const isPhone = ({ name }: Device) => name.endsWith('phone');

const label = ({ sent }: Soak, device: Device) => `${device.name} #${sent.size}`;

export function write(soak: Soak, device: Device, chat: SoakChat) {
  const id = newMessageId();
  const sent: Sent = {
    chatId: chat.id,
    sender: device,
    text: label(soak, device),
    mustArrive: false,
  };
  soak.sent.set(id, sent);
  soak.counts.messages += 1;
  sent.isOrdered = true;
  void device.chats.send(chat.id, sent.text, undefined, { id });
  watchSaving(device, sent);
}

/** Finds out whether the device had the time and the room to save the message. */
function watchSaving(device: Device, sent: Sent) {
  const { generation } = device;
  const at = elapsedMs();
  const checkSaved = () => {
    // The storage may also have become full right after the text was written.
    const wasFull = device.storeFullUntil > at;
    const leftMs = wasFull ? device.storeFullUntil + RETRIED_AFTER_MS - elapsedMs() : 0;
    if (leftMs > 0) {
      setTimeout(checkSaved, leftMs);
      return;
    }
    const hadTime = device.generation === generation && device.storeBrokenUntil < at;
    sent.mustArrive = (hadTime || sent.isSaved === true) && !sent.isDiscarded;
  };
  setTimeout(checkSaved, SAVED_AFTER_MS);
}

function sendNamed(soak: Soak, device: Device, chat: SoakChat, text: string) {
  const body = new TextEncoder().encode(text);
  const file = { body, name: text, type: 'text/plain', size: body.length };
  if (!device.chats.sendFile(chat.id, file)) return undefined;
  const row = device.row(chat.id)?.messages.findLast(({ fileName }) => fileName === text);
  if (!row) return undefined;
  const sent: Sent = { chatId: chat.id, sender: device, text, mustArrive: false, isFile: true };
  soak.sent.set(row.id, sent);
  soak.counts.files += 1;
  return sent;
}

/** The device stores it only after a first failure, so a kill may lose it. */
export const sendFile: Action = (soak, device, chat) =>
  void sendNamed(soak, device, chat, `${label(soak, device)}.txt`);

export const recordVoice: Action = (soak, device, chat) => {
  const sent = sendNamed(soak, device, chat, `voice-${soak.sent.size + 1}.m4a`);
  if (sent) watchSaving(device, sent);
};

export function schedule(
  soak: Soak,
  device: Device,
  chat: SoakChat,
  inMs = 61_000 + soak.world.random() * 60_000,
) {
  // The server keeps plain scheduled texts, and refuses to send them once the chat is encrypted.
  if (chat.isEncryptedLater) return;
  const id = newMessageId();
  const sent: Sent = {
    chatId: chat.id,
    sender: device,
    text: label(soak, device),
    mustArrive: false,
    isScheduled: true,
  };
  soak.sent.set(id, sent);
  const sendAt = new Date(Date.now() + inMs);
  device.chats.scheduleApi.schedule(chat.id, id, sent.text, sendAt).then(() => {
    sent.mustArrive = !sent.isDiscarded;
    soak.counts.scheduled += 1;
  }, expectedFailure);
}

const shownTexts = (device: Device, chat: SoakChat) =>
  device.row(chat.id)?.messages.filter(({ seq, kind }) => seq && kind !== 'system') ?? [];

function pickOwn(soak: Soak, device: Device, chat: SoakChat): MessageRow | undefined {
  const own = shownTexts(device, chat).filter(({ id, deleted }) => {
    return !deleted && soak.sent.get(id)?.sender === device;
  });
  return own.length > 0 && isPhone(device) ? pick(soak.world.random, own) : undefined;
}

export function react({ world, counts }: Soak, device: Device, chat: SoakChat) {
  const shown = shownTexts(device, chat);
  if (!isPhone(device) || shown.length === 0) return;
  const { id, seq, reactions } = pick(world.random, shown);
  const emoji = pick(world.random, ['👍', '🎉']);
  counts.reactions += 1;
  device.chats.react(chat.id, id, emoji, seq, reactions?.[emoji]?.includes('me'));
}

export function edit(soak: Soak, device: Device, chat: SoakChat) {
  const message = pickOwn(soak, device, chat);
  if (!message || message.fileName || device.row(chat.id)?.e2ee) return;
  soak.counts.edits += 1;
  device.chats.edit(chat.id, message.id, `${message.text}, edited`);
}

export function deleteForAll(soak: Soak, device: Device, chat: SoakChat) {
  const message = pickOwn(soak, device, chat);
  if (!message) return;
  soak.counts.deletions += 1;
  device.chats.remove(chat.id, [message.id], expectedFailure, () => message.seq);
}

export function removeHere(soak: Soak, device: Device, chat: SoakChat) {
  const shown = shownTexts(device, chat);
  if (shown.length === 0) return;
  const { id } = pick(soak.world.random, shown);
  const removed = soak.removed.get(device.name) ?? new Set();
  soak.removed.set(device.name, removed.add(id));
  device.chats.removeLocal(chat.id, id).catch(expectedFailure);
}

/** Clearing a chat or signing out discards the messages that were still unsent. */
function discardUnsent({ sent }: Soak, device: Device, chatId?: string) {
  for (const one of sent.values()) {
    const isMeant = one.sender === device && (!chatId || one.chatId === chatId);
    if (isMeant) Object.assign(one, { mustArrive: false, isDiscarded: true });
  }
}

export function clearHere(soak: Soak, device: Device, chat: SoakChat) {
  if (!device.row(chat.id)?.deviceOnly) return;
  discardUnsent(soak, device, chat.id);
  soak.counts.clears += 1;
  device.chats.clearLocal(chat.id).catch(expectedFailure);
}

export function clearForAll(soak: Soak, device: Device, chat: SoakChat) {
  if (device !== soak.devices[0]) return;
  soak.counts.clears += 1;
  device.chats.clearAll(chat.id).catch(expectedFailure);
}

/** The device never comes back, so the others must stop sealing messages for it. */
function signOut(soak: Soak, device: Device) {
  if (isPhone(device)) return;
  soak.counts.signOuts += 1;
  soak.devices = soak.devices.filter((other) => other !== device);
  discardUnsent(soak, device);
  device.signOut().catch(expectedFailure);
}

/** The owner adds the missing members back or removes one; the other members leave. */
function changeMembers(soak: Soak, device: Device) {
  const chat = pick(
    soak.world.random,
    soak.chats.filter(({ hasChangingMembers }) => hasChangingMembers),
  );
  const inside = soak.world.service.state.chats.get(chat.id)?.members;
  if (!inside?.has(device.userId) || !isPhone(device)) return;
  soak.counts.memberChanges += 1;
  if (device !== soak.devices[0]) {
    device.chats.leave(chat.id).catch(expectedFailure);
    return;
  }
  const others = [...new Set(soak.devices.map(({ userId }) => userId))].slice(1);
  const missing = others.filter((userId) => !inside.has(userId));
  const request =
    missing.length > 0
      ? device.chats.addMembers(chat.id, missing)
      : device.chats.removeMember(chat.id, pick(soak.world.random, others));
  request.catch(expectedFailure);
}

function switchStorage(soak: Soak, device: Device) {
  const chat = soak.chats.find(({ hasChangingStorage }) => hasChangingStorage);
  if (!chat || device !== soak.devices[0]) return;
  soak.counts.switches += 1;
  const storage = device.row(chat.id)?.deviceOnly ? 'server' : 'device';
  device.chats.setStorage(chat.id, storage).catch(expectedFailure);
}

export function dropStream({ world }: Soak, { userId }: Device) {
  void world.service.control('/stream', { user: userId, do: 'drop' });
}

function kill({ counts }: Soak, device: Device) {
  counts.kills += 1;
  device.kill();
}

function breakStore({ counts }: Soak, device: Device) {
  counts.storeFailures += 1;
  device.breakStore(STORE_FAILS_MS);
}

/** Kills the app or breaks its store in the middle of whatever it writes next. */
function failBetweenWrites(soak: Soak, device: Device) {
  const { random } = soak.world;
  const isKill = random() < 0.6;
  device.afterWrites(1 + Math.floor(random() * 8), () => {
    soak.counts.faultsBetweenWrites += 1;
    if (isKill) device.kill();
    else device.breakStore(1 + Math.floor(random() * 2000));
  });
}

/** The user writes as the outage begins, and again right after it, when order is most at risk. */
function startOutage(soak: Soak, device: Device, chat: SoakChat) {
  const { network, random } = soak.world;
  const ms = OUTAGE_MIN_MS + Math.floor(random() * (OUTAGE_MAX_MS - OUTAGE_MIN_MS));
  soak.counts.outages += 1;
  for (const offline of random() < 0.15 ? soak.devices : [device]) {
    const until = Math.max(elapsedMs() + ms, network.offlineUntil.get(offline.id) ?? 0);
    network.offlineUntil.set(offline.id, until);
    dropStream(soak, offline);
  }
  write(soak, device, chat);
  setTimeout(() => {
    if (device.isRunning) write(soak, device, chat);
  }, ms + 1);
}

/** Half of the time there is no connection either, so the text can only wait in memory. */
function writeWithFullStore(soak: Soak, device: Device, chat: SoakChat) {
  fillStore(soak, device);
  const writeNow = soak.world.random() < 0.5 ? startOutage : write;
  writeNow(soak, device, chat);
}

/** Each action with its relative frequency. */
const ACTIONS: readonly [share: number, action: Action][] = [
  [40, write],
  [9, (_, device, chat) => device.open(chat.id)],
  [8, react],
  [8, edit],
  [5, deleteForAll],
  [5, sendFile],
  [4, recordVoice],
  [4, schedule],
  [4, changeMembers],
  [2, switchStorage],
  [1, removeHere],
  [0.5, clearHere],
  [0.7, clearForAll],
  [0.2, signOut],
  [4, dropStream],
  [3, (_, device) => device.chats.pause()],
  [5, (_, device) => device.chats.resume()],
  [6, kill],
  [1, breakStore],
  [4, failBetweenWrites],
  [1.5, startOutage],
  [1, writeWithFullStore],
  [1, shiftClock],
];

const total = ACTIONS.reduce((sum, [share]) => sum + share, 0);

function pickAction(random: Random): Action {
  let left = random() * total;
  for (const [share, action] of ACTIONS) {
    left -= share;
    if (left < 0) return action;
  }
  return write;
}

export function act(soak: Soak) {
  const { world, devices, chats } = soak;
  const device = pick(world.random, devices);
  const action = pickAction(world.random);
  if (!device.isRunning) {
    if (world.random() < 0.5) device.start();
    return;
  }
  const own = chats.filter(({ id }) =>
    world.service.state.chats.get(id)?.members.has(device.userId),
  );
  action(soak, device, pick(world.random, own));
}
