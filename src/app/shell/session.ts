/**
 * Who uses the app: the stored sign-in is restored, a new one finished, an ended one cleaned up.
 * The sign-in client first says that the old identity ended and then who it is now; nothing of an
 * account may outlive the second word.
 */
import type { Off } from '#/base/listeners';
import { sleep } from '#/base/retry';
import { createStore, patch } from '#/base/store';
import { hueOf } from '#/model/people/hue';
import { within } from '#/net/http/within';
import type { AccountUser, AuthClient } from '#/net/types';

export interface OwnProfile {
  name: string;
  username: string;
  /** 0 to 359. */
  hue: number;
}

export interface SessionState {
  phase: 'loading' | 'auth' | 'ready';
  userId?: string;
  /** The account's phone number, else its e-mail address. */
  contact?: string;
  profile: OwnProfile;
  isDemo: boolean;
  /** The restored account has none yet, so that signing in goes on at that step. */
  needsName: boolean;
  /** Keys the sign-in screen: a new number starts it over. */
  signInRun: number;
}

export interface SessionOptions {
  auth: Pick<AuthClient, 'user' | 'storageUnread' | 'onSessionEnd' | 'onChange' | 'logout'>;
  /** Shown while nobody is signed in. */
  stranger: OwnProfile;
  /** Ends all work that the clients do for an account. */
  resetClients(): void;
  clearMediaCache(): Promise<void>;
  /** What the server should forget of this device while the sign-in still holds. */
  leaveServer: readonly (() => Promise<unknown>)[];
  dropDeviceToken(): Promise<unknown>;
  /** The sign-in ended; who comes next is not known yet. */
  onEnd(): void;
  /** Everything that belongs to an account or to the demo has to go. */
  onReset(): void;
}

export type Session = ReturnType<typeof createSession>;

const READS = 6;
const READ_AGAIN_MS = 1000;
const LEAVE_MS = 4000;

const NOBODY = {
  phase: 'auth',
  userId: undefined,
  contact: undefined,
  isDemo: false,
  needsName: false,
} as const;

const accountFields = (user: AccountUser) => ({
  userId: user.id,
  contact: user.phone ?? user.email,
  profile: { name: user.name ?? '', username: user.username ?? '', hue: hueOf(user.id) },
});

export function createSession(options: SessionOptions) {
  const { auth, stranger } = options;
  const state = createStore<SessionState>({
    phase: 'loading',
    profile: stranger,
    isDemo: false,
    needsName: false,
    signInRun: 0,
  });
  /** Stays between the end of a sign-in and the word about who is signed in now. */
  let knownId: string | undefined;

  /** Only once for each account that leaves: the user may be signing in again already. */
  const nextRun = () => state.get().signInRun + (state.get().userId ? 1 : 0);

  async function restore(isOn: () => boolean) {
    for (let reads = 1; ; reads += 1) {
      const user = await auth.user();
      if (!isOn()) return;
      knownId = user?.id;
      if (user) return resume(user);
      const isUnread = auth.storageUnread();
      if (!isUnread) options.clearMediaCache().catch(() => {});
      if (!isUnread || reads === READS) return patch(state, { phase: 'auth' });
      await sleep(READ_AGAIN_MS);
      if (!isOn()) return;
    }
  }

  function resume(user: AccountUser) {
    patch(state, {
      ...accountFields(user),
      phase: user.name ? 'ready' : 'auth',
      needsName: !user.name,
    });
  }

  function onSessionEnd() {
    patch(state, { userId: undefined, needsName: false, signInRun: nextRun(), phase: 'auth' });
    options.onEnd();
  }

  function onChange(user: AccountUser | null) {
    if (!user) return onSignedOut();
    const isOther = knownId !== undefined && user.id !== knownId;
    knownId = user.id;
    if (isOther) {
      // First: whatever is made for the new account must not hang on the old one's requests.
      options.resetClients();
      options.onReset();
    }
    patch(state, { ...accountFields(user), isDemo: false, ...(isOther && { phase: 'ready' }) });
  }

  function onSignedOut() {
    const signInRun = nextRun();
    knownId = undefined;
    patch(state, { ...NOBODY, profile: stranger, signInRun });
    options.onReset();
    options.resetClients();
    options.dropDeviceToken().catch(() => {});
  }

  return {
    state,
    /** Restores the stored sign-in and follows it from then on. */
    start(): Off {
      let isOn = true;
      const offs = [auth.onSessionEnd(onSessionEnd), auth.onChange(onChange)];
      void restore(() => isOn);
      return () => {
        isOn = false;
        for (const off of offs) off();
      };
    },
    /** The sign-in screen has finished, or has taken the missing name. */
    finishSignIn(name: string) {
      if (!knownId) return patch(state, { signInRun: state.get().signInRun + 1 });
      const profile = { ...state.get().profile, name };
      patch(state, { needsName: false, profile, phase: 'ready' });
    },
    /** Never waits long for the server: the sign-in ends on this device in any case. */
    async signOut(): Promise<void> {
      const leave = () => Promise.allSettled(options.leaveServer.map((step) => step()));
      await within(leave, LEAVE_MS);
      // Fails only when another account took its place meanwhile.
      await auth.logout().catch(() => {});
    },
    startDemo: () => patch(state, { isDemo: true, phase: 'ready' }),
    leaveDemo() {
      options.onReset();
      patch(state, NOBODY);
    },
  };
}
