/**
 * Whether bars that can wait have room beside the messages. They have none on a phone held sideways
 * while its keyboard is open, or while it shows a search or the message being answered.
 */
import { useHasRoomForFieldOnly } from '#/ui/frame/KeyboardSafe';
import { useIsWindowLow } from '#/ui/frame/useIsWindowLow';
import { useChatState } from './chatContext';

export function useHasRoomForBars(): boolean {
  const hasRoomForFieldOnly = useHasRoomForFieldOnly();
  const isSideways = useIsWindowLow();
  const isBusy = useChatState(({ replyTo, editing, search }) =>
    Boolean(replyTo || editing || search),
  );
  return !hasRoomForFieldOnly && !(isSideways && isBusy);
}
