/**
 * Tracks who uses the app: restores the stored sign-in, finishes a new one, cleans up an ended one.
 * When the user changes, the sign-in client first reports the end of the old session and then the
 * new user. The old account's data is dropped by the time the second event has been handled.
 */
import type { UserId } from '#/base/ids';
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
  userId?: UserId;
  /** The account's phone number, else its e-mail address. */
  contact?: string;
  profile: OwnProfile;
  isDemo: boolean;
  /** The restored account has no name yet, so the sign-in screen starts at the name step. */
  needsName: boolean;
  /** The React key of the sign-in screen; a new value resets the screen. */
  signInRun: number;
}

export interface SessionOptions {
  auth: Pick<AuthClient, 'user' | 'storageUnread' | 'onSessionEnd' | 'onChange' | 'logout'>;
  /** Shown while nobody is signed in. */
  defaultProfile: OwnProfile;
  /** Ends all work that the clients do for an account. */
  resetClients(): void;
  clearMediaCache(): Promise<void>;
  /** Steps that unregister this device from the server while its token is still valid. */
  leaveServer: readonly (() => Promise<unknown>)[];
  /** The user signed out, changed accounts or left the demo. The account has stopped already. */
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
  const { auth, defaultProfile } = options;
  const state = createStore<SessionState>({
    phase: 'loading',
    profile: defaultProfile,
    isDemo: false,
    needsName: false,
    signInRun: 0,
  });
  /** Unlike `userId`, it is kept from the session's end until the new user is reported. */
  let knownUserId: UserId | undefined;
  const leaveSteps = new Set(options.leaveServer);
  let leaving: Promise<void> | undefined;

  /** Changes only once per sign-out; otherwise a second event would reset a sign-in in progress. */
  const nextRun = () => state.get().signInRun + (state.get().userId ? 1 : 0);

  async function restore(isOn: () => boolean) {
    for (let reads = 1; ; reads += 1) {
      const user = await auth.user();
      if (!isOn()) return;
      knownUserId = user?.id;
      if (user) return resume(user);
      const isUnread = auth.storageUnread();
      // Without an account nothing reads the cache, and the next start tries again.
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

  const startDemo = () => patch(state, { isDemo: true, phase: 'ready' });

  function onSessionEnd() {
    patch(state, { userId: undefined, needsName: false, signInRun: nextRun(), phase: 'auth' });
  }

  function onChange(user: AccountUser | null) {
    if (!user) return onSignedOut();
    const isOther = knownUserId !== undefined && user.id !== knownUserId;
    knownUserId = user.id;
    if (isOther) {
      // Reset first, so that the new account doesn't share the old one's requests.
      options.resetClients();
      options.onReset();
    }
    patch(state, { ...accountFields(user), isDemo: false, ...(isOther && { phase: 'ready' }) });
  }

  function onSignedOut() {
    const signInRun = nextRun();
    knownUserId = undefined;
    patch(state, { ...NOBODY, profile: defaultProfile, signInRun });
    options.onReset();
    options.resetClients();
  }

  async function leave() {
    const tellServer = () => Promise.allSettled([...leaveSteps].map((step) => step()));
    await within(tellServer, LEAVE_MS);
    await logOutHere();
  }

  /** `auth.logout` also waits for the server's answer, after it has reported the sign-out. */
  const logOutHere = () =>
    new Promise<void>((resolve) => {
      const off = auth.onChange((user) => user ?? finish());
      const finish = () => {
        off();
        resolve();
      };
      // Fails only when another account took its place meanwhile.
      auth.logout().then(finish, finish);
    });

  return {
    state,
    /** Restores the stored sign-in, or continues the demo, and follows the sign-in from then on. */
    start(isDemo = false): Off {
      let isOn = true;
      const offs = [auth.onSessionEnd(onSessionEnd), auth.onChange(onChange)];
      if (isDemo) startDemo();
      else void restore(() => isOn);
      return () => {
        isOn = false;
        for (const off of offs) off();
      };
    },
    /** The sign-in screen has finished, or has taken the missing name. */
    finishSignIn(name: string) {
      if (!knownUserId) return patch(state, { signInRun: state.get().signInRun + 1 });
      const profile = { ...state.get().profile, name };
      patch(state, { needsName: false, profile, phase: 'ready' });
    },
    /**
     * Resolves when the sign-in has ended on this device. It never waits long for the server, which
     * may not answer. A second call joins the first, or it would sign out the next account.
     */
    signOut(): Promise<void> {
      leaving ??= leave().finally(() => {
        leaving = undefined;
      });
      return leaving;
    },
    /** Adds a step that `signOut` waits for while the token is still valid. */
    beforeSignOut(step: () => Promise<unknown>): Off {
      leaveSteps.add(step);
      return () => void leaveSteps.delete(step);
    },
    setProfile: (profile: OwnProfile) => patch(state, { profile }),
    startDemo,
    leaveDemo() {
      patch(state, NOBODY);
      options.onReset();
    },
  };
}
