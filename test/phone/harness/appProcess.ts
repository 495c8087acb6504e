/** One process of the app: the release bundle, running in a context that has only what a phone has. */
import { randomUUID } from 'node:crypto';
import type { LiveLayout } from '../layout/liveLayout';
import { loadBundle } from './bundle';
import type { CellRenders } from './cellRenders';
import { createHermesContext } from './hermes';
import { installStandIns, type RecordCall, type StandInStates } from './nativeModules';
import { type Host, SharedObject } from './standIn';
import { createTimers, runningMs } from './timers';
import type { View } from './view';
import { createViewTree } from './viewTree';

/** What outlives a process. */
export interface Device extends Pick<Host, 'storage' | 'fetch'> {
  bundle: string;
  states: StandInStates;
  /** Given in tests that count renders. */
  cellRenders?: CellRenders;
  recordCall: RecordCall;
  reportFault(text: string): void;
  /** The app asked to be restarted. */
  onReload(): void;
}

export interface AppProcess {
  host: Host;
  views(): View[];
  layout: LiveLayout;
  /** The app has work that it would do at once. */
  isBusy(): boolean;
  /** Shows the app in a new activity, which replaces the current one. */
  startActivity(): void;
  kill(): void;
}

type JsModule = Record<string, (...values: unknown[]) => void>;

interface ReportedException {
  message: string;
  stack?: { methodName: string; file: string; lineNumber: number; column: number }[];
}

const WARNING_LEVEL = 2;
const START_MESSAGE = 'Running "main"';
/** Android numbers its root views 1, 11, 21 … */
const ROOT_TAG_STEP = 10;

const describe = ({ message, stack = [] }: ReportedException) =>
  [
    message.split('\n', 1)[0],
    ...stack.map((at) => `    at ${at.methodName} (${at.file}:${at.lineNumber}:${at.column + 1})`),
  ].join('\n');

/** Views of packages get an empty configuration: `View` reads their props from React instead. */
const viewRegistryGlobals = {
  __nativeComponentRegistry__hasComponent: () => true,
  RN$LegacyInterop_UIManager_getConstants: () => ({}),
  RN$LegacyInterop_UIManager_getConstantsForViewManager: () => ({ NativeProps: {}, Commands: {} }),
};

const expoGlobal = (modules: object, onReload: () => void) => ({
  modules,
  EventEmitter: SharedObject,
  NativeModule: SharedObject,
  SharedObject,
  SharedRef: SharedObject,
  uuidv4: randomUUID,
  getViewConfig: () => ({ validAttributes: {}, directEventTypes: {} }),
  reloadAppAsync: async () => onReload(),
});

export function startProcess(device: Device): AppProcess {
  const life = new AbortController();
  const { reportFault } = device;
  const timers = createTimers(life.signal, reportFault);
  const jsModules = new Map<string, () => JsModule>();
  const host: Host = {
    storage: device.storage,
    ended: life.signal,
    fetch: device.fetch,
    later: timers.globals.setTimeout,
    emit: (module, event, payload) => native.expo[module]!.emit(event, payload),
    emitDeviceEvent: (event, payload) =>
      host.callJs('RCTDeviceEventEmitter', 'emit', event, payload),
    callJs: (module, method, ...values) => jsModules.get(module)!()[method]!(...values),
    setGlobal: (name, value) => void Reflect.set(context, name, value),
  };
  const native = installStandIns(device.states, host, device.recordCall);
  const tree = createViewTree(native.views, host.later, reportFault);
  const context = createHermesContext({
    ...timers.globals,
    ...viewRegistryGlobals,
    ...(device.cellRenders && { __REACT_DEVTOOLS_GLOBAL_HOOK__: device.cellRenders.hook }),
    RN$Bridgeless: true,
    RN$registerCallableModule: (name: string, load: () => JsModule) => jsModules.set(name, load),
    nativeFabricUIManager: tree.uiManager,
    nativeModuleProxy: {
      ...native.reactNative,
      NativeDOMCxx: tree.dom,
      NativeMicrotasksCxx: { queueMicrotask },
      // A flag that answers undefined takes its default.
      NativeReactNativeFeatureFlagsCxx: new Proxy({}, { get: () => () => undefined }),
      ExceptionsManager: {
        reportException: (exception: ReportedException) => reportFault(describe(exception)),
      },
    },
    nativeLoggingHook(text: string, level: number) {
      if (level >= WARNING_LEVEL) reportFault(text);
      else if (text !== START_MESSAGE) console.log(text);
    },
    nativePerformanceNow: runningMs,
    expo: expoGlobal(native.expo, () => host.later(device.onReload)),
  });
  loadBundle(device.bundle).runInContext(context);

  let rootTag: number | undefined;
  return {
    host,
    views: tree.views,
    layout: tree.layout,
    isBusy: timers.isBusy,
    startActivity() {
      if (rootTag !== undefined) context.RN$stopSurface(rootTag);
      rootTag = rootTag === undefined ? 1 : rootTag + ROOT_TAG_STEP;
      context.RN$AppRegistry.runApplication('main', { rootTag, initialProps: {}, fabric: true });
    },
    kill: () => life.abort(),
  };
}
