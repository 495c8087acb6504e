/** Turns the stand-ins in `native/` into the modules that one app process finds. */
import { lagged } from '#test/lag';
import { toNative, withExposedClasses } from './expoArguments';
import { type Host, type NativeView, SharedObject, type StandIn } from './standIn';

const files = import.meta.glob<Record<string, unknown>>('../native/*.ts', { eager: true });

const isStandIn = (value: unknown): value is StandIn =>
  typeof (value as Partial<StandIn> | undefined)?.install === 'function';

export type StandInStates = Map<StandIn, unknown>;

export async function createStandInStates(): Promise<StandInStates> {
  const states: StandInStates = new Map();
  for (const one of Object.values(files).flatMap(Object.values).filter(isStandIn)) {
    states.set(one, await one.state?.());
  }
  return states;
}

/** `method` is "Module.method". */
export type RecordCall = (method: string, values: unknown[]) => void;

export function installStandIns(states: StandInStates, host: Host, record: RecordCall) {
  const expo: Record<string, SharedObject> = {};
  const reactNative: Record<string, object> = {};
  const views: Record<string, NativeView> = {};
  for (const [one, state] of states) {
    const parts = one.install(host, state);
    for (const [name, members] of Object.entries(parts.expo ?? {})) {
      // Each module gets its own `SharedObject`, so listeners for the same event name on two
      // modules stay apart.
      const base = Object.assign(new SharedObject(), { ViewPrototypes: {} });
      const exposed = withExposedClasses(members);
      addOnce(expo, name, completeModule(name, exposed, base, record, toNative));
    }
    for (const [name, members] of Object.entries(parts.reactNative ?? {})) {
      // Without this base, a module that defines no constants would answer `getConstants` with the
      // promise that stands in for missing methods, not with an object.
      addOnce(reactNative, name, completeModule(name, members, { getConstants }, record));
    }
    for (const [name, view] of Object.entries(parts.views ?? {})) addOnce(views, name, view);
  }
  return { expo, reactNative, views };
}

const NATIVE_LAG_SHARE = 0.2;
/**
 * A late answer of these would give an order that no phone has: a press through the system's
 * prompt, or a call that connects before it has been described.
 */
const NEVER_LATE = ['ExpoLocalAuthentication', 'WebRTCModule'];

const getConstants = () => ({});

function addOnce<T>(table: Record<string, T>, name: string, value: T) {
  if (name in table) throw new Error(`Two files in test/phone/native define "${name}"`);
  table[name] = value;
}

/**
 * A missing `then` must stay undefined. Otherwise `await` would take the module for a promise and
 * wait forever for a callback. Missing names that start with a capital also read as undefined.
 */
const isMethodName = (key: string | symbol): key is string =>
  typeof key === 'string' && /^[a-z]/.test(key) && key !== 'then';

/** Records every method call, and supplies the methods that the stand-in leaves out. */
function completeModule<Base extends object>(
  name: string,
  members: object,
  base: Base,
  record: RecordCall,
  convert = (value: unknown) => value,
): Base {
  return new Proxy(members, {
    get(_, key) {
      const owner = key in members ? members : base;
      // The owner, not the proxy, is the receiver here and in `apply` below, since the private
      // `#listeners` of `SharedObject` can't be reached through a proxy.
      const value: unknown = Reflect.get(owner, key);
      if (!isMethodName(key) || (key in owner && typeof value !== 'function')) return value;
      return (...given: unknown[]) => {
        const values = given.map(convert);
        // Recorded after conversion and before the call: an Expo method given 'a\0b' is listed
        // with 'a', and a call that throws is listed too.
        record(`${name}.${key}`, values);
        const result = typeof value === 'function' ? value.apply(owner, values) : Promise.resolve();
        // A synchronous result is returned as it is, because the app expects the value itself and
        // not a promise.
        const mayLag = result instanceof Promise && !NEVER_LATE.includes(name);
        return mayLag ? lagged(result, NATIVE_LAG_SHARE) : result;
      };
    },
  }) as Base;
}
