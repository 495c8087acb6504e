/*
 * Runs the real shell against a service made anew for each test, and checks what is left of an
 * account after a sign-out, a restart, a wipe of its history or the end of the demo. The helpers
 * drive the shared `auth` client as the sign-in screen would, and then read the session and
 * account stores. The clients belong to a module and outlive each shell, so a test that signs in
 * also signs out before it ends.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FEATURES } from '#/app/features/list';
import { API_URL } from '#/base/serverList';
import { fileKeyOf, rememberFileKey } from '#/crypto/fileKeys';
import { drafts } from '#/model/chats/drafts';
import { auth, chatApi } from '#/net/clients';
import { createService } from '#server/handler';
import { headlessClient, serveAt } from '#test/headlessClient';
import { createShell, type Shell } from './shell';

let shell: Shell;
let stop: () => void;

beforeEach(() => {
  serveAt(API_URL, createService());
  shell = createShell(FEATURES);
  stop = shell.start();
});
// Reads `stop` only when the test is over, because two tests replace it with that of a restarted
// shell.
afterEach(() => stop());

const session = () => shell.session.state.get();
/**
 * The `!` only spares the callers a check: without a running account this returns undefined, which
 * some tests expect.
 */
const account = () => shell.account.get()!;

async function signIn(phone: string, name: string) {
  // The phase is `loading` until the stored sign-in has been read.
  await vi.waitFor(() => expect(session().phase).toBe('auth'));
  await auth.requestOtp(phone);
  await auth.verify(phone, '123456');
  await auth.setName(name);
  // The report of a first user leaves the phase alone. Only this call makes it `ready`, which
  // starts the account.
  shell.session.finishSignIn(name);
  await vi.waitFor(() => expect(account().engine.snapshot().live).toBe(true));
}

/** Somebody else, who writes to the user of the shell. */
async function friend(words: string) {
  // A client of its own, so that this sign-in doesn't replace the shell's user.
  const { chat, signIn: enter, auth: own } = headlessClient(API_URL);
  await enter('+628122222222');
  await own.setName('Budi');
  const { id } = await chat.create('direct', [session().userId!]);
  await chat.send(id, 'm1', words);
  return id;
}

test('after signing out nothing of the account is left for the next one', async () => {
  await signIn('+628111111111', 'Ani');
  const chatId = await friend('For Ani only');
  await vi.waitFor(() => expect(account().chats.get()).toMatchObject([{ id: chatId, unread: 1 }]));
  // Kept because `account()` is undefined after the sign-out, while the stopped engine is still to
  // be checked.
  const first = account();
  await vi.waitFor(() => expect(first.e2ee.get()).toBeDefined());
  // The last tab, the drafts and the file keys are kept outside the account. Stopping it doesn't
  // clear them; the reset callback in `createShell` does.
  account().navigation.toTab('contacts');
  account().navigation.open(chatId);
  drafts.set(chatId, 'Not sent yet');
  rememberFileKey('photo', 'key', 'image/png');

  await shell.session.signOut();
  expect(session()).toMatchObject({ phase: 'auth', userId: undefined });
  expect(account()).toBeUndefined();
  expect(drafts.any()).toBe(false);
  expect(fileKeyOf('photo')).toBeUndefined();
  expect(first.engine.snapshot().live).toBe(false);

  await signIn('+628133333333', 'Citra');
  expect(session().profile.name).toBe('Citra');
  expect(account().chats.get()).toEqual([]);
  // Had the last tab not been forgotten, the new account would start at `contacts`.
  expect(account().navigation.state.get()).toEqual({ tab: 'chats', profiles: [] });
  expect(account().local).not.toBe(first.local);
  await shell.session.signOut();
});

test('a stopped shell stops its engine despite a last change, and the next one keeps the tab', async () => {
  await signIn('+628155555555', 'Eka');
  const first = account();
  first.navigation.toTab('contacts');
  stop();
  // Gives work left over from the change of tab time to wake the engine wrongly.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(first.engine.snapshot().live).toBe(false);
  stop = shell.start();
  // Needs no wait: the session state stayed `ready` through the stop, so `start` runs the account
  // at once.
  expect(account().navigation.state.get().tab).toBe('contacts');
  await vi.waitFor(() => expect(account().engine.snapshot().live).toBe(true));
  await shell.session.signOut();
});

test('a wiped phone publishes new keys at once, and goes on', async () => {
  await signIn('+628144444444', 'Dewi');
  const published = () => chatApi.userKeys(session().userId!);
  const identity = async () => (await published())[0]?.identityDH;
  await vi.waitFor(async () => expect(await identity()).toBeDefined());
  const before = await identity();
  await account().wipeHistory();
  // Undefined is ruled out too, or a moment without published keys would pass as a change.
  await vi.waitFor(async () => expect(await identity()).not.toBeOneOf([before, undefined]));
  expect(await published()).toHaveLength(1);
  await shell.session.signOut();
});

test('the demo needs no server, survives a change of language and leaves no trace', async () => {
  await vi.waitFor(() => expect(session().phase).toBe('auth'));
  shell.session.startDemo();
  expect(account().chats.get().length).toBeGreaterThan(3);
  // A change of language makes a new shell.
  stop();
  // `stop` has noted in `wasInDemo` that the demo was on, so this shell continues it instead of
  // reading the stored sign-in.
  shell = createShell(FEATURES);
  stop = shell.start();
  account().navigation.open(account().chats.get()[0]!.id);
  shell.session.leaveDemo();
  expect(session()).toMatchObject({ phase: 'auth', isDemo: false });
  expect(account()).toBeUndefined();
});
