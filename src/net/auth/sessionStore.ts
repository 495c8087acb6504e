/**
 * Stores the session on this device, one per server. If the user chose not to be remembered, it is
 * discarded at the next start.
 */
import { failAfter } from '#/base/failAfter';
import { scopedName } from '#/base/serverList';
import { secureStore } from '#/platform/secureStore';
import type { SessionStore } from './sessionState';

const ANSWER_MS = 4_000;

/** A secure store may never answer; the app must not wait for it for ever. */
export const readOrFail = <T>(reading: Promise<T>, limitMs = 8_000): Promise<T> =>
  failAfter(reading, limitMs, 'secure store did not answer');

export const rememberPrefOf = (serverId: string) => {
  const name = scopedName('qm-remember', serverId);
  return {
    get: async () => (await readOrFail(secureStore.get(name), ANSWER_MS)) !== '0',
    set: (isRemembered: boolean) =>
      isRemembered ? secureStore.delete(name) : secureStore.set(name, '0'),
  };
};

export function sessionStore(serverId: string): SessionStore {
  const name = scopedName('qm-session', serverId);
  const remember = rememberPrefOf(serverId);
  /**
   * Reads wait for this: the check of the remember-me setting, or the first sign-in of this run.
   */
  let gate: Promise<void> | undefined;

  function holdAt(work: Promise<void>): Promise<void> {
    const mine = work.catch((error) => {
      if (gate === mine) gate = undefined;
      throw error;
    });
    gate = mine;
    return mine;
  }

  async function forgetUnlessRemembered() {
    if (!(await remember.get())) await readOrFail(secureStore.delete(name), ANSWER_MS);
  }

  return {
    async get() {
      await (gate ?? holdAt(forgetUnlessRemembered()));
      return readOrFail(secureStore.get(name), ANSWER_MS);
    },
    async set(text, isFresh) {
      // Only the order matters here; the earlier step reports its own failure.
      const before = gate?.catch(() => {});
      const write = async () => {
        await before;
        await secureStore.set(name, text);
      };
      // No gate means that the first sign-in was not stored, so this write counts as the first.
      await (isFresh || !gate ? holdAt(write()) : write());
    },
    async clear() {
      // The session must be cleared even if the earlier step failed.
      await gate?.catch(() => {});
      await secureStore.delete(name);
    },
  };
}
