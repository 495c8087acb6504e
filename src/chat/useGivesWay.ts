/**
 * An open search and a message being answered or edited don't always fit on the screen together, as
 * on a phone held sideways. Then the one that the user turned to first is hidden.
 */
import { useHasLittleRoom } from '#/ui/frame/KeyboardSafe';
import { useIsWindowLow } from '#/ui/frame/useIsWindowLow';
import { useIsTextLarge } from '#/ui/theme/largeText';
import { useChatState } from './chatContext';

export function useGivesWay(): 'search' | 'composer' | undefined {
  const isSideways = useIsWindowLow();
  const isTextLarge = useIsTextLarge();
  const hasLittleRoom = useHasLittleRoom() || (isSideways && isTextLarge);
  const first = useChatState(({ search, replyTo, editing, isSearchLatest }) => {
    if (!search || !(replyTo || editing)) return undefined;
    return isSearchLatest ? 'composer' : 'search';
  });
  return hasLittleRoom ? first : undefined;
}
