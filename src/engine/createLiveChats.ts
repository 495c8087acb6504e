/**
 * The messenger engine of the signed-in account; it needs no screen. Pass the latest input to
 * `update`, and it starts, restarts or stops its sync run. Screens call the `LiveChats` snapshot.
 */
import type { Off } from '#/base/listeners';
import { createStore } from '#/base/store';
import { t } from '#/i18n/t';
import { createWorkKeeper } from './accountWork';
import { forgetPolls } from './actions/pollCache';
import { type CurrentValues, createEngine } from './createEngine';
import { createEngineState } from './engineState';
import type { ChatOperations, EngineInput, LiveChats } from './liveChats.types';
import { createOperations } from './operations';
import { createReactionOutbox } from './reactions/reactionOutbox';
import { createReadQueue } from './reads/readQueue';
import { createDeviceSchedule } from './schedule/deviceSchedule';
import { type KeyRegistration, keepRegistered } from './sealed/keyRegistration';
import { createKeptFiles } from './sending/keptFiles';
import { createOutbox } from './sending/outbox';
import { startRunControl } from './sync/runControl';
import type { Engine, StoreQueues } from './types';

export interface LiveChatsEngine {
  /** Call it whenever the input changes. Fields that are unchanged have no effect. */
  update(input: EngineInput): void;
  subscribe(listener: () => void): Off;
  /** The same object until one of its flags changes. */
  snapshot(): LiveChats;
  stop(): void;
}

function queuesOf({ local }: EngineInput): StoreQueues {
  // The schedule must get this same outbox and not a second one. Without a local store, reads and
  // outbox still exist, while the other three are undefined.
  const outbox = createOutbox(local);
  return {
    reads: createReadQueue(local),
    outbox,
    keptFiles: local && createKeptFiles(local),
    schedule: local && createDeviceSchedule(local, outbox),
    reactions: local && createReactionOutbox(local),
  };
}

/** Lets the chat client serve attachments from the store. */
function connectMedia({ api, local }: EngineInput) {
  api.setLocalMedia(
    local ? { getMedia: (id) => local.getMedia(id), hasMedia: (id) => local.hasMedia(id) } : null,
  );
}

function stopRun(engine: Engine, current: CurrentValues) {
  // Without a run, the state and the polls stay as they are. Otherwise the run is stopped first,
  // while its state is still in place, and the new state takes over nothing but `paused`.
  if (!current.control) return;
  current.control.stop();
  current.control = undefined;
  current.state = createEngineState(current.state.paused);
  engine.unopened.clear();
  engine.parts.typing.clear();
  engine.parts.holds.clear();
  forgetPolls();
}

function refreshSchedule({ input, queues, parts }: Engine) {
  if (input.enabled && queues.schedule) void parts.scheduling.refresh();
  else parts.scheduling.clear();
}

function registerKeys(engine: Engine): KeyRegistration | undefined {
  const { enabled, meId, e2ee } = engine.input;
  const onLimit = () => engine.notice(t('shared.groupE2ee.deviceLimit'));
  return enabled && meId && e2ee ? keepRegistered(e2ee, onLimit) : undefined;
}

/** The store that screens subscribe to. `refresh` replaces its value only if a flag has changed. */
function createSnapshot(current: CurrentValues, operations: ChatOperations) {
  const flags = () => ({
    live: current.control?.run.live ?? false,
    offline: current.control?.offline ?? false,
    canCreateChannels: current.input.api.canCreateChannels(),
  });
  const store = createStore<LiveChats>({ ...operations, ...flags() });
  function refresh() {
    const [shown, next] = [store.get(), flags()];
    const isSame =
      next.live === shown.live &&
      next.offline === shown.offline &&
      next.canCreateChannels === shown.canCreateChannels;
    // A new object is what tells subscribers of a change, so equal flags must keep the old one.
    if (!isSame) store.set({ ...operations, ...next });
  }
  return { store, refresh };
}

export function createLiveChats(first: EngineInput): LiveChatsEngine {
  const current: CurrentValues = {
    input: { ...first, enabled: false },
    state: createEngineState(),
    queues: queuesOf(first),
  };
  // The closure delays the access to `work`, which is created on the next line and itself needs
  // the engine.
  const engine: Engine = createEngine(current, () => work.capture());
  const work = createWorkKeeper(engine);
  let registration: KeyRegistration | undefined;

  const snapshot = createSnapshot(current, {
    ...createOperations(engine),
    pause() {
      // The flag is set even without a run, and `stopRun` carries it into the next state, so a
      // pause outlasts a restart.
      current.state.paused = true;
      engine.parts.files.keepAll();
      current.control?.pause();
    },
    resume() {
      current.state.paused = false;
      engine.parts.reactions.retryNow();
      current.control?.resume();
      registration?.retryNow();
    },
  });

  function update(next: EngineInput) {
    const before = current.input;
    const differs = (...keys: (keyof EngineInput)[]) =>
      keys.some((key) => before[key] !== next[key]);
    // Account work ends while `current.input` still holds the old values. A new `setChats` alone
    // restarts the run below but leaves this work going.
    if (differs('api', 'meId', 'local', 'enabled')) work.stop();
    if (differs('api', 'meId', 'local', 'enabled', 'setChats')) stopRun(engine, current);
    current.input = next;
    if (differs('meId')) engine.parts.files.cancelAll();
    if (differs('api', 'local')) {
      // The old client is disconnected before the new one is connected. If only `local` changed,
      // both are the same object, and the reverse order would remove the new store.
      before.api.setLocalMedia(null);
      current.queues = queuesOf(next);
      connectMedia(next);
    }
    if (differs('enabled', 'local')) refreshSchedule(engine);
    // Only a run that survived this update is told of the opened chat; one started on the next
    // line already begins with the new input.
    if (current.control && differs('activeId')) current.control.onChatOpened();
    // `??=` keeps a run that is still going. After a change of account, store or `setChats`,
    // `stopRun` has cleared the field, so a new run starts here.
    if (next.enabled && next.meId) current.control ??= startRunControl(engine, snapshot.refresh);
    // A change of `e2ee` alone replaces the key registration without restarting the run, and the
    // pass requested here lets the run go on with the new value.
    if (differs('enabled', 'meId', 'e2ee')) {
      registration?.stop();
      registration = registerKeys(engine);
      if (next.e2ee) engine.kickPass();
    }
    snapshot.refresh();
  }

  // Needed here because `update(first)` finds `api` and `local` unchanged and so skips its own
  // call.
  connectMedia(first);
  update(first);
  return {
    update,
    subscribe: snapshot.store.subscribe,
    snapshot: snapshot.store.get,
    stop() {
      // Disabling ends the account work, the run, the schedule and the key registration in the
      // usual order. Files need their own call, since `update` cancels them only when `meId`
      // changes.
      update({ ...current.input, enabled: false });
      engine.parts.files.cancelAll();
    },
  };
}
