/** Small steps on the transfer requests that both the sending and the receiving side use. */
import { randomHex, type UserId } from '#/base/ids';
import { t } from '#/i18n/t';
import type { ChatApi, HistorySession, HistoryTransfer } from '#/net/types';

/** The chat client, or its history calls that are already bound to an account. */
export type HistoryClient = Pick<ChatApi, 'historySession'> | HistorySession;

export const historyCalls = (client: HistoryClient, userId: UserId): HistorySession =>
  'historySession' in client ? client.historySession(userId) : client;

export const newHistoryRequestId = () => randomHex(16);

/** The request of another device that nobody has answered yet. */
export const historyOffer = (transfers: readonly HistoryTransfer[]) =>
  transfers.find(({ state, mine }) => state === 'asked' && !mine);

/** The ids of the transfers that this run of the app is sending or has sent. */
export const sentInThisRun = new Set<string>();

export const askingDevice = ({ device }: HistoryTransfer) =>
  device || t('shared.historySend.unknownDevice');

export const endRequest = (
  calls: Pick<HistorySession, 'historyEnd'>,
  id: string,
): Promise<unknown> =>
  calls.historyEnd(id).catch(() => {
    // The server ends unfinished requests by itself after a while.
  });
