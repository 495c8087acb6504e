/** One phone: its screen, what the system does to the app, and access to the stand-ins. */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { layoutFaults } from '../layout/layoutFaults';
import { system } from '../native/reactNative';
import { walkScreen } from '../walk/walkScreen';
import { type AppProcess, type Device, startProcess } from './appProcess';
import { createCellRenders } from './cellRenders';
import type { Faults } from './faults';
import { createStandInStates } from './nativeModules';
import { createPhoneWindow } from './phoneWindow';
import { createScreen, type ScreenSource } from './screen';
import type { Host, StandIn } from './standIn';
import { isModal } from './view';

export type Phone = Awaited<ReturnType<typeof createPhone>>;

export interface StartOptions {
  /** The link that starts the app. */
  link?: string;
  /** Starts the process without an activity, as the system does for background work. */
  headless?: boolean;
}

function createStorage(): string {
  const storage = mkdtempSync(join(tmpdir(), 'phone-'));
  for (const folder of ['files', 'cache']) mkdirSync(join(storage, folder));
  return storage;
}

/** A phone with the app installed but not started. It is wiped when the test ends. */
export async function createPhone(bundle: string, fetch: Host['fetch'], faults: Faults) {
  const calls = new Map<string, unknown[][]>();
  const device: Device = {
    bundle,
    fetch,
    storage: createStorage(),
    states: await createStandInStates(),
    reportFault: faults.report,
    recordCall(method, values) {
      if (!calls.has(method)) calls.set(method, []);
      calls.get(method)!.push(values);
    },
    onReload: () => start(),
  };
  let app: AppProcess | undefined;

  const native = <State>(one: StandIn<State>) => device.states.get(one) as State;

  function running(): AppProcess {
    if (!app) throw new Error('The app is not running');
    return app;
  }
  function kill() {
    app?.kill();
    app = undefined;
  }
  function start({ link, headless }: StartOptions = {}) {
    kill();
    native(system).initialLink = link ?? null;
    native(system).appState = headless ? 'background' : 'active';
    app = startProcess(device);
    // A module that failed to load explains more than the failure to show the app.
    faults.throwIfAny();
    if (!headless) app.startActivity();
  }
  const emit: Host['emitDeviceEvent'] = (event, payload) =>
    running().host.emitDeviceEvent(event, payload);

  onTestFinished(() => {
    kill();
    rmSync(device.storage, { recursive: true, force: true });
  });

  const phoneWindow = createPhoneWindow(() => app);
  const screenSource: ScreenSource = {
    views: () => app?.views() ?? [],
    isBusy: () => !!app?.isBusy(),
    startStep: () => app?.layout.startStep(),
    layoutFaults: () =>
      app ? layoutFaults(app.layout.window(), phoneWindow.keyboardHeight()) : [],
    walk: async () => !!app && walkScreen(app, phoneWindow),
  };

  return {
    ...createScreen(screenSource, faults),
    ...phoneWindow,
    storage: device.storage,
    /** The state of a stand-in, to prepare its answers or to see what the app did. */
    native,
    /** The arguments of every call so far to a native method: `calls('ExpoHaptics.impactAsync')`. */
    calls: (method: string) => calls.get(method) ?? [],
    /** Counts the rows that lists render, from the next start on. Returns `renderedBy`. */
    countCellRenders() {
      device.cellRenders = createCellRenders();
      return device.cellRenders.renderedBy;
    },
    /** The running process as native code sees it, for sending events. */
    host: () => running().host,

    start,
    /** Kills the process without warning and starts a new one on the same storage. */
    restart: start,
    kill,
    /** Replaces the activity while the process lives on, as a change of text size does. */
    recreateActivity: () => running().startActivity(),
    setAppState(state: 'active' | 'background') {
      native(system).appState = state;
      emit('appStateDidChange', { app_state: state });
    },
    /** Delivers a link to the running app; `restart({ link })` is the cold start. */
    openLink: (url: string) => emit('url', { url }),
    /** The system's back button. An open modal gets it in place of the app's handlers. */
    back() {
      const modal = running().views().findLast(isModal);
      if (modal) modal.dispatch('topRequestClose');
      else emit('hardwareBackPress');
    },
  };
}
