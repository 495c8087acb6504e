/**
 * Keeps one space in step with the server and publishes its view: the replayed log with the
 * user's unconfirmed operations on top.
 */
import { abortError } from '#/base/errors';
import { createStore } from '#/base/store';
import type { SpaceType } from '#/model/records';
import { linkSignals } from '#/net/http/linkedSignal';
import type { StateOf } from '#/spaces/core/types';
import { refresh } from './reading';
import { failUnsent, isStopped, type Replica, type Run } from './replica';
import { restore } from './restoring';
import { createRetryPacing } from './retryPacing';
import { dismiss, flush, send } from './sending';
import { createSpaceLog } from './spaceLog';
import { createViewer, emptyView } from './spaceView';
import type { SpaceController, SpaceOptions, SpaceView } from './types';

/** For refreshes that nobody waits for: their failure already shows in the view as `offline`. */
export function refreshInBackground(start: () => Promise<void>): void {
  start().catch(() => undefined);
}

/**
 * One replica lasts as long as the controller, while runs replace each other on it. The first run
 * begins at creation, so `restore` and `send` work without a call of `start`.
 */
export function createSpaceController<T extends SpaceType>(
  options: SpaceOptions<T>,
): SpaceController<StateOf<T>> {
  const { transport, type } = options;
  const session = 'spaceSession' in transport ? transport.spaceSession(options.meId) : transport;
  const view = createStore<SpaceView>(emptyView<SpaceType>(type));
  // `controller` is declared further down, so this callback must not be called before the function
  // has got there.
  const retry = options.autoRetry ? () => refreshInBackground(controller.refresh) : undefined;
  const replica: Replica = {
    options,
    session,
    log: createSpaceLog(type),
    pacing: createRetryPacing(session.signal, retry),
    pending: [],
    settled: [],
    ready: false,
    offline: false,
    canCompact: true,
    notify: () => view.change(nextView),
  };
  // The viewer holds this very object and reads its fields at each call, so change the replica in
  // place.
  const nextView = createViewer(replica);

  function beginRun(): Run {
    const link = linkSignals(options.signal, session.signal);
    const onStop = () => {
      link.close();
      replica.pacing.cancelRetry();
      failUnsent(replica);
    };
    // A signal that is already aborted fires no further event, so the cleanup must be called
    // directly.
    if (link.signal.aborted) onStop();
    else link.signal.addEventListener('abort', onStop, { once: true });
    // Without an outbox and a cache there is nothing to restore.
    return { link, isRestored: !options.outbox && !options.cache, readAgain: false };
  }

  function stop(ending: Run): void {
    if (!isStopped(ending)) ending.link.abort(abortError('space controller stopped'));
  }

  let run = beginRun();
  const controller: SpaceController<StateOf<T>> = {
    get signal() {
      return run.link.signal;
    },
    getSnapshot: () => view.get() as SpaceView<StateOf<T>>,
    subscribe: view.subscribe,
    restore: () => restore(replica, run),
    // `run` is looked up at each call, so after `start` the same function works on the new run.
    refresh: () => refresh(replica, run),
    refreshNow() {
      replica.pacing.skipBackoff();
      return refresh(replica, run);
    },
    send: (op, id) => send(replica, run, op, id),
    flush: () => flush(replica, run),
    dismiss: (id) => dismiss(replica, run, id),
    start() {
      // The old run must end first: its cleanup acts on the shared replica and would otherwise
      // cancel the new run's retry and fail its unsent operations.
      stop(run);
      const started = beginRun();
      run = started;
      // Bound to `started`, not `run`: after two starts, the first stop function leaves the second
      // run alone.
      return () => stop(started);
    },
    dispose: () => stop(run),
  };
  return controller;
}
