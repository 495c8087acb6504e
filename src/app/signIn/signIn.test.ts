/*
 * Runs the sign-in logic without a screen, against a real service object that a headless client
 * reaches at a made-up address. Each test opens a fresh `signIn`, calls the methods a screen would
 * call, and compares the state or the service's request log. Faults, clock changes and accounts go
 * in through the service's control paths, while single client methods are replaced where an answer
 * must be shaped or held back. The variables below are shared, so `beforeEach` has to renew the
 * service before `open` is called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { countdownText } from '#/i18n/formats';
import { t } from '#/i18n/t';
import { createService, type Service } from '#server/handler';
import { deferred } from '#test/deferred';
import { freezeDate } from '#test/freezeDate';
import { headlessClient, serveAt } from '#test/headlessClient';
import { createSignIn, type SignIn, type SignInOptions } from './signIn';

const BASE = 'http://sign-in.test';
const PHONE = '+6281234567890';
let service: Service;
let signIn: SignIn;
/**
 * Every value passed to `set`, in order, so repeated saves can be counted too.
 */
let remembered: boolean[];
const onDone = vi.fn();

/**
 * Returns the function that closes the screen. `options` is spread last, so a test can replace
 * `auth` or `remember` as a whole.
 */
async function open(options: Partial<SignInOptions> = {}) {
  const { auth } = headlessClient(BASE);
  const remember = {
    get: async () => true,
    set: async (isOn: boolean) => void remembered.push(isOn),
  };
  signIn = createSignIn({ auth, remember, onDone, ...options });
  const close = signIn.start();
  // `start` sets the busy flag at once and loads in the background. Waiting for both loads keeps a
  // late channel list from switching the tab in the middle of a test. A replaced `channels` must
  // therefore resolve to a list, or this wait fails.
  await vi.waitFor(() => expect(now()).toMatchObject({ isRememberBusy: false }));
  await vi.waitFor(() => expect(now().channels).toBeDefined());
  return close;
}

const now = () => signIn.state.get();
/**
 * Takes the full path, unlike `fault`, which adds `/v1/auth/` itself.
 */
const asked = async (path: string) =>
  ((await service.control('/log')) as { path: string }[]).filter((one) => one.path === path).length;
const fault = (path: string, answer: object) =>
  service.control('/fault', { path: `/v1/auth/${path}`, ...answer });

/**
 * Works only for a contact that the service accepts, and checks that the code step was reached, so
 * later failures are not blamed on the wrong step.
 */
async function toCode(contact = PHONE) {
  signIn.typeContact(contact);
  await signIn.sendCode();
  expect(now()).toMatchObject({ step: 'code', message: undefined });
}

beforeEach(async () => {
  // With the date standing still, a countdown keeps its exact first value, such as 30, however
  // long the test takes.
  freezeDate();
  remembered = [];
  onDone.mockClear();
  service = createService();
  serveAt(BASE, service);
  // Ani has a password and so needs the extra step. Any other number counts as a new account
  // without a name.
  await service.control('/reset', {
    people: [{ name: 'Ani', phone: PHONE, password: 'kopi susu' }],
  });
});
afterEach(() => {
  vi.useRealTimers();
  service.close();
});

test('a new account is done when it has a name, a protected one after its password', async () => {
  await open();
  await toCode('0811-1111-1111');
  expect(now()).toMatchObject({ contact: '+62 811 1111 1111', resendIn: 30 });
  await signIn.typeCode('12 34 56');
  expect(now().step).toBe('name');
  // One letter padded with spaces and zero-width spaces must not pass as a name.
  signIn.typeName(' S\u200b\u200b ');
  await signIn.submitName();
  expect(onDone).not.toHaveBeenCalled();
  signIn.typeName(' Sari ');
  await signIn.submitName();
  expect(onDone.mock.calls).toEqual([['Sari']]);

  await open();
  await signIn.toggleRemembered();
  await toCode();
  await signIn.typeCode('123456');
  expect(now()).toMatchObject({ step: 'twostep', message: undefined });
  signIn.typePassword('teh manis');
  await signIn.submitPassword();
  expect(now()).toMatchObject({ password: '', message: { text: t('shared.twoStep.wrong') } });
  signIn.typePassword('kopi susu');
  await signIn.submitPassword();
  expect(onDone.mock.lastCall).toEqual(['Ani']);
  // The first account saves `true` once, on its code. The second saves `false` four times: on the
  // toggle, on the code, on the wrong password and on the right one, because `enter` saves before
  // every attempt.
  expect(remembered).toEqual([true, false, false, false, false]);
});

test('a refused code stays, and is sent again only on demand', async () => {
  await open();
  await toCode();
  await signIn.typeCode('000000');
  const message = { text: t('mob.auth.errBadCode'), isFieldError: true };
  expect(now()).toMatchObject({ code: '000000', message });
  // The same digits again are not new to `typeCode`, so the count stays at 1. `submitCode` makes
  // no such comparison and brings it to 2.
  await signIn.typeCode('000000');
  expect(await asked('/v1/auth/verify')).toBe(1);
  await signIn.submitCode();
  expect(await asked('/v1/auth/verify')).toBe(2);
});

test('a refused code makes room when another one is sent', async () => {
  const { auth } = headlessClient(BASE);
  // An answer without `retryAfter` starts the countdown at 0, so `resendCode` is allowed at once.
  await open({ auth: { ...auth, requestOtp: async () => ({}) } });
  await toCode();
  await signIn.typeCode('000000');
  await signIn.resendCode();
  expect(now()).toMatchObject({ step: 'code', code: '', message: undefined });
});

test('a password that came too late leads back to the contact, which is still there', async () => {
  await open();
  await toCode();
  await signIn.typeCode('123456');
  // One hour later the ticket from the code step has expired. The contact survives because the
  // reset to the first step doesn't touch it.
  await service.control('/clock', { addMs: 3_600_000 });
  signIn.typePassword('kopi susu');
  await signIn.submitPassword();
  const message = { text: t('shared.twoStep.expired'), isFieldError: false };
  expect(now()).toMatchObject({ step: 'phone', code: '', contact: '+62 812 3456 7890', message });
});

test('what is typed while a code is on its way changes nothing about whom it is for', async () => {
  await open();
  signIn.typeContact(PHONE);
  // Not awaited, so that the tab and the text change while the request is running. The answer must
  // put back the contact it was sent for.
  const sent = signIn.sendCode();
  signIn.chooseTab('email');
  signIn.typeContact('half an addr');
  await sent;
  await signIn.typeCode('123456');
  expect(now()).toMatchObject({ step: 'twostep', tab: 'phone', contact: '+62 812 3456 7890' });
});

// The calls are wrapped in functions because `signIn` doesn't exist yet when this table is built.
test.each([
  ['another code', () => signIn.resendCode()],
  ['a code that needs the extra password', () => signIn.typeCode('123456')],
  ['a wrong code', () => signIn.typeCode('000000')],
])('after going back, the answer to %s changes nothing', async (_, ask) => {
  const { auth } = headlessClient(BASE);
  // Read at each call: requests made before it is replaced are answered at once, later ones wait
  // for `late`.
  let answered = Promise.resolve();
  await open({
    auth: {
      ...auth,
      requestOtp: () => answered.then(() => ({})),
      verify: (contact, code) => answered.then(() => auth.verify(contact, code)),
    },
  });
  // The replaced `requestOtp` never reaches the service, so a code is requested directly for
  // `verify` to be checked against.
  await auth.requestOtp(PHONE);
  await toCode();
  const late = deferred();
  answered = late.promise;
  const asking = ask();
  signIn.back();
  signIn.typeContact('0811');
  late.resolve();
  await asking;
  const contactStep = { step: 'phone', contact: '0811', message: undefined, isBusy: false };
  expect(now()).toMatchObject(contactStep);
});

// The status matters as well as the code: `otp_busy` reads differently with 429 and with 503. Only
// `invalid_phone` blames the field.
test.each([
  [{ status: 429, code: 'account_disabled' }, 'shared.account.disabled', false],
  [{ status: 403, code: 'registration_closed' }, 'shared.account.closed', false],
  [{ status: 429, code: 'otp_busy' }, 'mob.auth.errTooOften', false],
  [{ status: 503, code: 'otp_busy' }, 'mob.auth.errBusy', false],
  [{ status: 503, code: 'channel_unavailable' }, 'mob.auth.errChannelDown', false],
  [{ status: 503, code: 'auth_not_configured' }, 'mob.auth.errServerNotReady', false],
  [{ status: 400, code: 'invalid_phone' }, 'mob.auth.errCheckNumber', true],
  [{ status: 500, code: 'error' }, 'mob.auth.errCheckNumber', false],
  [{ lose: true }, 'mob.auth.errUnreachable', false],
] as const)('a request that failed with %o says what to do', async (answer, key, isFieldError) => {
  await open();
  await fault('otp', answer);
  signIn.typeContact(PHONE);
  await signIn.sendCode();
  const offersDemo = 'code' in answer && answer.code === 'auth_not_configured';
  expect(now()).toMatchObject({
    step: 'phone',
    isBusy: false,
    message: { text: t(key), isFieldError },
    offersDemo,
  });
  signIn.typeContact('+62');
  expect(now()).toMatchObject({ message: undefined, offersDemo: false });
});

test('a way that fails is named, and another one offered where there is one', async () => {
  const { auth } = headlessClient(BASE);
  // The calls must run one after the other, since each replaces the shared `signIn`. Telegram is
  // chosen both times. When only `sms` is offered, that choice doesn't count and the message names
  // SMS.
  const say = async (phone: string[]) => {
    await open({ auth: { ...auth, channels: async () => ({ phone, email: [] }) } });
    await fault('otp', { status: 503, code: 'otp_unavailable' });
    signIn.typeContact(PHONE);
    signIn.chooseChannel('telegram');
    await signIn.sendCode();
    return now().message?.text;
  };
  expect(await say(['sms', 'telegram'])).toBe(
    t('mob.auth.errCannotSendOther', { channel: 'Telegram' }),
  );
  expect(await say(['sms'])).toBe(t('mob.auth.errCannotSendLater', { channel: 'SMS' }));
});

test('a server without codes for phones opens on the e-mail address', async () => {
  const { auth } = headlessClient(BASE);
  await open({ auth: { ...auth, channels: async () => ({ phone: [], email: ['email'] }) } });
  expect(now().tab).toBe('email');
});

test('a bad contact is said once, and nothing is sent', async () => {
  await open();
  // An empty contact is not called wrong; only text that fails the check, like `0812`, gets a
  // message.
  await signIn.sendCode();
  expect(now().message).toBeUndefined();
  signIn.typeContact('0812');
  await signIn.sendCode();
  expect(now().message).toEqual({ text: t('mob.auth.badNumber'), isFieldError: true });
  expect(await asked('/v1/auth/otp')).toBe(0);
});

test('the wait for another code goes by the clock, also while the app sleeps', async () => {
  await open();
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  await toCode();
  // Waits for the next request. At 29 of 30 seconds `resendCode` sends nothing, so the fault is
  // still there one second later and starts a new wait of 90.
  await fault('otp', { status: 429, code: 'rate_limited', retryAfter: 90 });
  vi.advanceTimersByTime(29_000);
  expect(now().resendIn).toBe(1);
  await signIn.resendCode();
  expect(now().message).toBeUndefined();
  vi.advanceTimersByTime(1000);
  await signIn.resendCode();
  expect(now().message?.text).toBe(t('mob.auth.errTooOften'));
  expect(countdownText(now().resendIn)).toBe('1:30');
  // Moves the clock without firing timers, as when the app sleeps. The next tick then sees 90 - 80
  // - 1 = 9 seconds; counting ticks would give 1:29.
  vi.setSystemTime(Date.now() + 80_000);
  vi.advanceTimersByTime(1000);
  expect(countdownText(now().resendIn)).toBe('0:09');
});

test('a code that is complete while the choice of being remembered is saved is sent afterwards', async () => {
  const saved = deferred();
  await open({ remember: { get: async () => false, set: () => saved.promise } });
  // Awaiting this would block, because the save ends only when `saved` is resolved, after the code
  // has been typed.
  void signIn.toggleRemembered();
  await toCode('0811-1111-1111');
  const typed = signIn.typeCode('123456');
  saved.resolve();
  await typed;
  expect(now()).toMatchObject({ step: 'name', isRemembered: true });
});

test('without a kept choice of being remembered no code leaves the phone', async () => {
  let isBroken = true;
  const set = async () => {
    if (isBroken) throw new Error('locked');
  };
  await open({ remember: { get: async () => true, set } });
  await toCode();
  await signIn.typeCode('123456');
  expect(now().message?.text).toBe(t('shared.remember.failed'));
  expect(await asked('/v1/auth/verify')).toBe(0);
  // A toggle that succeeds also removes the message about the failed save.
  isBroken = false;
  await signIn.toggleRemembered();
  expect(now()).toMatchObject({ isRemembered: false, message: undefined });
});

test('back leads to the contact, and a closed screen hears nothing more', async () => {
  const close = await open();
  expect(signIn.back()).toBe(false);
  await toCode();
  signIn.typeCode('123');
  expect(signIn.back()).toBe(true);
  expect(now()).toMatchObject({ step: 'phone', code: '' });
  // The request has set `isBusy` before the screen closes. Its answer is then ignored, so the flag
  // stays true and the step doesn't change.
  const sent = signIn.sendCode();
  close();
  await sent;
  expect(now()).toMatchObject({ step: 'phone', isBusy: true });
});
