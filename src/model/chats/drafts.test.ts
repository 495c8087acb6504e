/*
 * Checks when a draft store notifies its listeners and which line of a draft a list shows.
 */
import { expect, test, vi } from 'vitest';
import { createDraftStore, draftLine } from './drafts';

test('typing does not notify; publishing, setting and clearing notify once, and only on a change', () => {
  const drafts = createDraftStore();
  const heard = vi.fn();
  // This listener removes itself while being notified, which must not make the store skip the next
  // one.
  const off = drafts.subscribe(() => off());
  drafts.subscribe(heard);

  drafts.put('a', ' Hi\nthere ');
  drafts.put('b', ' \n ');
  expect([drafts.get('a'), drafts.get('b'), drafts.any()]).toEqual([' Hi\nthere ', '', true]);
  expect(heard).not.toHaveBeenCalled();

  drafts.publish();
  // The same text is no change, so the version stays at 1.
  drafts.set('a', ' Hi\nthere ');
  drafts.set('b', '');
  expect(drafts.version()).toBe(1);
  drafts.set('a', '');
  // Nothing is left to clear, so this does not notify.
  drafts.clear();
  expect(drafts.version()).toBe(2);
  expect(heard).toHaveBeenCalledTimes(2);
});

test('a list shows the first line that says something', () => {
  expect(draftLine(' \n\n  Hello there \nSari')).toBe('Hello there');
  expect(draftLine('  one ')).toBe('one');
});
