/**
 * The step of a pass that shows what the list brings for other chats, before those that are kept on the
 * device catch up, which can take minutes.
 */
import { needsSync } from '#/engine/device/deviceSync';
import { awaitsOpening } from '#/engine/device/sealedBacklog';
import type { Conversation } from '#/model/records';
import { announceIncoming } from './announceIncoming';
import type { Pass } from './passState';
import { publish } from './publish';
import { shownChat } from './showRows';

export function showNews(pass: Pass) {
  const { engine, run, list, previous } = pass;
  const isNews = (chat: Conversation) =>
    chat !== previous.get(chat.id) && !awaitsOpening(engine, chat);
  const isSlow = (chat: Conversation) => needsSync(engine, run, chat);
  if (!engine.input.local || !list.some(isNews) || !list.some(isSlow)) return;
  const shown = list.map((chat) => shownChat(engine, chat));
  // Before the first pass has ended, a chat that is opened is shown together with this list.
  if (run.restoredList) run.restoredList = shown;
  // The open chat shows its new messages together, once they are read or stored.
  publish(engine, run, shown, undefined, engine.input.activeId);
  announceIncoming(pass);
}
