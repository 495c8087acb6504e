/**
 * What people do while everything around them fails: each step is one deed of one device. Whatever
 * a deed confirms to its user is noted, and must hold in the end.
 */
import { newMessageId } from '#/base/ids';
import type { MessageRow } from '#/model/records';
import type { Device } from './device';
import type { Chance, World } from './world';

export interface SoakChat {
  id: string;
  title: string;
  /** People leave it, are removed, and come back. */
  isVisited?: boolean;
  /** One of them keeps it on devices, then on the server, and so on. */
  isMoved?: boolean;
}

export interface Sent {
  chatId: string;
  sender: Device;
  text: string;
  /** It was written down here: from then on it must arrive. */
  isKept: boolean;
  /** The user cleared the chat, or signed out, perhaps before it was sent. */
  isGivenUp?: boolean;
}

export interface Figures {
  messages: number;
  files: number;
  scheduled: number;
  edits: number;
  deletions: number;
  reactions: number;
  comings: number;
  switches: number;
  clears: number;
  signOuts: number;
  kills: number;
  storeFailures: number;
}

export interface Soak {
  world: World;
  devices: Device[];
  chats: SoakChat[];
  /** By message id. */
  sent: Map<string, Sent>;
  figures: Figures;
}

type Deed = (soak: Soak, device: Device, chat: SoakChat) => void;

/** What an app needs to write a message down. */
const KEPT_AFTER_MS = 500;
const STORE_FAILS_MS = 8000;

const nobodyMinds = () => {};

export const pick = <T>(chance: Chance, list: readonly T[]): T =>
  list[Math.floor(chance() * list.length)]!;

/** Two devices of one person at once are two opinions: where that matters, only phones act. */
const isPhone = ({ name }: Device) => name.endsWith('phone');

const label = ({ sent }: Soak, device: Device) => `${device.name} #${sent.size}`;

function write(soak: Soak, device: Device, chat: SoakChat) {
  const id = newMessageId();
  const sent: Sent = { chatId: chat.id, sender: device, text: label(soak, device), isKept: false };
  soak.sent.set(id, sent);
  soak.figures.messages += 1;
  void device.chats.send(chat.id, sent.text, undefined, { id });
  const { life } = device;
  const at = Date.now();
  setTimeout(() => {
    sent.isKept = device.life === life && device.storeFailedAt < at && !sent.isGivenUp;
  }, KEPT_AFTER_MS);
}

/** Files live in memory: only what the server took is sure to arrive. */
function sendFile(soak: Soak, device: Device, chat: SoakChat) {
  const text = `${label(soak, device)}.txt`;
  const body = new TextEncoder().encode(text);
  const file = { body, name: text, type: 'text/plain', size: body.length };
  if (!device.chats.sendFile(chat.id, file)) return;
  const row = device.row(chat.id)?.messages.findLast(({ fileName }) => fileName === text);
  if (!row) return;
  soak.sent.set(row.id, { chatId: chat.id, sender: device, text, isKept: false });
  soak.figures.files += 1;
}

function schedule(soak: Soak, device: Device, chat: SoakChat) {
  const id = newMessageId();
  const sent: Sent = { chatId: chat.id, sender: device, text: label(soak, device), isKept: false };
  soak.sent.set(id, sent);
  const sendAt = new Date(Date.now() + 61_000 + soak.world.chance() * 60_000);
  device.chats.scheduleApi.schedule(chat.id, id, sent.text, sendAt).then(() => {
    sent.isKept = true;
    soak.figures.scheduled += 1;
  }, nobodyMinds);
}

const shownTexts = (device: Device, chat: SoakChat) =>
  device.row(chat.id)?.messages.filter(({ seq, kind }) => seq && kind !== 'system') ?? [];

function pickOwn(soak: Soak, device: Device, chat: SoakChat): MessageRow | undefined {
  const own = shownTexts(device, chat).filter(({ id, deleted }) => {
    return !deleted && soak.sent.get(id)?.sender === device;
  });
  return own.length > 0 && isPhone(device) ? pick(soak.world.chance, own) : undefined;
}

function react({ world, figures }: Soak, device: Device, chat: SoakChat) {
  const shown = shownTexts(device, chat);
  if (!isPhone(device) || shown.length === 0) return;
  const { id, seq, reactions } = pick(world.chance, shown);
  const emoji = pick(world.chance, ['👍', '🎉']);
  figures.reactions += 1;
  device.chats.react(chat.id, id, emoji, seq, reactions?.[emoji]?.includes('me'));
}

function edit(soak: Soak, device: Device, chat: SoakChat) {
  const message = pickOwn(soak, device, chat);
  if (!message || message.fileName || device.row(chat.id)?.e2ee) return;
  soak.figures.edits += 1;
  device.chats.edit(chat.id, message.id, `${message.text}, edited`);
}

function erase(soak: Soak, device: Device, chat: SoakChat) {
  const message = pickOwn(soak, device, chat);
  if (!message) return;
  soak.figures.deletions += 1;
  device.chats.remove(chat.id, [message.id], nobodyMinds, () => message.seq);
}

function removeHere(soak: Soak, device: Device, chat: SoakChat) {
  const shown = shownTexts(device, chat);
  if (shown.length === 0) return;
  device.chats.removeLocal(chat.id, pick(soak.world.chance, shown).id).catch(nobodyMinds);
}

/** What the app had not sent yet goes with the chat's content. */
function giveUpUnsent({ sent }: Soak, device: Device, chatId?: string) {
  for (const one of sent.values()) {
    const isMeant = one.sender === device && (!chatId || one.chatId === chatId);
    if (isMeant) Object.assign(one, { isKept: false, isGivenUp: true });
  }
}

function clearHere(soak: Soak, device: Device, chat: SoakChat) {
  if (!device.row(chat.id)?.deviceOnly) return;
  giveUpUnsent(soak, device, chat.id);
  soak.figures.clears += 1;
  device.chats.clearLocal(chat.id).catch(nobodyMinds);
}

function clearForAll(soak: Soak, device: Device, chat: SoakChat) {
  if (device !== soak.devices[0]) return;
  soak.figures.clears += 1;
  device.chats.clearAll(chat.id).catch(nobodyMinds);
}

/** For good: the others must notice that there is one device less to write to. */
function signOut(soak: Soak, device: Device) {
  if (isPhone(device)) return;
  soak.figures.signOuts += 1;
  soak.devices = soak.devices.filter((other) => other !== device);
  giveUpUnsent(soak, device);
  device.signOut().catch(nobodyMinds);
}

/** The owner brings back whoever is missing, or sends somebody away; others leave by themselves. */
function comeOrGo(soak: Soak, device: Device) {
  const chat = pick(
    soak.world.chance,
    soak.chats.filter(({ isVisited }) => isVisited),
  );
  const inside = soak.world.service.state.chats.get(chat.id)?.members;
  if (!inside?.has(device.userId) || !isPhone(device)) return;
  soak.figures.comings += 1;
  if (device !== soak.devices[0]) {
    device.chats.leave(chat.id).catch(nobodyMinds);
    return;
  }
  const others = [...new Set(soak.devices.map(({ userId }) => userId))].slice(1);
  const missing = others.filter((userId) => !inside.has(userId));
  const coming =
    missing.length > 0
      ? device.chats.addMembers(chat.id, missing)
      : device.chats.removeMember(chat.id, pick(soak.world.chance, others));
  coming.catch(nobodyMinds);
}

function switchStorage(soak: Soak, device: Device) {
  const chat = soak.chats.find(({ isMoved }) => isMoved);
  if (!chat || device !== soak.devices[0]) return;
  soak.figures.switches += 1;
  const storage = device.row(chat.id)?.deviceOnly ? 'server' : 'device';
  device.chats.setStorage(chat.id, storage).catch(nobodyMinds);
}

function dropStream({ world }: Soak, { userId }: Device) {
  void world.service.control('/stream', { user: userId, do: 'drop' });
}

function kill({ figures }: Soak, device: Device) {
  figures.kills += 1;
  device.kill();
}

function breakStore({ figures }: Soak, device: Device) {
  figures.storeFailures += 1;
  device.breakStore(STORE_FAILS_MS);
}

/** Each with its share of all deeds. */
const DEEDS: readonly [share: number, deed: Deed][] = [
  [40, write],
  [9, (_, device, chat) => device.open(chat.id)],
  [8, react],
  [8, edit],
  [5, erase],
  [5, sendFile],
  [4, schedule],
  [4, comeOrGo],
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
];

const total = DEEDS.reduce((sum, [share]) => sum + share, 0);

function pickDeed(chance: Chance): Deed {
  let left = chance() * total;
  for (const [share, deed] of DEEDS) {
    left -= share;
    if (left < 0) return deed;
  }
  return write;
}

export function act(soak: Soak) {
  const { world, devices, chats } = soak;
  const device = pick(world.chance, devices);
  const deed = pickDeed(world.chance);
  if (!device.isRunning) {
    if (world.chance() < 0.5) device.start();
    return;
  }
  const own = chats.filter(({ id }) =>
    world.service.state.chats.get(id)?.members.has(device.userId),
  );
  deed(soak, device, pick(world.chance, own));
}
