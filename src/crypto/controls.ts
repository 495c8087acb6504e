/**
 * Hidden control messages: reactions in encrypted chats, and reports of messages that did not
 * open. They come from other devices, so decoding checks every field and drops the rest.
 */
import { parseRecord } from '#/base/json';
import type { ControlMessage } from './types';

export const CONTROL_MARKER = '\u0001qm-ctl:';
/** Message ids in one report. */
export const REPORT_MAX_IDS = 50;

const ID_MAX = 64;
const EMOJI_MAX = 32;

export const encodeControl = (control: ControlMessage): string =>
  CONTROL_MARKER + JSON.stringify(control);

const isId = (value: unknown): value is string =>
  typeof value === 'string' && value.length >= 1 && value.length <= ID_MAX;

const isShortMark = (value: unknown): value is string =>
  typeof value === 'string' &&
  value.length >= 1 &&
  value.length <= EMOJI_MAX &&
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must not get in.
  !/[\u0000-\u0020\u007f]/.test(value);

/**
 * Whether this may be added as a reaction. Removal accepts any short string, so that old reactions
 * can be removed.
 */
export const validEmoji = (value: unknown): value is string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the range is ASCII.
  isShortMark(value) && /[^\u0000-\u007f]/.test(value);

export function decodeControl(body: string): ControlMessage | null {
  if (!body.startsWith(CONTROL_MARKER)) return null;
  const value = parseRecord(body.slice(CONTROL_MARKER.length));
  if (value?.t === 'react') {
    const { id, seq, emoji, on } = value;
    if (!isId(id) || typeof on !== 'boolean') return null;
    if (!Number.isInteger(seq) || (seq as number) < 1) return null;
    if (on ? !validEmoji(emoji) : !isShortMark(emoji)) return null;
    return { t: 'react', id, seq: seq as number, emoji: emoji as string, on };
  }
  if (value?.t === 'unopened' && Array.isArray(value.ids)) {
    return { t: 'unopened', ids: value.ids.filter(isId).slice(0, REPORT_MAX_IDS) };
  }
  return null;
}

interface ReceivedRow {
  silent?: boolean;
  enc?: boolean;
  secure?: boolean;
  body: string;
  sealed?: string;
  deleted?: boolean;
}

/** A silent message without a copy for this device: hidden like a control message. */
export const unseenControl = (row: ReceivedRow): boolean =>
  !!row.silent && !!row.enc && !row.secure && !row.body && !row.sealed && !row.deleted;
