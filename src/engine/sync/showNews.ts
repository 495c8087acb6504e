/**
 * The step of a pass that shows what the list brings for other chats, before the open one is read from
 * the server and those that are kept on the device catch up, which can take minutes.
 */
import { needsSync } from '#/engine/device/deviceSync';
import { awaitsOpening } from '#/engine/device/sealedBacklog';
import type { Conversation } from '#/model/records';
import { announceIncoming } from './announceIncoming';
import type { Pass } from './passState';
import { publish } from './publish';
import { isOpenChatSlow } from './readOpenChat';
import { shownChat } from './showRows';

export function showNews(pass: Pass) {
  const { engine, run, list, previous } = pass;
  const { activeId, local } = engine.input;
  const isNews = (chat: Conversation) =>
    chat !== previous.get(chat.id) && !awaitsOpening(engine, chat);
  if (!local || !list.some(isNews)) return;
  const isCatchingUp = list.some((chat) => needsSync(engine, run, chat));
  const isOthersNews = (chat: Conversation) => chat.id !== activeId && isNews(chat);
  if (!isCatchingUp && !(isOpenChatSlow(pass) && list.some(isOthersNews))) return;
  const shown = list.map((chat) => shownChat(engine, chat));
  // Before the first pass has ended, a chat that is opened is shown together with this list.
  if (run.restoredList) run.restoredList = shown;
  // The open chat shows its new messages together, once they are read or stored.
  publish(engine, run, shown, undefined, activeId);
  // Its message is announced when it shows, at the end of the pass, unless that may take minutes.
  announceIncoming(pass, isCatchingUp ? undefined : activeId);
}
