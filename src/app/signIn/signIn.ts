/**
 * Signs a user in, step by step: a contact, the code sent there, the account's extra password if it
 * has one, a name if it has none.
 */
import { createCountdown } from '#/base/countdown';
import { ApiError } from '#/base/errors';
import type { Off } from '#/base/listeners';
import { createStore, patch } from '#/base/store';
import { formatPhone } from '#/model/people/contactInput';
import { TwoStepRequired } from '#/net/auth/signInErrors';
import type { AccountUser, AuthClient } from '#/net/types';
import { createRememberChoice, type RememberStore } from './rememberChoice';

import { createSignInRequests } from './signInRequests';
import {
  CODE_LENGTH,
  type ContactKind,
  canSaveName,
  canSendCode,
  canSendPassword,
  canVerifyCode,
  channelOf,
  contactOf,
  INITIAL_STATE,
  nameOf,
  type SignInState,
  type SignInStep,
} from './signInState';
import { badContact, failureMessage, fieldError, notice } from './signInTexts';

export interface SignInOptions {
  auth: Pick<
    AuthClient,
    'channels' | 'requestOtp' | 'verify' | 'verifyTwoStep' | 'setName' | 'logout'
  >;
  remember: RememberStore;
  /** Called with the account's name once the user is signed in. */
  onDone(name: string): void;
  initialStep?: SignInStep;
}

export type SignIn = ReturnType<typeof createSignIn>;

const NO_MESSAGE = { message: undefined, offersDemo: false };
const CONTACT_STEP = { step: 'phone', code: '', password: '', message: undefined } as const;

export function createSignIn({ auth, remember, onDone, initialStep = 'phone' }: SignInOptions) {
  const state = createStore<SignInState>({ ...INITIAL_STATE, step: initialStep });
  let isOpen = false;
  let ticket = '';

  /** Results that arrive after the screen has closed are ignored. */
  const put = (part: Partial<SignInState>) => {
    if (isOpen) patch(state, part);
  };
  const finish = (name: string) => {
    if (isOpen) onDone(name);
  };
  const screen = { get: state.get, put };
  const { run, wentBack } = createSignInRequests(screen);
  const rememberChoice = createRememberChoice(remember, screen);
  const countdown = createCountdown((resendIn) => put({ resendIn }));

  async function loadChannels() {
    // Without the list both tabs stay open, and the server picks the channel.
    const channels = await auth.channels().catch(() => undefined);
    const onlyEmail = channels?.phone.length === 0 && channels.email.length > 0;
    put({ channels, ...(onlyEmail && { tab: 'email' }) });
  }

  /** Formats a valid phone number, or marks an invalid contact. Runs on blur and on sending. */
  function tidyContact() {
    const { tab, contact, message } = state.get();
    const known = contactOf(state.get());
    if (tab === 'phone' && known && formatPhone(known) !== known) {
      put({ contact: formatPhone(known) });
    }
    if (!message && !known && contact.trim()) put({ message: badContact(state.get()) });
  }

  const requestCode = () =>
    run(async (hasGoneBack) => {
      const { tab, contact, chosenChannel, code } = state.get();
      try {
        const to = contactOf(state.get());
        const { retryAfter = 0 } = await auth.requestOtp(to, channelOf(state.get()));
        countdown.start(retryAfter * 1000);
      } catch (error) {
        if (error instanceof ApiError && error.status === 429 && error.retryAfter) {
          countdown.start(error.retryAfter * 1000);
        }
        throw error;
      }
      if (hasGoneBack()) return;
      // The code belongs to this contact, whatever was typed while it was on its way.
      put({ step: 'code', tab, contact, chosenChannel, message: undefined });
      // The digits of a refused code would mix with those of the new one.
      if (state.get().code === code) put({ code: '' });
      tidyContact();
    });

  /** Saves the "remember me" choice first, because it decides how the session is stored. */
  async function enter(signIn: () => Promise<AccountUser>) {
    try {
      await remember.set(state.get().isRemembered);
    } catch {
      return put({ message: notice('shared.remember.failed') });
    }
    const { name } = await signIn();
    if (name) finish(name);
    else put({ step: 'name' });
  }

  const verifyCode = () =>
    run(async (hasGoneBack) => {
      try {
        await enter(() => auth.verify(contactOf(state.get()), state.get().code));
      } catch (error) {
        if (!(error instanceof TwoStepRequired)) throw error;
        if (hasGoneBack()) return;
        ticket = error.ticket;
        put({ step: 'twostep' });
      }
    });

  function explainPassword(error: unknown, now: SignInState) {
    put({ password: '' });
    const code = error instanceof ApiError ? error.code : '';
    if (code === 'wrong_password') return fieldError('shared.twoStep.wrong');
    if (code === 'two_step_locked') return notice('shared.twoStep.locked');
    if (code !== 'ticket_expired') return failureMessage(error, now);
    put(CONTACT_STEP);
    return notice('shared.twoStep.expired');
  }

  return {
    state,
    /** Called when the screen opens. Loads the code channels and the "remember me" choice. */
    start(): Off {
      isOpen = true;
      void loadChannels();
      rememberChoice.load();
      return () => {
        isOpen = false;
        countdown.stop();
      };
    },
    chooseTab: (tab: ContactKind) =>
      put({ ...NO_MESSAGE, tab, contact: '', chosenChannel: undefined }),
    typeContact: (contact: string) => put({ ...NO_MESSAGE, contact }),
    tidyContact,
    chooseChannel: (chosenChannel: string) => put({ chosenChannel }),
    toggleRemembered: rememberChoice.toggle,
    async sendCode() {
      if (state.get().isBusy) return;
      if (canSendCode(state.get())) await requestCode();
      else tidyContact();
    },
    async resendCode() {
      if (state.get().resendIn === 0) await requestCode();
    },
    /** A complete code is submitted automatically, but the same code only once. */
    async typeCode(text: string) {
      const code = text.replace(/\D/g, '').slice(0, CODE_LENGTH);
      const isNew = code !== state.get().code;
      put({ ...NO_MESSAGE, code });
      // On a phone with a slow keystore the code can be complete before the choice is known.
      if (state.get().isRememberBusy) await rememberChoice.settled();
      const isUnchanged = isOpen && code === state.get().code;
      if (isNew && isUnchanged && canVerifyCode(state.get())) await verifyCode();
    },
    async submitCode() {
      if (canVerifyCode(state.get())) await verifyCode();
    },
    typePassword: (password: string) => put({ ...NO_MESSAGE, password }),
    async submitPassword() {
      if (!canSendPassword(state.get())) return;
      const { password } = state.get();
      await run(() => enter(() => auth.verifyTwoStep(ticket, password)), explainPassword);
    },
    typeName: (name: string) => put({ message: undefined, name }),
    async submitName() {
      if (!canSaveName(state.get())) return;
      const name = nameOf(state.get());
      const save = async () => {
        await auth.setName(name);
        finish(name);
      };
      await run(save, () => notice('mob.auth.errSaveName'));
    },
    /** The shell shows a fresh screen once nobody is signed in. */
    leaveAccount: () => run(auth.logout, () => notice('mob.auth.errUnreachable')),
    /** False where there is no step to go back to. */
    back(): boolean {
      const { step } = state.get();
      if (step === 'phone' || step === 'name') return false;
      wentBack();
      put(CONTACT_STEP);
      return true;
    },
  };
}
