/**
 * The notice that a chat shows about an encryption failure. A changed key is more serious, so it
 * replaces "unreadable" and is never replaced by it.
 */
import type { ChatId } from '#/base/ids';
import type { E2EEErrorCode } from './E2EEError';
import type { E2eeNotice, E2eeNotices } from './types';

export function noteE2eeError(
  notices: E2eeNotices,
  chatId: ChatId,
  code: E2EEErrorCode,
): E2eeNotices {
  const kind = code === 'key_changed' ? 'key_changed' : 'unreadable';
  const present = notices.get(chatId)?.kind;
  if (present === kind || present === 'key_changed') return notices;
  return new Map(notices).set(chatId, { kind });
}

export function dismissE2eeNotice(notices: E2eeNotices, chatId: ChatId): E2eeNotices {
  const notice = notices.get(chatId);
  if (!notice || notice.dismissed) return notices;
  return new Map(notices).set(chatId, { ...notice, dismissed: true });
}

/** Unlike a dismissed notice, a removed one shows again at the next failure. */
export function removeE2eeNotice(notices: E2eeNotices, chatId: ChatId): E2eeNotices {
  return new Map([...notices].filter(([id]) => id !== chatId));
}

export function e2eeNoticeShown(notices: E2eeNotices, chatId: ChatId): E2eeNotice['kind'] | null {
  const notice = notices.get(chatId);
  return notice && !notice.dismissed ? notice.kind : null;
}
