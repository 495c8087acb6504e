/**
 * Loads older pages for a jump or a search whose message isn't loaded yet, and shows that it does.
 * A newer one replaces the one before.
 */
import { patch } from '#/base/store';
import type { ChatStore } from '#/chat/chatState';
import type { ChatScreenProps } from '#/chat/types';
import { t } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { toast } from '#/ui/overlays/toast';

export type OlderSeek = (
  isWanted: () => boolean,
  isEnough: (chat: ChatRow) => boolean,
) => Promise<boolean>;

/** Resolves to whether the caller may go on: the search is still wanted, and no page has failed. */
export function createOlderSeek(
  state: ChatStore,
  props: () => Pick<ChatScreenProps, 'onLoadUntil'>,
): OlderSeek {
  let latest = 0;
  return async (isWanted, isEnough) => {
    latest += 1;
    const own = latest;
    const isCurrent = () => own === latest && isWanted();
    patch(state, { isSeeking: true });
    const isRead = await props().onLoadUntil((chat) => !isCurrent() || isEnough(chat));
    if (own === latest) patch(state, { isSeeking: false });
    if (!isRead && isCurrent()) toast(t('mob.common.loadFailed'));
    return isRead && isCurrent();
  };
}
