/**
 * The modules of one space as a screen sees them: the list, the open module, and one write at a
 * time. Nothing is stored on the device; every change is followed by a fresh read.
 */
import { useEffect, useMemo } from 'react';
import { createStore, patch, useStore } from '#/base/store';
import type { ModuleCatalogEntry, ModuleList, SpaceModulesApi } from '#/net/types';
import { moduleError } from './moduleError';
import { createListReader, createModuleReader, type ModulesState } from './moduleReaders';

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
  const list = options.skipList ? undefined : createListReader(api, state);
  const module = createModuleReader(api, state);
  let isStopped = false;
  /**
   * The error of the latest change, until the user does something else. When two people decide on
   * one entry, the space's new revision arrives right after the second one was refused.
   */
  let changeError = '';

  async function read() {
    if (isStopped) return;
    patch(state, { error: changeError });
    await Promise.all([list?.start(), module.start()]);
  }

  function refresh() {
    changeError = '';
    return read();
  }

  function select(selected: string | undefined) {
    changeError = '';
    patch(state, { selected, data: undefined, error: '' });
    // An installation may end after the screen has closed.
    if (isStopped) return;
    void module.start();
    // Without the error of a failed list, its page would show a spinner that never ends.
    if (!selected && !state.get().list) void list?.start();
  }

  async function change(write: () => Promise<unknown>) {
    if (state.get().busy) return false;
    changeError = '';
    patch(state, { busy: true, error: '' });
    try {
      await write();
      module.markOutdated();
      // Busy until the new record is there, so that nobody acts on the outdated one.
      await read();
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
      void read();
    },
    stop() {
      isStopped = true;
      list?.stop();
      module.stop();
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
