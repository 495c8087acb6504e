/**
 * The modules of one space as a screen sees them: the list, the open module, and one write at a
 * time. Nothing is stored on the device; every change is followed by a fresh read.
 */
import { useEffect, useMemo } from 'react';
import { createStore, patch, useStore } from '#/base/store';
import type { ModuleCatalogEntry, ModuleList, SpaceModule, SpaceModulesApi } from '#/net/types';
import { isAccessLost, moduleError } from './moduleError';

/** A module with an active webhook is read again this long after each read. */
const POLL_MS = 30_000;

interface ModulesState {
  list?: ModuleList;
  selected?: string;
  /** The selected module, once it has arrived. */
  data?: SpaceModule;
  error: string;
  busy: boolean;
}

export interface SpaceModulesModel extends ModulesState {
  select(id: string | undefined): void;
  refresh(): void;
  /** Resolves to false when the write fails, or when another one is still running. */
  change(write: () => Promise<unknown>): Promise<boolean>;
}

export interface SpaceModulesOptions {
  initialSelected?: string;
  /** For a screen that shows only one module. */
  skipList?: boolean;
}

/** Without `multipleInstall`, a kind can be installed once; detached modules count. */
export function availableModules(list: ModuleList): ModuleCatalogEntry[] {
  const taken = new Set(list.multipleInstall ? [] : list.installed?.map(({ kind }) => kind));
  return (list.catalog ?? []).filter(({ kind }) => !taken.has(kind));
}

export function createSpaceModules(api: SpaceModulesApi, options: SpaceModulesOptions) {
  const state = createStore<ModulesState>({
    selected: options.initialSelected,
    error: '',
    busy: false,
  });
  let isStopped = false;
  /** The module on screen is from before the user's own change. */
  let isOutdated = false;
  /**
   * The error of the latest change, until the user does something else. When two people decide on
   * one entry, the space's new revision arrives right after the second one was refused.
   */
  let changeError = '';
  let latestRefresh: Promise<unknown> | undefined;
  let listRead: AbortController | undefined;
  let moduleRead: AbortController | undefined;
  let pollTimer: ReturnType<typeof setTimeout> | undefined;

  async function readList() {
    listRead?.abort();
    if (options.skipList || isStopped) return;
    listRead = new AbortController();
    const { signal } = listRead;
    const outcome = await api.list(signal).then(
      (list) => ({ list }),
      (error) => ({ list: undefined, error: moduleError(error) }),
    );
    if (!signal.aborted) patch(state, outcome);
  }

  function cancelModuleRead() {
    moduleRead?.abort();
    clearTimeout(pollTimer);
  }

  async function readModule(isPoll = false) {
    cancelModuleRead();
    const { selected } = state.get();
    if (!selected || isStopped) return;
    moduleRead = new AbortController();
    const { signal } = moduleRead;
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
    if (!signal.aborted && state.get().data?.webhookActive) {
      pollTimer = setTimeout(() => void readModule(true), POLL_MS);
    }
  }

  /** The open module stays on screen meanwhile, or its editors would lose what they hold. */
  async function readAll() {
    latestRefresh = Promise.all([readList(), readModule()]);
    // A write raises the space's revision, and the refresh for that cancels the write's own.
    for (let awaited: unknown; awaited !== latestRefresh; ) {
      awaited = latestRefresh;
      await awaited;
    }
  }

  function clearError() {
    changeError = '';
    patch(state, { error: '' });
  }

  function refresh() {
    clearError();
    return readAll();
  }

  function select(selected: string | undefined) {
    // Clearing the error of a failed list would otherwise leave a spinner that never ends.
    const isListMissing = !selected && !state.get().list;
    clearError();
    patch(state, { selected, data: undefined });
    void readModule();
    if (isListMissing) void readList();
  }

  async function change(write: () => Promise<unknown>) {
    if (state.get().busy) return false;
    clearError();
    patch(state, { busy: true });
    try {
      await write();
      isOutdated = true;
      // Busy until the new record is there, so that nobody acts on the outdated one.
      await refresh();
      return true;
    } catch (error) {
      changeError = moduleError(error);
      patch(state, { error: changeError });
      return false;
    } finally {
      patch(state, { busy: false });
    }
  }

  return {
    state,
    actions: { select, refresh, change },
    /** Reads at start and after each change of the space. */
    sync() {
      isStopped = false;
      patch(state, { error: changeError });
      void readAll();
    },
    stop() {
      isStopped = true;
      listRead?.abort();
      cancelModuleRead();
    },
  };
}

/** `rev` is the space's revision. */
export function useSpaceModules(
  api: SpaceModulesApi,
  rev: number | undefined,
  { initialSelected, skipList }: SpaceModulesOptions,
): SpaceModulesModel {
  const { state, actions, sync, stop } = useMemo(
    () => createSpaceModules(api, { initialSelected, skipList }),
    [api, initialSelected, skipList],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new revision asks for a new read.
  useEffect(sync, [sync, rev]);
  useEffect(() => stop, [stop]);
  return { ...useStore(state), ...actions };
}
