/**
 * What every device shows in the end, against what the service took: each message that was meant
 * for its person stands there once, in the order of the service, as its sender left it.
 */
import { isFor } from '../../server/copies';
import type { Chat, Message } from '../../server/types';
import { readClearedThrough } from '../../src/engine/checkpoints';
import { goneHere } from '../../src/engine/goneHere';
import type { MessageRow, Reactions } from '../../src/model/records';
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

/** What the service has for this person, but for what was removed on this very device. */
async function owedTo(device: Device, chat: Chat): Promise<Message[]> {
  const member = chat.members.get(device.userId)!;
  const cleared = await readClearedThrough(device.store, chat.id);
  const gone = await goneHere(device.store, chat.id);
  return chat.messages.filter(
    (message) =>
      isFor(member, message) &&
      message.kind !== 'system' &&
      !message.silent &&
      message.seq > Math.max(cleared, chat.clearedSeq) &&
      !gone.has(message.id),
  );
}

/** Nothing where the service no longer knows: it keeps neither sealed texts nor given-up copies. */
function contentAt(service: Message, written: string | undefined): string | undefined {
  if (service.deleted) return DELETED;
  if (service.sealed || service.mediaId) return written;
  return service.keptFor.size > 0 ? service.body : undefined;
}

function compare(soak: Soak, device: Device, chat: SoakChat, shown: MessageRow[], owed: Message[]) {
  const { messages } = soak.world.service.state;
  const name = (id: string) => soak.sent.get(id)?.text ?? id;
  const rows = new Map(shown.map((row) => [row.id, row]));
  const ids = shown.map(({ id }) => id);
  const onServer = shown.filter(({ id }) => messages.has(id));
  const problems: Problems = {
    missing: owed.filter(({ id }) => !rows.has(id)).map(({ id }) => name(id)),
    'shown twice': ids.filter((id, at) => ids.indexOf(id) !== at).map(name),
    'never sent': chat.isVisited
      ? []
      : shown.filter((row) => !messages.has(row.id)).map((row) => `${row.status} ${row.text}`),
    'out of order': onServer
      .filter(
        ({ id }, at) =>
          messages.get(id)!.seq < (messages.get(onServer[at - 1]?.id ?? '')?.seq ?? 0),
      )
      .map(({ id }) => name(id)),
    'other content': [],
    'other reactions': [],
    'other status': [],
  };
  for (const message of owed) {
    // What changed while the chat lay with the server does not reach what only the device has.
    if (chat.isMoved && !message.keptFor.has(device.userId)) continue;
    const row = rows.get(message.id);
    const content = contentAt(message, soak.sent.get(message.id)?.text);
    if (!row) continue;
    if (content !== undefined && contentOf(row) !== content) {
      problems['other content']!.push(`${contentOf(row)} for ${content}`);
    }
    if (row.status === 'sending' || row.status === 'failed') {
      problems['other status']!.push(`${row.status} ${name(row.id)}`);
    }
    const reactions = reactionsText(Object.fromEntries(message.reactions), device.userId);
    const isKnown = !message.sealed && message.keptFor.size > 0;
    if (isKnown && reactionsText(row.reactions, device.userId) !== reactions) {
      const mine = reactionsText(row.reactions, device.userId);
      problems['other reactions']!.push(`${name(row.id)} (${mine} for ${reactions})`);
    }
  }
  return problems;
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
export function lostMessages({ world, sent, chats }: Soak): string[] {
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
      const owed = await owedTo(device, service);
      const found = compare(soak, device, chat, rows, owed);
      first ??= { rows, userId: device.userId };
      // Nobody tells a returning member what happened to older messages meanwhile.
      const ids = new Set(owed.map(({ id }) => id));
      const both = chat.isMoved ? [] : rows.filter(({ id }) => ids.has(id));
      found.disagreement = disagreements(first.rows, device, both, first.userId);
      for (const [what, which] of Object.entries(found)) {
        if (which.length > 0)
          problems.push(`${chat.title}, ${device.name}: ${what}: ${which.join(', ')}`);
      }
    }
  }
  return problems;
}
