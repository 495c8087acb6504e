/**
 * Whether this app offers a choice of servers. The built-in server decides that, whichever server
 * is in use; its last answer holds at once at the next start. A check that fails changes nothing.
 */
import { useEffect, useSyncExternalStore } from 'react';
import { createListeners, type Off } from '#/base/listeners';
import { DEFAULT_API_URL } from '#/base/serverList';
import { appLife } from '#/platform/appLife';
import type { AppLife } from '#/platform/appLife.types';
import { http } from '#/platform/http';
import type { Fetch } from '#/platform/http.types';
import { secureStore } from '#/platform/secureStore';
import type { SecureStore } from '#/platform/secureStore.types';

export interface ServerPickerOptions {
  builtInUrl: string;
  fetch: Fetch;
  store: Pick<SecureStore, 'getSync' | 'set'>;
  appLife: Pick<AppLife, 'state' | 'onState'>;
}

const NAME = 'qm-mobile-server-picker';
const ANSWER_MS = 5000;
/** Before the second and the third check. */
const AGAIN_MS = [5000, 15_000];

export function createServerPicker({ builtInUrl, fetch, store, appLife }: ServerPickerOptions) {
  const address = `${builtInUrl.replace(/\/+$/, '')}/v1/mobile/features`;
  const { subscribe, notify } = createListeners();
  let isOffered = readKept();
  let running: Promise<boolean> | undefined;

  /** With the address, so that another built-in server starts without a choice. */
  function readKept(): boolean {
    try {
      return store.getSync(NAME) === `on:${address}`;
    } catch {
      return false;
    }
  }

  function put(next: boolean) {
    if (next === isOffered) return;
    isOffered = next;
    notify();
    store.set(NAME, `${next ? 'on' : 'off'}:${address}`).catch(() => {});
  }

  /** True when another try may bring an answer. */
  async function ask(): Promise<boolean> {
    const controller = new AbortController();
    const limit = setTimeout(() => controller.abort(), ANSWER_MS);
    try {
      const response = await fetch(address, {
        credentials: 'omit',
        cache: 'no-store',
        signal: controller.signal,
      });
      if (response.url && response.url !== address) return false;
      if (!response.ok) return response.status >= 500;
      const answer = await response.json().catch(() => null);
      if (typeof answer?.serverPicker === 'boolean') put(answer.serverPicker);
      return false;
    } catch {
      return true;
    } finally {
      clearTimeout(limit);
    }
  }

  function check(): Promise<boolean> {
    running ??= ask().finally(() => {
      running = undefined;
    });
    return running;
  }

  /** Checks now and at each return to the app, up to three times in a row. */
  function keepFresh(): Off {
    let series = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;

    async function run(tries: number) {
      const own = series;
      const isWorthIt = await check();
      const waitMs = AGAIN_MS[tries];
      if (!isWorthIt || own !== series || waitMs === undefined) return;
      if (appLife.state() === 'active') timer = setTimeout(run, waitMs, tries + 1);
    }
    function end() {
      series += 1;
      clearTimeout(timer);
    }
    function begin() {
      end();
      void run(0);
    }

    if (appLife.state() !== 'background') begin();
    const off = appLife.onState((state) => (state === 'active' ? begin() : end()));
    return () => {
      off();
      end();
    };
  }

  return { subscribe, isOffered: () => isOffered, keepFresh };
}

const picker = createServerPicker({
  builtInUrl: DEFAULT_API_URL,
  fetch: http.fetch,
  store: secureStore,
  appLife,
});

export function useServerPicker(): boolean {
  useEffect(picker.keepFresh, []);
  return useSyncExternalStore(picker.subscribe, picker.isOffered, picker.isOffered);
}
