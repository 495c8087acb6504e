/**
 * The step of a pass that shows its rows. If the user changed something during the pass, they are
 * left to the next pass, which follows at once.
 */
import { markGone } from '#/engine/device/goneHere';
import type { Engine } from '#/engine/types';
import type { Conversation, KeptMessage } from '#/model/records';
import { devicePreview, isHiddenControl, withLastShown } from './keptView';
import type { Pass } from './passState';
import { publish } from './publish';

const AFTER_EDIT_MS = 300;

export const isHidden = ({ state }: Engine, last: KeptMessage | undefined) =>
  last !== undefined && (isHiddenControl(last) || state.handledControlIds.has(last.id));

/** The chat as its row shows it: with the newest message that this device can show. */
export function shownChat(engine: Engine, chat: Conversation): Conversation {
  const preview = engine.state.devicePreviews.get(chat.id);
  const marked = markGone(chat, engine.state);
  return isHidden(engine, chat.last)
    ? withLastShown(marked, preview)
    : devicePreview(marked, preview);
}

/** The list has not been shown, or only the saved one. */
export const isNewList = ({ run, list }: Pass) => list !== run.lastPublished || !run.live;

function lacksEdit({ engine, run, editsAtStart }: Pass): boolean {
  // The first pass always replaces the saved list, because whatever it read is newer.
  const isOverSaved = !run.live && run.restoredList !== undefined;
  return !isOverSaved && engine.state.outdated.edits !== editsAtStart;
}

/** Publishing data that was read before the user's change would briefly undo that change. */
function leaveForNextPass(pass: Pass) {
  if (pass.forced || pass.removedChanged) pass.engine.state.outdated.rowsChanged();
  pass.run.lastPublished = undefined;
  pass.nextInMs = AFTER_EDIT_MS;
}

export function showRows(pass: Pass): void {
  const { engine, run, list, history } = pass;
  const { outdated } = engine.state;
  const isOutdated = lacksEdit(pass);
  // It may lack the edit too, so the next pass reads it again.
  if (isOutdated && history) outdated.historyChanged(history.id);
  if (outdated.skipRows(isOutdated)) {
    leaveForNextPass(pass);
    return;
  }
  // If the server refused a local change, the list is unchanged but the row must be restored.
  const isEdited = pass.isWholeRead && outdated.edits !== run.editsShown;
  if (!isNewList(pass) && !isEdited && !history && !pass.forced && !pass.removedChanged) return;
  const shown = list.map((chat) => shownChat(engine, chat));
  publish(engine, run, shown, history);
  run.editsShown = pass.editsAtStart;
}
