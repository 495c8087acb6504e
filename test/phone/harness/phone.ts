/** One phone: its screen, what the system does to the app, and access to the stand-ins. */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { layoutFaults } from '../layout/layoutFaults';
import { system } from '../native/reactNative';
import { type AppProcess, type Device, startProcess } from './appProcess';
import type { Faults } from './faults';
import { createStandInStates } from './nativeModules';
import { createScreen } from './screen';
import { type Host, INSETS, type StandIn, WINDOW } from './standIn';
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
  let keyboardHeight = 0;

  const native = <State>(one: StandIn<State>) => device.states.get(one) as State;

  function running(): AppProcess {
    if (!app) throw new Error('The app is not running');
    return app;
  }
  function kill() {
    keyboardHeight = 0;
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

  return {
    ...createScreen(
      {
        views: () => app?.views() ?? [],
        isBusy: () => !!app?.isBusy(),
        layoutFaults: () => (app ? layoutFaults(app.layout.window(), keyboardHeight) : []),
      },
      faults,
    ),
    storage: device.storage,
    /** The state of a stand-in, to prepare its answers or to see what the app did. */
    native,
    /** The arguments of every call so far to a native method: `calls('ExpoHaptics.impactAsync')`. */
    calls: (method: string) => calls.get(method) ?? [],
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
    /** `height` is measured from the bottom of the window. */
    showKeyboard(height = 300) {
      keyboardHeight = height;
      const endCoordinates = {
        screenX: 0,
        screenY: WINDOW.height - height,
        width: WINDOW.width,
        // Android leaves the navigation bar out of the height.
        height: height - INSETS.bottom,
      };
      emit('keyboardDidShow', { duration: 0, endCoordinates });
    },
    hideKeyboard() {
      keyboardHeight = 0;
      const endCoordinates = { screenX: 0, screenY: WINDOW.height, width: WINDOW.width, height: 0 };
      emit('keyboardDidHide', { duration: 0, endCoordinates });
    },
  };
}
