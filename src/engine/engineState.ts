/** The shared state at the start of a run. Only `paused` outlives one. */
import type { EngineState } from './types';

export const createEngineState = (paused = false): EngineState => ({
  knownChats: new Map(),
  restoredLastSeq: new Map(),
  loadedRev: new Map(),
  historyPages: new Map(),
  fetchedSeq: new Map(),
  devicePreviews: new Map(),
  goneLists: new Map(),
  appliedClear: new Map(),
  clearedActivity: new Map(),
  removedChats: new Map(),
  leaving: new Set(),
  deviceSwitchAsked: new Set(),
  seenLastSeq: new Map(),
  handledControlIds: new Set(),
  reportScanSeq: new Map(),
  unsentRetry: new Map(),
  localEdits: 0,
  forceMerge: false,
  goneCheckDue: true,
  paused,
});
