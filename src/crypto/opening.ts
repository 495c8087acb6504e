/**
 * Decrypts one message from one device, or throws an error with the exact reason. A session only
 * changes when decryption succeeds.
 */
import { parseRecord } from '#/base/json';
import type { GiveWay } from '#/base/screenTurns';
import { fromUtf8, publicKeyFromB64 } from './bytes';
import { type DeviceKeys, identityOf, otpOf, saveDeviceKeys, spkOf } from './deviceKeys';
import { E2EEError } from './E2EEError';
import {
  clearFailures,
  dropSession,
  failures,
  loadPrevious,
  loadSession,
  remember,
  retire,
  saveFailures,
  savePrevious,
  saveSession,
  trust,
} from './peers';
import { type SealedBody, type SentStart, Session } from './Session';
import type { DeviceRef, KeyValues } from './types';

/** Failures in a row after which a session is no longer used. */
const MAX_OPEN_FAILURES = 3;

export interface OpeningContext {
  keys: KeyValues;
  device: DeviceRef;
  /** This is a retry, so a failure is not counted or stored. */
  again: boolean;
  /** Called before each attempt, because a forged message can make every one of them slow. */
  giveWay: GiveWay;
  deviceKeys(keys: KeyValues): Promise<DeviceKeys>;
  /** Called when a peer used a prekey whose private key this device no longer has. */
  prekeysUnusable(keys: KeyValues): Promise<void>;
}

type First = SealedBody & { pre: SentStart };

const unopened = (device: DeviceRef, reason = 'this message could not be decrypted') =>
  new E2EEError('undecryptable', reason, device);

const repeated = (device: DeviceRef) =>
  new E2EEError('undecryptable', 'this message could not be decrypted', device, true);

function parseBody(text: string): SealedBody {
  const body: Partial<Record<keyof SealedBody, unknown>> | undefined = parseRecord(text);
  if (body?.v !== 1 || typeof body.h !== 'string' || typeof body.c !== 'string') {
    throw new E2EEError('bad_message', 'not a sealed message');
  }
  return body as SealedBody;
}

function startedBy(session: Session, body: SealedBody): boolean {
  try {
    return session.isFirstMessageOf(body);
  } catch {
    return true;
  }
}

/**
 * Returns null when the body doesn't belong to this session. A body with the session's own key
 * agreement does, so if it fails, no other session is tried and no new one is started.
 */
function tryOpen(session: Session, body: SealedBody, device: DeviceRef): Uint8Array | null {
  try {
    return session.decrypt(body);
  } catch {
    if (!startedBy(session, body)) return null;
    const isRepeat = session.alreadyOpened(body) || session.hasLeftChainOf(body);
    throw isRepeat ? repeated(device) : unopened(device);
  }
}

export async function openBody(context: OpeningContext, text: string): Promise<string> {
  const { keys, device, giveWay } = context;
  const body = parseBody(text);
  await giveWay();
  const current = await loadSession(keys, device);
  const plain = current && tryOpen(current, body, device);
  if (plain) {
    await saveSession(keys, device, current);
    await clearFailures(keys, device);
    return fromUtf8(plain);
  }
  const previous = await loadPrevious(keys, device);
  for (const session of previous) {
    await giveWay();
    const opened = tryOpen(session, body, device);
    if (!opened) continue;
    const others = previous.filter((other) => other !== session);
    await savePrevious(keys, device, current ? [current, ...others] : others);
    await saveSession(keys, device, session);
    await clearFailures(keys, device);
    return fromUtf8(opened);
  }
  if (body.pre) return openFirst(context, body as First, current);
  throw await followUpFailure(context, body, current, previous);
}

async function followUpFailure(
  { keys, device, again }: OpeningContext,
  body: SealedBody,
  current: Session | null,
  previous: Session[],
): Promise<E2EEError> {
  if (!current) return new E2EEError('no_session', 'no session with this device', device);
  if ([current, ...previous].some((session) => session.alreadyOpened(body))) {
    return repeated(device);
  }
  if (again) return unopened(device);
  const count = (await failures(keys, device)) + 1;
  if (count < MAX_OPEN_FAILURES) {
    await saveFailures(keys, device, count);
  } else {
    await retire(keys, device, current);
    await dropSession(keys, device);
    await clearFailures(keys, device);
  }
  return unopened(device);
}

/** Decrypts a message with which the other device starts a new session. */
async function openFirst(
  { keys, device, again, deviceKeys, prekeysUnusable }: OpeningContext,
  body: First,
  current: Session | null,
): Promise<string> {
  const { spkId, opkId } = body.pre;
  const own = await deviceKeys(keys);
  const prekeyGone = async (reason?: string) => {
    if (!again) await prekeysUnusable(keys);
    return unopened(device, reason);
  };
  const spk = own.spks.find(({ id }) => id === spkId);
  if (!spk) throw await prekeyGone('the signed prekey this message names is gone');
  const otp = own.otps.find(({ id }) => id === opkId);
  if (opkId !== undefined && !otp) {
    throw await prekeyGone('the one-time prekey this message names was already used');
  }
  await trust(keys, device, identityKeyOf(body, device));

  const accepted = accept(own, spk, otp, body);
  if (!accepted) throw otp ? await prekeyGone() : unopened(device);
  if (otp) {
    await saveDeviceKeys(keys, { ...own, otps: own.otps.filter((other) => other !== otp) });
  }
  if (current) await retire(keys, device, current);
  await saveSession(keys, device, accepted.session);
  await remember(keys, device);
  return fromUtf8(accepted.plaintext);
}

function identityKeyOf(body: First, device: DeviceRef): Uint8Array {
  try {
    return publicKeyFromB64(body.pre.ik);
  } catch {
    throw unopened(device);
  }
}

function accept(
  own: DeviceKeys,
  spk: DeviceKeys['spks'][number],
  otp: DeviceKeys['otps'][number] | undefined,
  body: First,
) {
  try {
    return Session.accept(identityOf(own), spkOf(spk), otp && otpOf(otp), body);
  } catch {
    return null;
  }
}
