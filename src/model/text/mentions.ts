/**
 * A mention is plain text: "@" followed by a person's name. With no markup to delimit it, the
 * longest matching name wins, and a name that is part of a longer word doesn't count.
 */
import type { UserId } from '#/base/ids';
import { t } from '#/i18n/t';
import { PEOPLE } from '#/model/people/people';
import type { ChatRow, ConversationMember } from '#/model/records';
import { wordAt, wordBefore } from './wordCharacters';

export interface Mentionable {
  /** A user id, "me" or `MENTION_ALL`. */
  id: UserId;
  name: string;
}

export interface MentionSpan {
  text: string;
  userId?: UserId;
}

export const MAX_MENTIONS = 20;
export const MENTION_ALL = '@all';
/** Both languages are recognised, because the sender's may differ from the reader's. */
const EVERYBODY: readonly Mentionable[] = [
  { id: MENTION_ALL, name: 'semua' },
  { id: MENTION_ALL, name: 'all' },
];

export const mentionable = (
  members: readonly Pick<ConversationMember, 'userId' | 'name'>[],
  meId: UserId,
): Mentionable[] => [
  ...members
    .filter((member) => member.userId !== meId && member.name.trim())
    .map((member) => ({ id: member.userId, name: member.name })),
  ...EVERYBODY,
];

/** The people that the composer suggests, or that a bubble highlights. */
export function chatMentionables(
  chat: Pick<ChatRow, 'type' | 'memberIds' | 'selfName' | 'admins'>,
  isDisplay = false,
): Mentionable[] {
  if (chat.type !== 'group') return [];
  const people = chat.memberIds.flatMap((id) => {
    const name = PEOPLE.get(id)?.name;
    return name ? { id, name } : [];
  });
  if (isDisplay) {
    const me = chat.selfName ? [{ id: 'me', name: chat.selfName }] : [];
    return [...people, ...me, ...EVERYBODY];
  }
  const isAdmin = chat.admins?.includes('me');
  return isAdmin ? [{ id: MENTION_ALL, name: t('shared.mention.all') }, ...people] : people;
}

interface Name {
  userId: UserId;
  /** In lower case, which may have another length than the name as written. */
  lower: string;
  length: number;
}

const FIRST_WORD = /[\p{L}\p{N}_]*/uy;

function firstWord(text: string, from: number): string {
  FIRST_WORD.lastIndex = from;
  return FIRST_WORD.exec(text)![0].toLowerCase();
}

/**
 * Names by their first word, longest first. A name that is mentioned has the same first word as
 * the text behind the "@", so a large group costs no more than a small one.
 */
function namesByFirstWord(candidates: readonly Mentionable[]): Map<string, Name[]> {
  const names = new Map<string, Name[]>();
  for (const { id: userId, name } of candidates) {
    const written = name.trim();
    if (!written) continue;
    const word = firstWord(written, 0);
    const known = names.get(word) ?? [];
    known.push({ userId, lower: written.toLowerCase(), length: written.length });
    names.set(word, known);
  }
  for (const known of names.values()) known.sort((a, b) => b.length - a.length);
  return names;
}

export function splitMentions(text: string, candidates: readonly Mentionable[]): MentionSpan[] {
  if (!text.includes('@')) return [{ text }];
  const names = namesByFirstWord(candidates);
  const spans: MentionSpan[] = [];
  let end = 0;
  for (let at = text.indexOf('@'); at >= 0; at = text.indexOf('@', Math.max(at + 1, end))) {
    const known = wordBefore(text, at) ? undefined : names.get(firstWord(text, at + 1));
    const name = known && nameAt(text, at + 1, known);
    if (!name) continue;
    if (at > end) spans.push({ text: text.slice(end, at) });
    end = at + 1 + name.length;
    spans.push({ text: text.slice(at, end), userId: name.userId });
  }
  if (end < text.length) spans.push({ text: text.slice(end) });
  return spans;
}

function nameAt(text: string, from: number, names: readonly Name[]): Name | undefined {
  let written = '';
  let length = 0;
  return names.find((name) => {
    if (name.length !== length) {
      length = name.length;
      written = text.slice(from, from + length).toLowerCase();
    }
    return written === name.lower && !wordAt(text, from + length);
  });
}

/** The ids of everyone with a mentioned name, "@all" first. */
export function mentionedIds(text: string, candidates: readonly Mentionable[]): string[] {
  const mentioned = new Set(
    splitMentions(text, candidates)
      .filter((span) => span.userId !== undefined)
      .map((span) => span.text.slice(1).toLowerCase()),
  );
  const ids = new Set(
    candidates.filter(({ name }) => mentioned.has(name.trim().toLowerCase())).map(({ id }) => id),
  );
  const all = ids.delete(MENTION_ALL) ? [MENTION_ALL] : [];
  return [...all, ...ids].slice(0, MAX_MENTIONS);
}

export const namesPerson = (text: string, candidates: readonly Mentionable[], userId: UserId) =>
  mentionedIds(text, candidates).includes(userId);
