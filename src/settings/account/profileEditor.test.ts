/*
 * Checks how draftOf cleans and judges typed text, and what the editor does when the user switches
 * fields during a save. The first test needs no editor; the second drives one with fake server
 * calls.
 */
import { expect, test, vi } from 'vitest';
import { createProfileEditor, draftOf, type ProfileField } from './profileEditor';

const SAVED = { name: 'Ani', username: 'ani_w', bio: '' };

// A lone "@" becomes an empty username, which the rule admits, while "anii" is one character short
// of the five required.
test.each<[ProfileField, string, string, 'savable' | 'unchanged' | 'invalid']>([
  ['name', ' Ani\u200b ', 'Ani', 'unchanged'],
  ['name', '\u200b \u200b', '', 'invalid'],
  ['name', 'A', 'A', 'invalid'],
  ['name', 'Al ', 'Al', 'savable'],
  ['username', ' @ani_w', 'ani_w', 'unchanged'],
  ['username', '@', '', 'savable'],
  ['username', 'anii', 'anii', 'invalid'],
  ['username', '1anii', '1anii', 'invalid'],
  ['username', 'ani-w', 'ani-w', 'invalid'],
  ['bio', ' Hi\n', 'Hi', 'savable'],
])('%s %j is read as %j, which is %s', (field, typed, cleaned, verdict) => {
  const { next, problem, canSave } = draftOf(field, typed, SAVED);
  expect(next).toEqual({ ...SAVED, [field]: cleaned });
  // An unchanged text expects false twice: there is nothing to save, but no problem either.
  expect([canSave, !!problem]).toEqual([verdict === 'savable', verdict === 'invalid']);
});

test('a finished save leaves an editor open that was opened meanwhile', async () => {
  const setProfile = vi.fn(async () => ({ id: 'u' }));
  const editor = createProfileEditor({ setName: async () => {}, setProfile });
  editor.open('bio', 'Hello');
  const saving = editor.save(SAVED, () => {});
  // This runs while the save is still waiting for its request.
  editor.open('name', 'Ani');
  await saving;
  expect(setProfile).toHaveBeenCalledWith({ username: 'ani_w', bio: 'Hello' });
  expect(editor.state.get()).toMatchObject({ field: 'name', text: 'Ani', isSaving: false });
});
