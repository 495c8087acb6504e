/*
 * Checks two rules on rows made by `toChat`: which messages can be deleted for everyone, and when
 * a chat without messages has its history elsewhere.
 */
import { expect, test } from 'vitest';
import type { MessageRow } from '#/model/records';
import { chat, message } from '#test/sampleRecords';
import { toChat } from './chatRow';
import { canDeleteForEveryone, historyElsewhere } from './chatRules';

test('only messages that the server accepted can be deleted for everyone', () => {
  const live = toChat(chat({ last: message({ senderId: 'u0' }) }), 'u0');
  const [own] = live.messages as [MessageRow];
  expect(canDeleteForEveryone(live, own)).toBe(true);
  expect(canDeleteForEveryone({ ...live, removed: true }, own)).toBe(false);
  // Each change breaks one condition alone, so all of them have to hold together.
  for (const change of [
    { status: 'failed' },
    { seq: undefined },
    { from: 'u1' },
    { deleted: true },
  ]) {
    expect(canDeleteForEveryone(live, { ...own, ...change } as MessageRow)).toBe(false);
  }
});

test('a chat whose history is on another device is not treated as empty', () => {
  const away = { ...toChat(chat(), 'u0'), deviceOnly: true, loadedSeq: 1 };
  expect(historyElsewhere(away)).toBe(true);
  // `toChat` starts `loadedSeq` at 0, so here missing messages do not yet say anything.
  expect(historyElsewhere({ ...away, loadedSeq: 0 })).toBe(false);
  expect(historyElsewhere({ ...away, empty: true })).toBe(false);
});
