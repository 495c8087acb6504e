/**
 * All people known to the account, by user id. Conversations and lookups write here, and screens
 * read. Nobody is removed, because old messages still show the names of former members.
 */
import type { UserId } from '#/base/ids';
import { t } from '#/i18n/t';
import { DEMO_PEOPLE } from '#/model/demo/demoPeople';
import type { ConversationMember, PhotoRef } from '#/model/records';
import { hasVisibleCharacter, trimInvisible } from '#/model/text/cleanText';
import { hueOf } from './hue';

export interface PersonEntry {
  id: UserId;
  name: string;
  hue: number;
  photo?: PhotoRef;
  /** Without a leading "@". */
  username?: string;
  bio?: string;
  /** Demo people only. */
  online?: true;
}

/** A whole member record has a `role`; one without may lack fields that are known already. */
export type KnownPerson = Pick<ConversationMember, 'userId' | 'name'> & Partial<ConversationMember>;

const registry = new Map<string, PersonEntry>(DEMO_PEOPLE.map((person) => [person.id, person]));

export const PEOPLE: ReadonlyMap<string, PersonEntry> = registry;

let renames = 0;

/** Counts renames. While it is unchanged, every displayed name is current. */
export const nameChanges = () => renames;

export function registerPeople(people: readonly KnownPerson[], meId: UserId) {
  for (const person of people) {
    if (person.userId === meId) continue;
    const entry = entryOf(person);
    if (entry.name !== registry.get(entry.id)?.name) renames++;
    registry.set(entry.id, entry);
  }
}

/** The next account must not see what this one learned about people. */
export function forgetPeople(): void {
  registry.clear();
  for (const person of DEMO_PEOPLE) registry.set(person.id, person);
  renames++;
}

function entryOf({ userId: id, name, role, avatar, username, bio }: KnownPerson): PersonEntry {
  const known = registry.get(id);
  return {
    ...known,
    id,
    name: personName(name),
    hue: hueOf(id),
    photo: avatar ? { user: id, id: avatar } : undefined,
    username: role || username ? username || undefined : known?.username,
    bio: role || bio ? bio || undefined : known?.bio,
  };
}

/** Records the name of a person found by a lookup, and returns the person. */
export function rememberFound<P extends { id: UserId; name: string }>(found: P, meId: UserId): P {
  registerPeople([{ userId: found.id, name: found.name }], meId);
  return found;
}

export const nameOf = (userId: UserId) => PEOPLE.get(userId)?.name ?? t('shared.who.peer');

/** A name without visible characters counts as missing. */
export const personName = (name: string | undefined) =>
  name && hasVisibleCharacter(name) ? name : t('shared.unnamedUser');

const WHOLE_WORD_SCRIPTS = /^[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/;

/** What an avatar without a picture shows. */
export function initials(name: string): string {
  const words = withoutParentheses(name)
    .split(/[\s\u00b7]+/)
    .map(trimInvisible)
    .filter(Boolean);
  const [first = '?', second = ''] = words.slice(0, 2).map((word) => [...word][0]!);
  return WHOLE_WORD_SCRIPTS.test(first) ? first : (first + second).toUpperCase();
}

/**
 * An unclosed parenthesis matches to the end of the line, or many of them would take quadratic
 * time.
 */
const withoutParentheses = (name: string) =>
  name.replace(/\([^)\n\r]*(\)?)/g, (part, closed?: string) => (closed ? '' : part));
