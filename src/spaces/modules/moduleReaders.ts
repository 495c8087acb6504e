/** Read the list of a space's modules and the open module into the state that the screens show. */
import { sleep } from '#/base/retry';
import { patch, type Store } from '#/base/store';
import type { ModuleList, SpaceModule, SpaceModulesApi } from '#/net/types';
import { isAccessLost, moduleError } from './moduleError';

/** A module with an active webhook is read again this long after each read. */
const POLL_MS = 30_000;

export interface ModulesState {
  list?: ModuleList;
  selected?: string;
  /** The selected module, once it has arrived. */
  data?: SpaceModule;
  error: string;
  busy: boolean;
}

/** Runs one read at a time. A newer one replaces it. */
function createReader(read: (signal: AbortSignal) => Promise<void>) {
  let latest: { controller: AbortController; ended: Promise<void> } | undefined;
  function stop() {
    latest?.controller.abort();
    latest = undefined;
  }
  /** Resolves when no newer read is running either. */
  function start(): Promise<void> {
    stop();
    const controller = new AbortController();
    const { signal } = controller;
    const ended = read(signal).then(() => (signal.aborted ? latest?.ended : undefined));
    latest = { controller, ended };
    return ended;
  }
  return { start, stop };
}

export const createListReader = (api: SpaceModulesApi, state: Store<ModulesState>) =>
  createReader(async (signal) => {
    const outcome = await api.list(signal).then(
      (list) => ({ list }),
      (error) => ({ list: undefined, error: moduleError(error) }),
    );
    if (!signal.aborted) patch(state, outcome);
  });

/** The open module stays on screen meanwhile, or its editors would lose what they hold. */
export function createModuleReader(api: SpaceModulesApi, state: Store<ModulesState>) {
  /** The module on screen is from before the user's own change. */
  let isOutdated = false;

  async function read(signal: AbortSignal, isPoll = false): Promise<void> {
    const { selected } = state.get();
    if (!selected) return;
    try {
      const data = await api.get(selected, signal);
      if (signal.aborted) return;
      isOutdated = false;
      if (data !== state.get().data) patch(state, { data });
    } catch (error) {
      if (signal.aborted) return;
      // Editing an outdated layout and saving it would undo the change.
      const isUnusable = isOutdated || isAccessLost(error);
      if (isUnusable) patch(state, { data: undefined, error: moduleError(error) });
      else if (!isPoll) patch(state, { error: moduleError(error) });
    }
    if (!state.get().data?.webhookActive) return;
    void sleep(POLL_MS, signal).then(
      () => read(signal, true),
      () => {
        // A newer read has replaced this one, or the screen has closed.
      },
    );
  }

  return {
    ...createReader(read),
    markOutdated() {
      isOutdated = true;
    },
  };
}
