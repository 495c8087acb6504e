/**
 * How thoroughly this device erases: the user's choice, one for all accounts, read from the
 * secure store once. Until it has been read nothing is overwritten.
 */
import { useEffect } from 'react';
import { createSerial } from '#/base/serial';
import { createStore, useStore } from '#/base/store';
import { secureStore } from '#/platform/secureStore';
import type { EraseOptions } from './types';

const ENTRY = 'qm-erase';

const options = createStore<EraseOptions>({ keys: false, overwrite: false });
let reading: Promise<EraseOptions> | null = null;
/**
 * Reads and writes are serialised, or a slow read could overwrite a new choice with the old one.
 */
const inTurn = createSerial();

async function read(): Promise<EraseOptions> {
  const text = await secureStore.get(ENTRY);
  if (text) options.set({ keys: text.includes('keys'), overwrite: text.includes('overwrite') });
  return options.get();
}

export function loadEraseOptions(): Promise<EraseOptions> {
  reading ??= inTurn(read).catch((error) => {
    reading = null;
    throw error;
  });
  return reading;
}

export const setEraseOptions = ({ keys, overwrite }: EraseOptions): Promise<void> =>
  inTurn(async () => {
    await secureStore.set(ENTRY, [keys && 'keys', overwrite && 'overwrite'].filter(Boolean).join());
    options.set({ keys, overwrite });
    reading = Promise.resolve(options.get());
  });

export const eraseOptions = options.get;

export function useEraseOptions(): EraseOptions {
  useEffect(() => {
    // If the read fails, the defaults are shown and the next use reads again.
    loadEraseOptions().catch(() => {});
  }, []);
  return useStore(options);
}
