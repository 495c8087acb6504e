/** Collects the digits of a PIN and hands them over once complete. Afterwards it is empty again. */
import { useRef, useState } from 'react';
import { createStore, useStore } from '#/base/store';
import { PIN_LENGTH } from '#/lock/pin';

/** Hashing blocks the thread, so the last dot is drawn first. */
const DRAW_MS = 80;

/** `onComplete` must show its own failures. */
export function useDigits(onComplete: (pin: string) => Promise<void>) {
  // A store, because two quick presses can arrive before the next render.
  const [digits] = useState(() => createStore(''));
  const value = useStore(digits);
  const latest = useRef(onComplete);
  latest.current = onComplete;
  const isFull = () => digits.get().length === PIN_LENGTH;
  const handOver = () => latest.current(digits.get()).finally(() => digits.set(''));

  return {
    value,
    busy: value.length === PIN_LENGTH,
    add(digit: string) {
      if (isFull()) return;
      digits.set(digits.get() + digit);
      if (isFull()) setTimeout(handOver, DRAW_MS);
    },
    remove() {
      if (!isFull()) digits.set(digits.get().slice(0, -1));
    },
  };
}
