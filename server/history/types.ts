/** Encrypted history on its way to another device of an account, or to a new group member. */
import type { Bytes } from '../types';

export const DAY_MS = 86_400_000;

export interface Transfer {
  id: string;
  userId: string;
  requestId?: string;
  state: 'asked' | 'uploading' | 'ready' | 'done' | 'cancelled';
  askedBy: { deviceId: string; label: string };
  senderDeviceId?: string;
  /** Emptied when the transfer ends. */
  parts: Bytes[];
  expiresAt: number;
}

export interface Share {
  id: string;
  chatId: string;
  from: { userId: string; deviceId: string };
  toUserId: string;
  count: number;
  /** Absent once the share was taken or declined. The record stays for the daily limit. */
  content?: { payload: string; keysByDevice: Map<string, string> };
  createdAt: number;
  expiresAt: number;
}

export interface HistoryState {
  transfers: Map<string, Transfer>;
  shares: Map<string, Share>;
}

/** Deletes the expired records and returns the others, oldest first. */
export function unexpired<Item extends { expiresAt: number }>(all: Map<string, Item>, now: number) {
  for (const [id, { expiresAt }] of all) if (expiresAt <= now) all.delete(id);
  return [...all.values()];
}
