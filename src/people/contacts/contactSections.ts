/** The people of the direct chats from A to Z, in sections once there are many. */
import type { UserId } from '#/base/ids';
import { getLocale } from '#/i18n/locale';
import { PEOPLE } from '#/model/people/people';
import type { ChatRow, PhotoRef } from '#/model/records';
import type { FoundUser } from '#/net/records';

export interface ContactSection {
  /** The first letter; missing while one section holds everybody. */
  title?: string;
  data: ChatRow[];
}

const SECTIONS_FROM = 12;

/**
 * Sorts by name in the app's language. The chat list changes with every message, and comparing
 * names is slow on the phone, so the order is kept until a new name appears.
 */
export function createNameSorter() {
  let ranks = new Map<string, number>();
  return (chats: ChatRow[]): ChatRow[] => {
    if (chats.some(({ name }) => !ranks.has(name))) {
      const names = chats.map(({ name }) => name).sort(new Intl.Collator(getLocale()).compare);
      ranks = new Map(names.map((name, rank) => [name, rank]));
    }
    return chats.sort((a, b) => ranks.get(a.name)! - ranks.get(b.name)!);
  };
}

export function contactSections(
  chats: readonly ChatRow[],
  sortByName = createNameSorter(),
): ContactSection[] {
  const people = sortByName(chats.filter(({ type }) => type === 'private'));
  if (people.length === 0) return [];
  if (people.length < SECTIONS_FROM) return [{ data: people }];
  const byLetter = new Map<string, ChatRow[]>();
  for (const chat of people) {
    const letter = [...chat.name][0]?.toUpperCase() ?? '#';
    const section = byLetter.get(letter);
    if (section) section.push(chat);
    else byLetter.set(letter, [chat]);
  }
  return digitsFirst([...byLetter].map(([title, data]) => ({ title, data })));
}

/** Holds all that its row shows, so that only a changed row renders again. */
export interface MatchedPerson {
  id: UserId;
  user: FoundUser;
  /** Known once the person shares a group with the user. */
  photo?: PhotoRef;
}

/** The matched phone contacts with whom the user has no direct chat yet. */
export function newMatches(
  users: readonly FoundUser[],
  chats: readonly ChatRow[],
): MatchedPerson[] {
  const known = new Set(chats.flatMap((chat) => (chat.type === 'private' ? chat.memberIds : [])));
  const unknown = users.filter(({ id }) => !known.has(id));
  return unknown.map((user) => ({ id: user.id, user, photo: PEOPLE.get(user.id)?.photo }));
}

const isDigit = (title: string) => /^[0-9]$/.test(title);

/** Some languages sort signs before digits. */
function digitsFirst(sections: { title: string; data: ChatRow[] }[]): ContactSection[] {
  const digits = sections.filter(({ title }) => isDigit(title));
  const others = sections.filter(({ title }) => !isDigit(title));
  return [...digits.sort((a, b) => Number(a.title) - Number(b.title)), ...others];
}
