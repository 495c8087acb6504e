/** Runs a space's controller for as long as its screen shows. */
import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react';
import type { MessageId } from '#/base/ids';
import type { SpaceRole, SpaceType } from '#/model/records';
import { canManageSpaceMembers, canWriteSpace } from '#/spaces/core/members/roles';
import type { SpaceOp } from '#/spaces/core/ops/opFormat';
import type { SpaceState, StateOf } from '#/spaces/core/types';
import { createSpaceController, refreshInBackground } from './spaceController';
import { emptyView } from './spaceView';
import type { PendingOp, SpaceController, SpaceOptions, SpaceView } from './types';

export interface UseSpaceOptions<T extends SpaceType = SpaceType>
  extends Omit<SpaceOptions<T>, 'autoRetry' | 'compact' | 'lastSeq' | 'signal'> {
  role: SpaceRole | undefined;
  lastSeq: number | undefined;
  /** The conversation's revision. A new one makes the space read again. */
  rev: number | undefined;
}

export interface SpaceHandle<S extends SpaceState = SpaceState> extends SpaceView<S> {
  /** For showing controls. `send` doesn't check it, because viewers answer forms and add mixes. */
  canWrite: boolean;
  /** Rejects only when the operation is too large or the space is closed. */
  send(op: SpaceOp): Promise<PendingOp>;
  /** This and `refresh` are for the user's own requests: they don't wait for the back-off. */
  retry(): void;
  refresh(): Promise<void>;
  dismiss(id: MessageId): void;
}

type Source<S extends SpaceState> = Omit<
  SpaceController<S>,
  'signal' | 'restore' | 'flush' | 'dispose'
>;

/** Stands in for the controller while no space is open. */
function noSpace<T extends SpaceType>(type: T): Source<StateOf<T>> {
  const view = emptyView(type);
  const nothing = () => {};
  return {
    getSnapshot: () => view,
    subscribe: () => nothing,
    start: () => nothing,
    refresh: () => Promise.resolve(),
    refreshNow: () => Promise.resolve(),
    send: () => Promise.reject(new Error('no space')),
    dismiss: nothing,
  };
}

export function useSpace<T extends SpaceType>(
  options: UseSpaceOptions<T>,
): SpaceHandle<StateOf<T>> {
  const { chatId, type, role, meId, transport, rev, outbox, cache } = options;
  // A new role must not replace the controller: while the next one loads, the screen would drop
  // open editors with what the user has typed.
  const latest = useRef(options);
  latest.current = options;
  const source = useMemo<Source<StateOf<T>>>(
    () =>
      chatId
        ? createSpaceController({
            chatId,
            type,
            meId,
            transport,
            outbox,
            cache,
            compact: () => canManageSpaceMembers(latest.current.role),
            lastSeq: () => latest.current.lastSeq,
            autoRetry: true,
          })
        : noSpace(type),
    [chatId, type, meId, transport, outbox, cache],
  );
  const view = useSyncExternalStore(source.subscribe, source.getSnapshot, source.getSnapshot);

  // A plain effect, so that an editor can still send its final edits from a layout effect's
  // cleanup.
  useEffect(() => source.start(), [source]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new revision asks for a new read
  useEffect(() => refreshInBackground(source.refresh), [source, rev]);

  const actions = useMemo(
    () => ({
      send: (op: SpaceOp) => source.send(op),
      retry: () => refreshInBackground(source.refreshNow),
      refresh: source.refreshNow,
      dismiss: source.dismiss,
    }),
    [source],
  );
  return useMemo(
    () => ({ ...view, ...actions, canWrite: canWriteSpace(role) }),
    [view, actions, role],
  );
}
