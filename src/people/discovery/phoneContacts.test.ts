/*
 * Drives the pick and save functions against a fake address book whose three methods are mocks.
 * Each test sets the answers it needs, and the results show which entry is chosen, when permission
 * matters and what reaches the contact form.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { pickPhoneContact, saveToPhoneContacts } from './phoneContacts';

/**
 * Hoisted because vi.mock is moved above the imports, and its factory needs this object.
 */
const book = vi.hoisted(() => ({
  pick: vi.fn(),
  askPermission: vi.fn(),
  showNewContactForm: vi.fn(),
}));
vi.mock('#/platform/addressBook', () => ({ addressBook: book }));
// Drops answers left over from the previous test.
beforeEach(() => vi.resetAllMocks());

test.each([
  [['112', '0812 3456 789'], ['a@example.org'], { text: '0812 3456 789' }],
  [['112'], ['broken', 'A@example.org'], { text: 'A@example.org' }],
  [['112'], [], { error: 'none' }],
])('of %j and %j the pick is %j', async (phones, emails, expected) => {
  book.pick.mockResolvedValue({ read: async () => ({ name: '', phones, emails }) });
  expect(await pickPhoneContact()).toEqual(expected);
});

test('asks for the permission only when the picked contact cannot be read', async () => {
  const read = vi.fn().mockRejectedValue(new Error('no permission'));
  book.pick.mockResolvedValue({ read });
  // The first pick is refused; later ones are granted. The second still fails because read keeps
  // rejecting.
  book.askPermission.mockResolvedValueOnce(false).mockResolvedValue(true);
  expect(await pickPhoneContact()).toEqual({ error: 'denied' });
  expect(await pickPhoneContact()).toEqual({ error: 'failed' });
  // Here read fails once and works on the second attempt, after permission was granted.
  read
    .mockRejectedValueOnce(new Error())
    .mockResolvedValue({ phones: ['08123456789'], emails: [] });
  expect(await pickPhoneContact()).toEqual({ text: '08123456789' });
});

test('a nameless person is saved under their address, and a username not at all', async () => {
  book.showNewContactForm.mockResolvedValue(true);
  expect(await saveToPhoneContacts('Ani', '@ani_lestari')).toBe(false);
  expect(await saveToPhoneContacts(' ', 'Ani@Example.org')).toBe(true);
  expect(book.showNewContactForm.mock.calls).toEqual([
    [{ givenName: 'ani@example.org', emails: [{ label: 'other', address: 'ani@example.org' }] }],
  ]);
});
