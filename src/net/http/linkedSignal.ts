/**
 * Combines abort signals into one. `close` removes the listeners, so that a long-lived signal such
 * as the account's doesn't accumulate them.
 */
import { abortError } from '#/base/errors';

export interface LinkedSignal {
  readonly signal: AbortSignal;
  abort(reason: unknown): void;
  close(): void;
}

/** Some platforms leave the reason out. */
export const reasonOf = (signal: AbortSignal, message?: string): unknown =>
  signal.reason ?? abortError(message);

export function linkSignals(...sources: (AbortSignal | undefined)[]): LinkedSignal {
  const controller = new AbortController();
  const links: [source: AbortSignal, listener: () => void][] = [];
  const close = () => {
    for (const [source, listener] of links) source.removeEventListener('abort', listener);
  };
  for (const source of sources) {
    if (!source) continue;
    const listener = () => controller.abort(reasonOf(source));
    if (source.aborted) {
      listener();
      break;
    }
    source.addEventListener('abort', listener, { once: true });
    links.push([source, listener]);
  }
  return { signal: controller.signal, abort: (reason) => controller.abort(reason), close };
}

export function abortedSignal(reason: unknown): AbortSignal {
  const controller = new AbortController();
  controller.abort(reason);
  return controller.signal;
}
