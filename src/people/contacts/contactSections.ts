/** The people of the direct chats from A to Z, in sections once there are many. */
import { getLocale } from '#/i18n/locale';
import type { ChatRow } from '#/model/records';

export interface ContactSection {
  /** The first letter; missing while one section holds everybody. */
  title?: string;
  data: ChatRow[];
}

const SECTIONS_FROM = 12;

export function contactSections(chats: readonly ChatRow[]): ContactSection[] {
  const { compare } = new Intl.Collator(getLocale());
  const people = chats
    .filter(({ type }) => type === 'private')
    .sort((a, b) => compare(a.name, b.name));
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

const isDigit = (title: string) => /^[0-9]$/.test(title);

/** Some languages sort signs before digits. */
function digitsFirst(sections: { title: string; data: ChatRow[] }[]): ContactSection[] {
  const digits = sections.filter(({ title }) => isDigit(title));
  const others = sections.filter(({ title }) => !isDigit(title));
  return [...digits.sort((a, b) => Number(a.title) - Number(b.title)), ...others];
}
