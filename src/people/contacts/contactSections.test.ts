/*
 * Pins down when the direct chats split into letter sections, how these are ordered, and when the
 * kept name order is rebuilt. The helpers make chats from bare names, so the results can be
 * compared as plain strings.
 */
import { expect, test } from 'vitest';
import type { ChatRow } from '#/model/records';
import { contactSections, createNameSorter } from './contactSections';

const people = (names: string[]) =>
  names.map((name) => ({ id: name, name, type: 'private' }) as ChatRow);
const titles = (names: string[]) => contactSections(people(names)).map(({ title }) => title);

/**
 * One person short of the limit, each with a different first letter, so adding 'm' gives twelve
 * sections at once.
 */
const ELEVEN = [...'bcdefghijkl'];

test('letter sections start at twelve people', () => {
  expect(titles(ELEVEN)).toEqual([undefined]);
  expect(titles([...ELEVEN, 'm'])).toHaveLength(12);
  expect(titles([])).toEqual([]);
});

test('digits come first, accents keep their own letter, and groups are left out', () => {
  const group = { id: 'g', name: 'a group', type: 'group' } as ChatRow;
  // Five names and seven times 'b' make the twelve people that sections need; the group doesn't
  // count.
  const names = ['(x)', 'Ári', '1st', 'adi', 'Budi', ...[...'bbbbbbb']];
  const sections = contactSections([group, ...people(names)]);
  expect(sections.map(({ title }) => title)).toEqual(['1', '(', 'A', 'Á', 'B']);
  expect(sections[2]!.data.map(({ name }) => name)).toEqual(['adi']);
});

test('the kept order follows a renamed person', () => {
  const sortByName = createNameSorter();
  const sorted = (...names: string[]) => sortByName(people(names)).map(({ name }) => name);
  expect(sorted('Citra', 'ani')).toEqual(['ani', 'Citra']);
  // 'Dewi' has no rank from the first call, which forces a new order.
  expect(sorted('Citra', 'Dewi')).toEqual(['Citra', 'Dewi']);
});
