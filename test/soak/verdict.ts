/**
 * What every device shows in the end, against what the service took: each message that was meant
 * for its person stands there once, in the order of the service, as its sender left it.
 */

import { readClearedThrough } from '#/engine/device/checkpoints';
import { goneHere } from '#/engine/device/goneHere';
import type { MessageRow, Reactions } from '#/model/records';
import { isFor } from '#server/messages/copies';
import type { Chat, Message } from '#server/types';
import type { Soak, SoakChat } from './deeds';
import type { Device } from './device';

type Problems = Record<string, string[]>;

const DELETED = '(deleted)';

const reactionsText = (reactions: Reactions | undefined, meId: string) =>
  Object.entries(reactions ?? {})
    .map(([emoji, users]) => emoji + users.map((id) => (id === 'me' ? meId : id)).sort())
    .sort()
    .join(' ');

const contentOf = ({ deleted, fileName, text }: MessageRow) =>
  deleted ? DELETED : (fileName ?? text);

/** What was removed on this very device, or cleared for everybody. */
async function removalsOn({ store }: Device, chat: Chat) {
  const cleared = Math.max(await readClearedThrough(store, chat.id), chat.clearedSeq);
  const gone = await goneHere(store, chat.id);
  return ({ id, seq }: Message) => seq <= cleared || gone.has(id);
}

/** What the service meant for this person. */
function meantFor({ userId }: Device, { members, messages }: Chat): Message[] {
  const member = members.get(userId)!;
  return messages.filter(
    (message) => isFor(member, message) && message.kind !== 'system' && !message.silent,
  );
}

/** Nothing where the service no longer knows: it keeps neither sealed texts nor given-up copies. */
function contentAt(service: Message, written: string | undefined): string | undefined {
  if (service.deleted) return DELETED;
  if (service.sealed || service.mediaId) return written;
  return service.keptFor.size > 0 ? service.body : undefined;
}

/** Each message once, in the order of the service, and none that should not be there. */
function comparePlaces(
  { world, sent }: Soak,
  chat: SoakChat,
  shown: MessageRow[],
  owed: Message[],
  isRemoved: (message: Message) => boolean,
): Problems {
  const { messages } = world.service.state;
  const name = (id: string) => sent.get(id)?.text ?? id;
  const ids = shown.map(({ id }) => id);
  const taken = ids.flatMap((id) => messages.get(id) ?? []);
  const unsent = shown.filter(({ id }) => !messages.has(id) && !chat.isVisited);
  return {
    missing: owed.filter(({ id }) => !ids.includes(id)).map(({ id }) => name(id)),
    'shown twice': ids.filter((id, at) => ids.indexOf(id) !== at).map(name),
    'never sent': unsent.map(({ status, text }) => `${status} ${text}`),
    'came back': taken.filter(isRemoved).map(({ id }) => name(id)),
    'out of order': taken
      .filter(({ seq }, at) => seq < (taken[at - 1]?.seq ?? 0))
      .map(({ id }) => name(id)),
  };
}

function compareContents({ sent }: Soak, device: Device, shown: MessageRow[], owed: Message[]) {
  const rows = new Map(shown.map((row) => [row.id, row]));
  const contents: string[] = [];
  const reactions: string[] = [];
  for (const message of owed) {
    const row = rows.get(message.id);
    const origin = sent.get(message.id);
    const written = origin?.text;
    // Its device could not write it down, and nobody else has the text for that device.
    const isForgotten = row?.locked && origin?.sender === device && !origin.isKept;
    if (!row || isForgotten) continue;
    const content = contentAt(message, written) ?? contentOf(row);
    const isUnsent = row.status === 'sending' || row.status === 'failed';
    if (contentOf(row) !== content || isUnsent) {
      contents.push(`${row.status ?? ''} ${contentOf(row)} for ${content}`);
    }
    const mine = reactionsText(row.reactions, device.userId);
    const known = reactionsText(Object.fromEntries(message.reactions), device.userId);
    const isKnown = !message.sealed && message.keptFor.size > 0;
    if (isKnown && mine !== known) reactions.push(`${written} (${mine} for ${known})`);
  }
  return { 'other content': contents, 'other reactions': reactions };
}

/** Reactions on sealed messages are known to devices alone: they must agree. */
function disagreements(first: MessageRow[], device: Device, shown: MessageRow[], firstId: string) {
  const known = new Map(first.map((row) => [row.id, row]));
  return shown
    .filter((row) => {
      const other = known.get(row.id);
      const mine = reactionsText(row.reactions, device.userId);
      return other && !row.deleted && mine !== reactionsText(other.reactions, firstId);
    })
    .map((row) => `${row.text} (${reactionsText(row.reactions, device.userId)})`);
}

/** What was written down on a device and never reached the service. */
function lostMessages({ world, sent, chats }: Soak): string[] {
  const visited = new Set(chats.filter(({ isVisited }) => isVisited).map(({ id }) => id));
  return [...sent]
    .filter(([id, { isKept, chatId }]) => {
      return isKept && !visited.has(chatId) && !world.service.state.messages.has(id);
    })
    .map(
      ([, { text, chatId }]) => `lost: ${text} (${chats.find(({ id }) => id === chatId)?.title})`,
    );
}

/** The app must not ring twice for one message. */
function toldTwice({ devices, sent }: Soak): string[] {
  return devices.flatMap(({ name, news }) => {
    const ids = news.map(({ message }) => message.id);
    const again = ids.filter((id, at) => ids.indexOf(id) !== at);
    return again.map((id) => `${name} was told twice of ${sent.get(id)?.text ?? id}`);
  });
}

export async function judge(
  soak: Soak,
  readThrough: (device: Device, chatId: string) => Promise<MessageRow[]>,
): Promise<string[]> {
  const problems = [...lostMessages(soak), ...toldTwice(soak)];
  for (const chat of soak.chats) {
    const service = soak.world.service.state.chats.get(chat.id)!;
    let first: { rows: MessageRow[]; userId: string } | undefined;
    for (const device of soak.devices.filter(({ userId }) => service.members.has(userId))) {
      const rows = await readThrough(device, chat.id);
      first ??= { rows, userId: device.userId };
      const isRemoved = await removalsOn(device, service);
      const owed = meantFor(device, service).filter((message) => !isRemoved(message));
      // What changed while the chat lay with the server does not reach what only the device has.
      const followed = owed.filter(({ keptFor }) => !chat.isMoved || keptFor.has(device.userId));
      // Nor does a returning member hear what happened to older messages meanwhile.
      const ids = new Set(followed.filter(({ sealed }) => sealed).map(({ id }) => id));
      const secret = rows.filter(({ id }) => ids.has(id));
      const found: Problems = {
        ...comparePlaces(soak, chat, rows, owed, isRemoved),
        ...compareContents(soak, device, rows, followed),
        disagreement: disagreements(first.rows, device, secret, first.userId),
      };
      for (const [what, which] of Object.entries(found)) {
        const where = `${chat.title}, ${device.name}`;
        if (which.length > 0) problems.push(`${where}: ${what}: ${which.join(', ')}`);
      }
    }
  }
  return problems;
}
