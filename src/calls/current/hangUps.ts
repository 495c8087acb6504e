/**
 * Remembers the hang-ups and refusals that got no answer, because the device was offline. Until the
 * server knows of them, the other side waits, the user counts as busy, and a refused call rings on.
 */
import { isTransient } from '#/base/errors';
import type { CallRecord } from '#/net/records';

/** The server's own time-out has ended the call by then. */
const URGENT_MS = 90_000;

interface HangUp {
  since: number;
  /** The user never joined the call. */
  isRefusal: boolean;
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

export function sendHangUp(
  callId: string,
  send: HangUp['send'],
  { isRefusal = false } = {},
): Promise<CallRecord> {
  const hangUp = { since: Date.now(), isRefusal, send };
  unsent.set(callId, hangUp);
  return deliver(callId, hangUp);
}

const isUrgent = ({ since }: HangUp) => Date.now() - since < URGENT_MS;

export const hasUrgentHangUp = (): boolean => [...unsent.values()].some(isUrgent);

/**
 * Whether the server only shows this call because it doesn't know yet that the user hung up. A group
 * call can also ring anew for somebody who has left it, or who refused it a while ago.
 */
export function isHangUpUnsent({ id, group }: CallRecord, isInCall: boolean): boolean {
  const hangUp = unsent.get(id);
  if (!hangUp) return false;
  return !group || isInCall || (hangUp.isRefusal && isUrgent(hangUp));
}

/** Never rejects: what fails again stays unsent. */
export async function repeatHangUps(): Promise<void> {
  await Promise.allSettled([...unsent].map(([callId, hangUp]) => deliver(callId, hangUp)));
}

/** The server has been told of all hang-ups but that of the call that it still shows. */
export function forgetKnownHangUps(activeCallId: string | undefined): void {
  for (const callId of unsent.keys()) if (callId !== activeCallId) unsent.delete(callId);
}

/** The sign-in has ended, so the server would refuse them. */
export const forgetHangUps = (): void => unsent.clear();
