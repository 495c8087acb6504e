/**
 * Messages that did not open and wait to be reported to their senders. A device is covered by at
 * most one report in ten minutes, also when that report failed: each starts new sessions.
 */
import type { ChatId, MessageId, UserId } from '#/base/ids';
import { isWaiting, waitFor } from '#/base/wait';
import { REPORT_MAX_IDS } from './controls';
import { E2EEError } from './E2EEError';
import type { DeviceRef, UnopenedBatch } from './types';

/** Least time between two reports to one device, in ms. */
export const REPORT_GAP = 600_000;

/** The device whose session is broken, if that is why the message did not open. */
const lostDevice = (error: unknown): DeviceRef | undefined =>
  error instanceof E2EEError &&
  (error.code === 'undecryptable' || error.code === 'no_session') &&
  !error.repeat
    ? error.device
    : undefined;

/** Whether the sender should be told about this decryption failure. */
export function reportable(error: unknown, ownUserId: UserId): boolean {
  const device = lostDevice(error);
  return device !== undefined && device.userId !== ownUserId;
}

/**
 * Whether another device of this user has to renew its session. It does so when it gets a report,
 * which marks no message, because nobody reports to himself.
 */
export const needsRenewal = (error: unknown, ownUserId: UserId): boolean =>
  lostDevice(error)?.userId === ownUserId;

/** The reason that is stored with an undecryptable message. */
export const lockReason = (error: E2EEError): string => (error.repeat ? 'repeat' : error.code);

const deviceKey = ({ userId, deviceId }: DeviceRef) => `${userId}/${deviceId}`;

export class UnopenedReports {
  /** Message id to sending device, by chat, in the order noted. */
  private readonly pending = new Map<ChatId, Map<MessageId, DeviceRef>>();
  /** When each device was last covered. */
  private readonly last = new Map<string, number>();

  constructor(
    private readonly now: () => number = Date.now,
    private readonly gap = REPORT_GAP,
  ) {}

  note(chatId: ChatId, messageId: MessageId, device: DeviceRef) {
    const waiting = this.pending.get(chatId) ?? new Map<MessageId, DeviceRef>();
    this.pending.set(chatId, waiting.set(messageId, device));
  }

  has(chatId: ChatId): boolean {
    return this.pending.has(chatId);
  }

  drop(chatId: ChatId, ids: Iterable<MessageId>) {
    const waiting = this.pending.get(chatId);
    if (!waiting) return;
    for (const id of ids) waiting.delete(id);
    if (waiting.size === 0) this.pending.delete(chatId);
  }

  private isPaused(at: number | undefined): boolean {
    return at !== undefined && isWaiting(waitFor(this.gap, at), this.now());
  }

  take(chatId: ChatId): UnopenedBatch | null {
    const now = this.now();
    const fresh = new Map<string, DeviceRef>();
    const from: UnopenedBatch['from'] = [];
    for (const [id, device] of this.pending.get(chatId) ?? []) {
      if (from.length === REPORT_MAX_IDS) break;
      const key = deviceKey(device);
      if (!fresh.has(key) && this.isPaused(this.last.get(key))) continue;
      fresh.set(key, device);
      from.push([id, device]);
    }
    if (from.length === 0) return null;
    const ids = from.map(([id]) => id);
    this.drop(chatId, ids);
    for (const key of fresh.keys()) this.last.set(key, now);
    return { ids, fresh: [...fresh.values()], from };
  }

  /** Puts a batch back whose report was not sent. */
  restore(chatId: ChatId, batch: UnopenedBatch) {
    for (const [id, device] of batch.from) this.note(chatId, id, device);
  }

  pauses(): [device: string, at: number][] {
    return [...this.last].filter(([, at]) => this.isPaused(at));
  }

  resume(pairs: Iterable<readonly unknown[]>) {
    for (const [key, at] of pairs) {
      if (typeof key !== 'string' || typeof at !== 'number') continue;
      this.last.set(key, Math.max(at, this.last.get(key) ?? at));
    }
  }

  clear() {
    this.pending.clear();
    this.last.clear();
  }
}
