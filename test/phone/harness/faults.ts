/** Collects what fails a journey even though every step succeeded. */
import { Session } from 'node:inspector';
import { BUNDLE_FOLDER, withSourcePositions } from './bundle';

/** Errors that mean a programming mistake or something the phone lacks, whoever catches them. */
const MISTAKES = [
  /^ReferenceError/,
  /^TypeError: .*(is not a (function|constructor)|is not iterable|Cannot (read|set) properties)/,
  /Cannot find native module|TurboModuleRegistry\.getEnforcing/,
  /Creating blobs from/,
  /An Expo module can't take/,
];
/** Feature tests that are meant to throw on the phone. */
const FEATURE_TESTS = [
  /Intl\.PluralRules/, // the app's own, which has a fallback
  /null \(reading 'error'\)/, // a polyfill, while it loads
  /module 'ExpoGo'/, // Expo looks for its development client
  /(reading|setting) '(loglevel.*|cookie)'/, // the logger of the call library looks for browser storage
  /at (localstorage|(Function|createDebug)\.(load|save)) \(/, // and so does WebRTC's
];
/** The room client adds its listener twice when it restarts a camera, and WebRTC ignores that. */
const HARMLESS_WARNING = /has been added already[\s\S]*\.setMediaStreamTrack /;
const STACK_LINES = 6;

export interface Faults {
  report(text: string): void;
  /** Throws the faults reported since the last call, if there are any. */
  throwIfAny(): void;
  stop(): void;
}

export function watchFaults(): Faults {
  const reported = new Set<string>();
  function report(text: string): void {
    if (!HARMLESS_WARNING.test(text)) reported.add(text.split('\n', STACK_LINES).join('\n'));
  }
  return {
    report,
    stop: watchCaughtErrors(report),
    throwIfAny() {
      if (reported.size === 0) return;
      const text = withSourcePositions([...reported].join('\n\n'));
      reported.clear();
      throw new Error(`The app misbehaved on the phone:\n${text}`);
    },
  };
}

/** The app catches most errors, so only the debugger sees all of them. */
function watchCaughtErrors(report: (text: string) => void): () => void {
  const session = new Session();
  session.connect();
  session.on('Debugger.paused', ({ params }) => {
    const stack = (params.data as { description?: string } | undefined)?.description ?? '';
    const matches = (pattern: RegExp) => pattern.test(stack);
    const isMistake = MISTAKES.some(matches) && !FEATURE_TESTS.some(matches);
    if (isMistake && stack.includes(BUNDLE_FOLDER)) report(stack);
  });
  session.post('Debugger.enable');
  session.post('Debugger.setPauseOnExceptions', { state: 'all' });
  return () => session.disconnect();
}
