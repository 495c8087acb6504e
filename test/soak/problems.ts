/**
 * The final checks of the soak. Each device must show every message that the server accepted for its
 * user: once, in the server's order, and with its latest content.
 */
import { readClearedThrough } from '#/engine/device/checkpoints';
import { goneHere } from '#/engine/device/goneHere';
import type { MessageRow, Reactions } from '#/model/records';
import { isMeantFor } from '#server/messages/copies';
import type { Chat, Message } from '#server/types';
import type { Device } from '#test/simulation/device';
import type { Soak, SoakChat } from './actions';

type Problems = Record<string, string[]>;

const DELETED = '(deleted)';

const reactionsText = (reactions: Reactions | undefined, meId: string) =>
  Object.entries(reactions ?? {})
    .map(([emoji, users]) => emoji + users.map((id) => (id === 'me' ? meId : id)).sort())
    .sort()
    .join(' ');

const contentOf = ({ deleted, fileName, text }: MessageRow) =>
  deleted ? DELETED : (fileName ?? text);

/** Tells whether a message was removed on this device or cleared for everybody. */
async function removalsOn({ store }: Device, chat: Chat) {
  const cleared = Math.max(await readClearedThrough(store, chat.id), chat.clearedSeq);
  const gone = await goneHere(store, chat.id);
  return ({ id, seq }: Message) => seq <= cleared || gone.has(id);
}

/** The messages that the server accepted for this user. */
function meantFor({ userId }: Device, { members, messages }: Chat): Message[] {
  const member = members.get(userId)!;
  return messages.filter(
    (message) => isMeantFor(member, message) && message.kind !== 'system' && !message.silent,
  );
}

/** Undefined if the server no longer has the text, because every device has fetched its copy. */
function contentAt(service: Message, written: string | undefined): string | undefined {
  if (service.deleted) return DELETED;
  if (service.sealed || service.mediaId) return written;
  return service.keptFor.size > 0 ? service.body : undefined;
}

/** Checks that each message is shown once, in the server's order, and that no removed one is. */
function compareOrder(
  { world, sent }: Soak,
  chat: SoakChat,
  shown: MessageRow[],
  expected: Message[],
  isRemoved: (message: Message) => boolean,
): Problems {
  const { messages } = world.service.state;
  const name = (id: string) => sent.get(id)?.text ?? id;
  const ids = shown.map(({ id }) => id);
  const taken = ids.flatMap((id) => messages.get(id) ?? []);
  const unsent = shown.filter(({ id }) => !messages.has(id) && !chat.hasChangingMembers);
  return {
    missing: expected.filter(({ id }) => !ids.includes(id)).map(({ id }) => name(id)),
    'shown twice': ids.filter((id, at) => ids.indexOf(id) !== at).map(name),
    'never sent': unsent.map(({ status, text }) => `${status} ${text}`),
    'came back': taken.filter(isRemoved).map(({ id }) => name(id)),
    'out of order': taken
      .filter(({ seq }, at) => seq < (taken[at - 1]?.seq ?? 0))
      .map(({ id }) => name(id)),
  };
}

function compareContents(
  { sent }: Soak,
  { e2ee }: Chat,
  device: Device,
  shown: MessageRow[],
  expected: Message[],
) {
  const rows = new Map(shown.map((row) => [row.id, row]));
  const contents: string[] = [];
  const reactions: string[] = [];
  for (const message of expected) {
    const row = rows.get(message.id);
    const origin = sent.get(message.id);
    const written = origin?.text;
    // The sender could not save it, and no other device can give it the sealed text.
    const isForgotten = row?.locked && origin?.sender === device && !origin.mustArrive;
    if (!row || isForgotten) continue;
    const content = contentAt(message, written) ?? contentOf(row);
    const isUnsent = row.status === 'sending' || row.status === 'failed';
    if (contentOf(row) !== content || isUnsent) {
      contents.push(`${row.status ?? ''} ${contentOf(row)} for ${content}`);
    }
    const mine = reactionsText(row.reactions, device.userId);
    const known = reactionsText(Object.fromEntries(message.reactions), device.userId);
    const isKnown = !e2ee && message.keptFor.size > 0;
    if (isKnown && mine !== known) reactions.push(`${written} (${mine} for ${known})`);
  }
  return { 'other content': contents, 'other reactions': reactions };
}

/** The files that this device can't open, or that have another content than their name says. */
async function otherFiles({ world }: Soak, { api }: Device, shown: MessageRow[]) {
  const others: string[] = [];
  for (const { fileName, mediaId, locked } of shown) {
    if (!fileName || locked) continue;
    const bytes = await world.during(api.mediaBytes(mediaId ?? '')).catch(() => undefined);
    if (!bytes || new TextDecoder().decode(bytes) !== fileName) others.push(fileName);
  }
  return others;
}

/** What the user has chosen for this chat, where the device and the server differ. */
function otherChoices({ world }: Soak, chat: Chat, { userId, row }: Device): string[] {
  const shown = row(chat.id);
  const { muted, pinned, archived } = chat.members.get(userId)!;
  const blockedIds = world.service.state.accounts.get(userId)!.blocked;
  const blocked =
    chat.kind === 'direct' && [...chat.members.keys()].some((id) => blockedIds.has(id));
  return Object.entries({ muted, pinned, archived, blocked })
    .filter(([choice, value]) => Boolean(shown?.[choice as 'muted']) !== value)
    .map(([choice, value]) => `${choice} should be ${value}`);
}

/** Only the devices know the reactions in an encrypted chat, so they are compared with each other. */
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

/** Messages that a device had saved but that never reached the server. */
function lostMessages({ world, sent, chats }: Soak): string[] {
  const changing = new Set(
    chats.filter(({ hasChangingMembers }) => hasChangingMembers).map(({ id }) => id),
  );
  return [...sent]
    .filter(([id, { mustArrive, chatId }]) => {
      return mustArrive && !changing.has(chatId) && !world.service.state.messages.has(id);
    })
    .map(
      ([, { text, chatId }]) => `lost: ${text} (${chats.find(({ id }) => id === chatId)?.title})`,
    );
}

/**
 * A device's texts must reach the server in the order they were written, within each chat. Exempt
 * are texts that the server refused, and texts that the device could not save for a resend.
 */
function overtakenTexts({ world, sent }: Soak): string[] {
  const newestByChat = new Map<string, { seq: number; text: string }>();
  const problems: string[] = [];
  for (const [id, { sender, chatId, text, isOrdered, mustArrive }] of sent) {
    const seq = world.service.state.messages.get(id)?.seq;
    if (!seq || !isOrdered || !mustArrive || world.network.refusedMessages.has(id)) continue;
    const key = `${sender.id} ${chatId}`;
    const older = newestByChat.get(key);
    if (older && older.seq > seq) problems.push(`${text} overtook ${older.text}`);
    else newestByChat.set(key, { seq, text });
  }
  return problems;
}

/** The app must not notify twice for one message. */
function announcedTwice({ devices, sent }: Soak): string[] {
  return devices.flatMap(({ name, incoming }) => {
    const ids = incoming.map(({ message }) => message.id);
    const again = ids.filter((id, at) => ids.indexOf(id) !== at);
    return again.map((id) => `${name} was notified twice of ${sent.get(id)?.text ?? id}`);
  });
}

export async function findProblems(
  soak: Soak,
  readAll: (device: Device, chatId: string) => Promise<MessageRow[]>,
): Promise<string[]> {
  const problems = [...lostMessages(soak), ...announcedTwice(soak), ...overtakenTexts(soak)];
  for (const chat of soak.chats) {
    const service = soak.world.service.state.chats.get(chat.id)!;
    let first: { rows: MessageRow[]; userId: string } | undefined;
    for (const device of soak.devices.filter(({ userId }) => service.members.has(userId))) {
      const rows = await readAll(device, chat.id);
      first ??= { rows, userId: device.userId };
      const isRemoved = await removalsOn(device, service);
      // An app that was killed during a removal may or may not have deleted the message.
      const isRemoving = ({ id }: Message) => soak.removed.get(device.name)?.has(id);
      const expected = meantFor(device, service).filter(
        (message) => !isRemoved(message) && !isRemoving(message),
      );
      // Changes made while the server kept the chat don't reach messages that only the device has.
      const followed = expected.filter(
        ({ keptFor }) => !chat.hasChangingStorage || keptFor.has(device.userId),
      );
      // A member who rejoins doesn't get the changes to older messages either.
      const ids = new Set(followed.map(({ id }) => id));
      const secret = service.e2ee ? rows.filter(({ id }) => ids.has(id)) : [];
      const found: Problems = {
        ...compareOrder(soak, chat, rows, expected, isRemoved),
        ...compareContents(soak, service, device, rows, followed),
        'other choices': otherChoices(soak, service, device),
        'other files': await otherFiles(soak, device, rows),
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
