/** Creates a JavaScript context with the built-ins of Hermes, the phone's engine. */
import { type Context, createContext, runInContext } from 'node:vm';

/** What V8 has and Hermes lacks, by the expression that gives its owner. */
const MISSING: Record<string, string> = {
  globalThis: 'console WebAssembly SharedArrayBuffer Atomics FinalizationRegistry Iterator',
  Array: 'fromAsync',
  'Array.prototype': 'toSorted',
  Object: 'groupBy',
  Map: 'groupBy',
  'Object.getPrototypeOf(Int8Array).prototype': 'toSorted toReversed with',
  'Object.getPrototypeOf(Object.getPrototypeOf([].values()))':
    'map filter take drop flatMap reduce toArray forEach some every find',
  Intl: 'PluralRules Segmenter RelativeTimeFormat ListFormat DisplayNames Locale DurationFormat supportedValuesOf',
  'Intl.DateTimeFormat.prototype': 'formatRange formatRangeToParts',
  'Intl.NumberFormat.prototype': 'formatRange formatRangeToParts',
};

export function createHermesContext(globals: object): Context {
  const context = createContext({
    HermesInternal: { hasPromise: () => true },
    TextEncoder,
    atob,
    btoa,
    // Shared with the test, or `instanceof` would fail on bytes that a stand-in returns.
    ArrayBuffer,
    Uint8Array,
    DataView,
    ...globals,
  });
  for (const [owner, names] of Object.entries(MISSING)) {
    for (const name of names.split(' ')) runInContext(`delete ${owner}.${name}`, context);
  }
  return context;
}
