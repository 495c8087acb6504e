/*
 * Runs the link helpers against the real dialog queue while `links.open` is replaced by a
 * recorder. A test opens a link or place, answers the waiting dialog with `press`, then compares
 * the recorded addresses and the next dialog. `refused` decides which addresses fail, and the
 * hooks reset it and the record for each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { loadFiles } from '#/platform/files.web';
import { links } from '#/platform/links';

// The address of the server is read from a file while the modules load.
await loadFiles();
/**
 * Static imports would run before the awaited load above, so these modules are imported
 * dynamically.
 */
const { consentParts, legalUrls } = await import('./legalLinks');
const { dialogs } = await import('#/ui/overlays/dialogs');
const { openLink } = await import('./links');
const { openPlace } = await import('./openPlace');

const opened: string[] = [];
let refused: (url: string) => boolean;
let off = () => {};
beforeEach(() => {
  off = dialogs.watch(() => {});
  opened.length = 0;
  refused = () => false;
  vi.spyOn(links, 'open').mockImplementation(async (url) => {
    opened.push(url.slice(0, 8));
    if (refused(url)) throw new Error('no app');
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  off();
});

/**
 * Closes the dialog before calling the button, as `DialogHost` does. The timer then lets pending
 * promises settle, so that a failure dialog is already waiting when the test looks.
 */
async function press(text: string): Promise<void> {
  const dialog = dialogs.first()!;
  dialogs.close(dialog.id);
  dialog.buttons.find((button) => button.text === text)!.onPress?.();
  await new Promise((resolve) => setTimeout(resolve));
}

test('a link opens after its host was confirmed, and a failure is reported', async () => {
  const link = { href: 'https://example.org/a', host: 'example.org' };
  void openLink(link);
  expect(dialogs.first()?.message).toContain('example.org');
  await press('Cancel');
  expect(opened).toEqual([]);

  refused = () => true;
  void openLink(link);
  await press('Open link');
  expect(opened).toEqual(['https://']);
  expect(dialogs.first()?.title).toBe('The file could not be opened');
  await press('OK');
});

test('a place falls back to the web page, which has no second address', async () => {
  const place = { lat: -6.2, lng: 106.8 };
  refused = (url) => url.startsWith('geo:');
  openPlace(place);
  await press('Other app');
  expect(opened).toEqual(['geo:-6.2', 'https://']);
  expect(dialogs.first()).toBeUndefined();

  refused = () => true;
  openPlace(place);
  await press('Browser');
  // Two attempts from the first half plus one: the browser choice has only the page to try.
  expect(opened).toHaveLength(3);
  expect(dialogs.first()?.title).toBe('The file could not be opened');
});

test('legal pages by language, and the sentence that links to them', () => {
  expect(legalUrls('id').terms).toMatch(/\/legal\/terms\.html$/);
  expect(legalUrls('fr').help).toMatch(/\/legal\/help-en\.html$/);
  expect(consentParts('{terms} and {privacy}.')).toEqual([
    { link: 'terms' },
    { text: ' and ' },
    { link: 'privacy' },
    { text: '.' },
  ]);
  expect(consentParts('Nothing to agree to')).toEqual([{ text: 'Nothing to agree to' }]);
});
