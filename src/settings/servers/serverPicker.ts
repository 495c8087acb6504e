/**
 * Whether this app offers a choice of servers. The built-in server decides that, whichever server
 * is in use. Its last answer is cached for the next start, and a failed check changes nothing.
 * On an added server the choice is always offered, because nothing else leads back.
 */

import { useEffect, useSyncExternalStore } from 'react';
import type { Off } from '#/base/listeners';
import { DEFAULT_API_URL, SERVER } from '#/base/serverList';
import { createStore } from '#/base/store';
import { withoutEndSlash } from '#/base/withoutEndSlash';
import { appLife } from '#/platform/appLife';
import type { AppLife } from '#/platform/appLife.types';
import { http } from '#/platform/http';
import type { Fetch } from '#/platform/http.types';
import { secureStore } from '#/platform/secureStore';
import type { SecureStore } from '#/platform/secureStore.types';

export interface ServerPickerOptions {
  builtInUrl: string;
  isOnAddedServer: boolean;
  fetch: Fetch;
  store: Pick<SecureStore, 'getSync' | 'set'>;
  appLife: Pick<AppLife, 'state' | 'onState'>;
}

const NAME = 'qm-mobile-server-picker';
const TIMEOUT_MS = 5000;
/** The waits before the second and the third attempt. */
const RETRY_AFTER_MS = [5000, 15_000];

export function createServerPicker(options: ServerPickerOptions) {
  const { builtInUrl, isOnAddedServer, fetch, store, appLife } = options;
  const address = `${withoutEndSlash(builtInUrl)}/v1/mobile/features`;
  const isOffered = createStore(readCached());
  let running: Promise<boolean> | undefined;

  /** The entry includes the address, so that a build for another server doesn't inherit it. */
  function readCached(): boolean {
    try {
      return store.getSync(NAME) === `on:${address}`;
    } catch {
      // An unreadable cache counts as "off" until the server answers.
      return false;
    }
  }

  function setOffered(next: boolean) {
    if (next === isOffered.get()) return;
    isOffered.set(next);
    store.set(NAME, `${next ? 'on' : 'off'}:${address}`).catch(() => {
      // It is only a cache: the next start asks the server again.
    });
  }

  /** Resolves to true when the request failed and is worth retrying. */
  async function ask(): Promise<boolean> {
    const controller = new AbortController();
    const limit = setTimeout(() => controller.abort(), TIMEOUT_MS);
    try {
      const response = await fetch(address, {
        credentials: 'omit',
        cache: 'no-store',
        signal: controller.signal,
      });
      // A redirect, as from a captive portal, is not the server's answer.
      if (response.url && response.url !== address) return false;
      if (!response.ok) return response.status >= 500;
      // A body that isn't JSON changes nothing, and a retry wouldn't improve it.
      const answer = await response.json().catch(() => null);
      if (typeof answer?.serverPicker === 'boolean') setOffered(answer.serverPicker);
      return false;
    } catch {
      // No connection, or no answer in time.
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

  /** Checks now and on every return to the app, with up to three attempts each time. */
  function keepFresh(): Off {
    let series = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;

    async function run(tries: number) {
      const own = series;
      const shouldRetry = await check();
      const waitMs = RETRY_AFTER_MS[tries];
      if (!shouldRetry || own !== series || waitMs === undefined) return;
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

  return {
    subscribe: isOffered.subscribe,
    isOffered: () => isOnAddedServer || isOffered.get(),
    keepFresh,
  };
}

const picker = createServerPicker({
  builtInUrl: DEFAULT_API_URL,
  isOnAddedServer: !!SERVER,
  fetch: http.fetch,
  store: secureStore,
  appLife,
});

export function useServerPicker(): boolean {
  useEffect(picker.keepFresh, []);
  return useSyncExternalStore(picker.subscribe, picker.isOffered, picker.isOffered);
}
