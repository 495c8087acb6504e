/**
 * Remembers the hang-ups that got no answer, because the device was offline. Until the server knows
 * of them, the other side waits for somebody who has left, and the user counts as busy.
 */
import { isTransient } from '#/base/errors';
import type { CallRecord } from '#/net/records';

/** The server's own time-out has ended the call by then. */
const URGENT_MS = 90_000;

interface HangUp {
  since: number;
  send(): Promise<CallRecord>;
}

/** By call id. */
const unsent = new Map<string, HangUp>();

async function deliver(callId: string, { send }: HangUp): Promise<CallRecord> {
  try {
    const record = await send();
    unsent.delete(callId);
    return record;
  } catch (error) {
    if (!isTransient(error)) unsent.delete(callId);
    throw error;
  }
}

export function sendHangUp(callId: string, send: HangUp['send']): Promise<CallRecord> {
  const hangUp = { since: Date.now(), send };
  unsent.set(callId, hangUp);
  return deliver(callId, hangUp);
}

export const isHangUpUnsent = (callId: string): boolean => unsent.has(callId);

export const hasUrgentHangUp = (): boolean =>
  [...unsent.values()].some(({ since }) => Date.now() - since < URGENT_MS);

/** Never rejects: what fails again stays unsent. */
export async function repeatHangUps(): Promise<void> {
  await Promise.allSettled([...unsent].map(([callId, hangUp]) => deliver(callId, hangUp)));
}

/** The sign-in has ended, so the server would refuse them. */
export const forgetHangUps = (): void => unsent.clear();
