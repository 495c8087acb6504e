/** Shows a stored message that has changed: in the history cache, the preview and the chat's row. */
import type { ChatId } from '#/base/ids';
import { reactionsShown } from '#/model/messages/messageRow';
import type { KeptMessage } from '#/model/records';
import { withReplaced } from './history/historyPaging';
import { inMessage } from './sync/unansweredChanges';
import type { Engine } from './types';

/**
 * A chat without a history cache gets none here.
 */
export function showStored(engine: Engine, chatId: ChatId, message: KeptMessage): void {
  const { state, input } = engine;
  const cache = state.historyPages.get(chatId);
  if (cache) state.historyPages.set(chatId, withReplaced(cache, new Map([[message.id, message]])));
  // The preview is swapped only if it is this very message. A change to an older message must not
  // push a newer preview out of the row.
  if (state.devicePreviews.get(chatId)?.id === message.id) {
    state.devicePreviews.set(chatId, message);
  }
  state.outdated.historyChanged(chatId);
  const reactions = reactionsShown(message, input.meId);
  const change = inMessage(message.id, (row) => ({ ...row, reactions }));
  // The store already holds the new reactions, so the change is marked as answered at once.
  engine.showChange(`${message.id}/reactions`, chatId, change).answered();
  state.outdated.rowsChanged();
}
