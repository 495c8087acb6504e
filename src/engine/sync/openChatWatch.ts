/**
 * Notices that the open chat dropped off the list, so that the shell closes it and says why.
 * A chat that was never live (a demo, or one opened before the list came) is not closed.
 */
import type { ChatId } from '#/base/ids';
import type { ChatRow } from '#/model/records';

export interface OpenChatWatch {
  wasLive: boolean;
  /** The open chat that vanished, until it is back. */
  goneId?: ChatId;
  /** Close the open chat now. */
  close: boolean;
}

export function watchOpenChat(
  previous: Pick<OpenChatWatch, 'wasLive' | 'goneId'>,
  openId: ChatId | undefined,
  rows: readonly ChatRow[],
  signedIn: boolean,
): OpenChatWatch {
  const back = rows.some((row) => row.id === previous.goneId);
  const goneId = back ? undefined : previous.goneId;
  if (!openId) return { wasLive: false, goneId, close: false };
  const row = rows.find(({ id }) => id === openId);
  if (row) return { wasLive: row.live === true, goneId, close: false };
  if (previous.wasLive && signedIn) return { wasLive: false, goneId: openId, close: true };
  return { wasLive: previous.wasLive, goneId, close: false };
}
