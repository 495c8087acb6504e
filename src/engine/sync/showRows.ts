/** The step of a pass that shows its rows. */
import { markGone } from '#/engine/device/goneHere';
import { awaitsOpening } from '#/engine/device/sealedBacklog';
import type { Engine } from '#/engine/types';
import type { Conversation, KeptMessage } from '#/model/records';
import { devicePreview, isHiddenControl, withLastShown, withoutSealed } from './keptView';
import type { Pass } from './passState';
import { publish } from './publish';

export const isHidden = ({ state }: Engine, last: KeptMessage | undefined) =>
  last !== undefined && (isHiddenControl(last) || state.handledControlIds.has(last.id));

/** The chat as its row shows it: with the newest message that this device can show. */
export function shownChat(engine: Engine, chat: Conversation): Conversation {
  const preview = engine.state.devicePreviews.get(chat.id);
  const marked = markGone(chat, engine.state);
  if (isHidden(engine, chat.last)) return withLastShown(marked, preview);
  return awaitsOpening(engine, chat) ? withoutSealed(marked) : devicePreview(marked, preview);
}

/** The list has not been shown, or only the saved one. */
export const isNewList = ({ run, list }: Pass) => list !== run.lastPublished || !run.live;

export function showRows(pass: Pass): void {
  const { engine, run, list, history } = pass;
  const isOutdated = engine.state.outdated.take('rows');
  if (!isNewList(pass) && !history && !isOutdated) return;
  const shown = list.map((chat) => shownChat(engine, chat));
  publish(engine, run, shown, history);
}
