/** Shows a stored message that has changed: in the history cache, the preview and the chat's row. */
import type { ChatId, UserId } from '#/base/ids';
import type { KeptMessage } from '#/model/records';
import { withReplaced } from './history/historyPaging';
import type { Engine } from './types';

/** Rows call the signed-in user "me". */
function rowReactions(reactions: Record<string, UserId[]>, meId?: UserId) {
  const asShown = (id: UserId) => (id === meId ? 'me' : id);
  return Object.fromEntries(
    Object.entries(reactions).map(([emoji, users]) => [emoji, users.map(asShown)]),
  );
}

export function showStored(engine: Engine, chatId: ChatId, message: KeptMessage): void {
  const { state, input } = engine;
  const cache = state.historyPages.get(chatId);
  if (cache) state.historyPages.set(chatId, withReplaced(cache, new Map([[message.id, message]])));
  if (state.devicePreviews.get(chatId)?.id === message.id) {
    state.devicePreviews.set(chatId, message);
  }
  state.outdated.historyChanged(chatId);
  const reactions = message.reactions && rowReactions(message.reactions, input.meId);
  engine.changeMessage(chatId, message.id, ({ reactions: _, ...row }) => ({
    ...row,
    ...(reactions && { reactions }),
  }));
  state.outdated.rowsChanged();
}
