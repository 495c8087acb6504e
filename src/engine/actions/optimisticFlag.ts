/**
 * Chat flags that are shown before the server has answered. When several changes of one flag
 * overlap, only a failure of the newest one reverts the row.
 */
import { abortError } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { createKeyedSerial } from '#/base/serial';
import type { Engine } from '#/engine/types';
import type { ChatRow } from '#/model/records';
import type { SendSession } from '#/net/types';

type Flag = 'pinned' | 'archived' | 'muted' | 'blocked';

interface FlagChange {
  /** The chat whose row shows the flag. The row may not exist. */
  chatId: ChatId;
  /** The id of the chat or the user that the flag belongs to. */
  target: string;
  flag: Flag;
  on: boolean;
  send(api: SendSession): Promise<void>;
}

/** The state of one flag while changes of it are in flight. */
interface Mark {
  newest: FlagChange;
  /** The server's value; undefined if no row shows the flag. */
  confirmed?: boolean;
}

function withFlag(row: ChatRow, flag: Flag, on: boolean): ChatRow {
  if (Boolean(row[flag]) === on) return row;
  const { [flag]: _, ...rest } = row;
  return on ? { ...rest, [flag]: true } : rest;
}

export function createFlagChanges(engine: Engine): (change: FlagChange) => Promise<void> {
  /** Keyed by the work's signal, so that they are dropped when the account changes. */
  const marksOf = new WeakMap<AbortSignal, Map<string, Mark>>();
  /** Requests for one flag run one at a time, so that the last change wins. */
  const inTurn = createKeyedSerial();

  return async (change) => {
    const { chatId, target, flag, on, send } = change;
    const work = engine.captureAccountWork();
    if (!work) throw abortError('setting cancelled');
    const marks = marksOf.get(work.signal) ?? new Map<string, Mark>();
    marksOf.set(work.signal, marks);
    const key = `${target}/${flag}`;
    const running = marks.get(key);
    const mark = running ?? { newest: change };
    mark.newest = change;
    marks.set(key, mark);
    const isNewest = () => work.valid() && mark.newest === change;
    engine.changeChat(chatId, (row) => {
      if (!running) mark.confirmed = Boolean(row[flag]);
      return row;
    });
    const shown = engine.showChange(key, chatId, (row) => withFlag(row, flag, on));
    try {
      await inTurn(key, () => send(work.api));
      mark.confirmed = on;
      shown.answered();
    } catch (error) {
      shown.drop();
      // Another device may have changed the flag since, in a list that a pass has read already.
      engine.state.outdated.rowsChanged();
      if (isNewest()) {
        const { confirmed } = mark;
        engine.changeChat(chatId, (row) =>
          confirmed === undefined ? row : withFlag(row, flag, confirmed),
        );
      }
      throw error;
    } finally {
      if (isNewest()) engine.kickPass();
      if (mark.newest === change) marks.delete(key);
    }
  };
}
