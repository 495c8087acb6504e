/*
 * Checks the assembled text tables against each other and against the source code. The English
 * keys and the paired texts are computed once at load, and most of the tests filter them, or the
 * source files, down to a list of faults. That list is compared with an empty array, so a failure
 * prints the offending entries at once. The last test calls the lookup itself and switches the
 * global language on the way.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { catalogs } from './catalogs';
import { setLocale } from './locale';
import { format } from './messageFormat';
import { keyIn, t } from './t';
import type { TextKey } from './textKeys';

const english = [...catalogs.en.keys()];
/**
 * A key that only the English table has gets undefined as its third item, which the checks below
 * treat as a fault.
 */
const bothTexts = english.map((key) => [key, catalogs.en.get(key), catalogs.id.get(key)] as const);

/** Extracts a text's placeholders, and whether what remains has a brace or "#", which is a typo. */
function read(text = '') {
  // Branches may not contain braces, so a placeholder inside a branch keeps the whole plural from
  // matching, and its braces are then reported as stray.
  const plural = /\{(\w+), plural,((?: (?:one|other|=1) \{[^{}]*\})+)\}/g;
  const plurals = text.matchAll(plural);
  // The "#" inside plural branches goes away here, so only one outside a plural counts as stray.
  // For "{n, plural, one {# day} other {# days}} left", the name is "n" and the rest is " left".
  const rest = text.replace(plural, '');
  const names = [...plurals, ...rest.matchAll(/\{(\w+)\}/g)].map((match) => match[1]);
  // Names are deduplicated and sorted, so the languages may differ in word order or repeat a
  // value.
  return {
    names: [...new Set(names)].sort().join(),
    stray: /[{}#]/.test(rest.replace(/\{\w+\}/g, '')),
  };
}

test('both languages hold the same keys in the same order', () => {
  // Arrays are compared by position, so a key that was added at another place in one language
  // fails too.
  expect([...catalogs.id.keys()]).toEqual(english);
});

test('every text can be filled, with the same values in both languages', () => {
  const faults = bothTexts.filter(([, en, id]) => {
    const [one, other] = [read(en), read(id)];
    return !en?.trim() || !id?.trim() || one.stray || other.stray || one.names !== other.names;
  });
  expect(faults).toEqual([]);
});

test('a text names the product in both languages or in neither', () => {
  const uneven = bothTexts.filter(
    ([, en, id]) => en?.includes('Quelmor') !== id?.includes('Quelmor'),
  );
  expect(uneven).toEqual([]);
});

test('the texts that code depends on are in place', () => {
  const pair = (key: string) => [catalogs.en.get(key), catalogs.id.get(key)];
  expect(pair('shared.mention.all')).toEqual(['all', 'semua']);
  expect(pair('shared.deleteAccount.word')).toEqual(['DELETE', 'HAPUS']);
  // Each prefix must end in exactly one space, and the suffix below must begin with exactly one.
  for (const key of ['web.chat.youPrefix', 'web.chat.senderPrefix'])
    for (const text of pair(key)) expect(text).toMatch(/\S $/);
  for (const text of pair('mob.form.copySuffix')) expect(text).toMatch(/^ \S/);
});

/** Texts that quote the label of a control, which must match the real label. */
const NAMED_LABELS = [
  ['mob.chat.deleteDeviceStorage', 'mob.chat.deleteDevice'],
  ['mob.app.keyChanged', 'mob.sheet.viewSafety', 'web.chat.privacySecurity'],
  ['mob.attach.mediaUnreadable', 'mob.attach.file'],
  ['mob.contacts.syncBody', 'mob.tab.settings', 'mob.settings.menu.privacy'],
  ['mob.app.newSignIn', 'mob.tab.settings', 'mob.settings.menu.security'],
  ['mob.app.newSignInMany', 'mob.tab.settings', 'mob.settings.menu.security'],
  ['mob.historySend.notice', 'mob.tab.settings', 'mob.settings.menu.security'],
  ['mob.auth.twoStepForgot', 'mob.tab.settings', 'mob.settings.menu.security'],
  ['mob.developer.groupHint', 'mob.sheet.title', 'shared.developer.title'],
  ['mob.image.cannotShow', 'mob.viewer.share', 'mob.viewer.save'],
  ['mob.notif.note', 'shared.protect.title'],
  ['mob.draw.lockedMine', 'mob.draw.mixAdd', 'mob.draw.run'],
  ['mob.draw.lockedSolo', 'mob.draw.run'],
  ['mob.space.note.emptyHint', 'mob.space.note.new'],
  ['mob.space.task.emptyHint', 'mob.space.task.new'],
  ['mob.space.task.movedToDone', 'mob.space.section.done'],
  ['mob.space.inboxEmpty', 'mob.inbox.createTitle'],
  ['mob.form.allowOther', 'mob.form.other'],
  ['mob.people.empty', 'mob.contacts.search'],
  ['mob.update.ready', 'mob.update.install'],
  ['mob.ledger.noAccounts', 'mob.ledger.tabAccounts'],
  ['mob.ledger.settleNoAccount', 'mob.ledger.tabAccounts'],
  ['mob.ledger.noDebtsHint', 'mob.ledger.split'],
  ['mob.ledger.voidBody', 'mob.ledger.edit'],
  ['mob.ledger.deleteCategoryUsedBody', 'mob.ledger.noCategory'],
  ['mob.split.settingsBody', 'mob.tab.chats'],
  ['shared.photo.compressDesc', 'mob.attach.file'],
  ['shared.photo.failed', 'mob.attach.file'],
  ['shared.preview.cellCut', 'shared.preview.raw'],
  ['shared.historyGroup.switchProtected', 'shared.protect.title'],
  ['shared.out.noBots', 'shared.bot.title'],
];

test('a text that names a control uses its label', () => {
  const faults = Object.values(catalogs).flatMap((catalog) =>
    NAMED_LABELS.flatMap(([key = '', ...labels]) => {
      // A key with no text becomes an empty string, so its labels are reported instead of the
      // entry passing unnoticed.
      const text = catalog.get(key) ?? '';
      // A label key that doesn't exist stands for itself. The text won't contain it, so a renamed
      // key shows up as a fault.
      const missing = labels.map((label) => catalog.get(label) ?? label);
      return missing.filter((label) => !text.includes(label)).map((label) => [key, text, label]);
    }),
  );
  expect(faults).toEqual([]);
});

test('every key written in the code has a text, or begins the keys of a family', () => {
  // The added dot limits families to whole segments: "mob.space.new.type" passes because of keys
  // such as "mob.space.new.type.x", but "mob.space.new.ty" doesn't.
  const isKnown = (key: string) =>
    catalogs.en.has(key) || english.some((known) => known.startsWith(`${key}.`));
  // The path is relative, so the tests must run from the directory that holds "src".
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' });
  const unknown = files
    .filter((file) => /\.tsx?$/.test(file) && !file.startsWith('i18n'))
    .flatMap((file) => {
      const source = readFileSync(`src/${file}`, 'utf8');
      // Finds only complete literals. A template with "${" in it doesn't match, while any other
      // quoted string of this shape is taken for a key, even if it is never looked up.
      const keys = source.matchAll(/['"`]((?:shared|mob|web)\.[\w.]*\w)['"`]/g);
      return [...keys].flatMap(([, key = '']) => (isKnown(key) ? [] : [`${file}: ${key}`]));
    });
  expect(unknown).toEqual([]);
});

test('an unknown key shows itself, also one that every object has', () => {
  // On a plain object, "constructor" would find an inherited function instead of nothing.
  expect([t('constructor' as TextKey), t(keyIn('mob.space.new.type', 'zoo'), { n: 1 })]).toEqual([
    'constructor',
    'mob.space.new.type.zoo',
  ]);
  setLocale('id');
  expect(t('web.chat.unreadDivider', { count: 1 })).toBe('1 pesan belum dibaca');
  expect(t('web.chat.forwardTitle', { count: 1 })).toBe('Teruskan pesan ke…');
  // The language is global state, so it has to be switched before the English expectations.
  setLocale('en');
  expect(t('web.chat.unreadDivider', { count: 1 })).toBe('1 unread message');
  // Each value is its own placeholder, so the filled text still holds both, and the terms must
  // come before the privacy policy.
  expect(
    format(t('web.onb.welcome.terms', { terms: '{terms}', privacy: '{privacy}' }), 'en'),
  ).toMatch(/\{terms\}.*\{privacy\}/);
});
