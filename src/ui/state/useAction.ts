/**
 * Runs what a button starts, one task at a time, and holds its busy state and error text.
 * A result that arrives after `reset`, or after the component has gone, is dropped.
 */
import { useEffect, useState } from 'react';
import { isAbortError } from '#/base/errors';
import { createStore, useStore } from '#/base/store';
import { saveFailedText } from '#/model/chats/saveFailedText';

interface ActionState {
  busy: boolean;
  /** The `key` of the running task. */
  busyKey?: string;
  error?: string;
}

interface RunOptions<V> {
  /** Tells which of several buttons or rows is busy. */
  key?: string;
  /** Not called for a dropped result. */
  onDone?(value: V): void;
  /** A text replaces the default "could not be saved"; a function decides for every error. */
  errorText?: string | ((error: unknown) => string | undefined);
}

const IDLE: ActionState = { busy: false };

function textOf(error: unknown, errorText: RunOptions<unknown>['errorText']) {
  if (isAbortError(error)) return undefined;
  return typeof errorText === 'function' ? errorText(error) : saveFailedText(error, errorText);
}

export function createAction() {
  const state = createStore(IDLE);
  let running: AbortController | undefined;

  function finish(next: ActionState) {
    running = undefined;
    state.set(next);
  }

  /** Resolves to whether the task succeeded and still counts. `signal` aborts when it is dropped. */
  async function run<V>(
    task: (signal: AbortSignal) => Promise<V>,
    { key, onDone, errorText }: RunOptions<V> = {},
  ): Promise<boolean> {
    if (running) return false;
    running = new AbortController();
    const { signal } = running;
    state.set({ busy: true, busyKey: key });
    let value: V;
    try {
      value = await task(signal);
    } catch (error) {
      if (!signal.aborted) finish({ busy: false, error: textOf(error, errorText) });
      return false;
    }
    if (signal.aborted) return false;
    finish(IDLE);
    onDone?.(value);
    return true;
  }

  return {
    state,
    run,
    /** Shows a validation error, or clears the error. */
    setError: (error?: string) =>
      state.change((now) => (now.error === error ? now : { ...now, error })),
    reset() {
      running?.abort();
      finish(IDLE);
    },
  };
}

export type Action = ActionState & Omit<ReturnType<typeof createAction>, 'state'>;

export function useAction(): Action {
  const [{ state, run, setError, reset }] = useState(createAction);
  useEffect(() => reset, [reset]);
  return { ...useStore(state), run, setError, reset };
}
