/**
 * Marks of a chat that show before the server has answered. Of several changes of one mark only the
 * newest takes itself back when it is refused.
 */
import { abortError } from '#/base/errors';
import { createKeyedSerial } from '#/base/serial';
import type { Engine } from '#/engine/types';
import type { ChatRow } from '#/model/records';
import type { SendSession } from '#/net/types';

type Flag = 'pinned' | 'archived' | 'blocked';

interface FlagChange {
  /** The row that shows it; there may be none. */
  chatId: string;
  /** Whom or what the mark belongs to: the chat, or a person. */
  target: string;
  flag: Flag;
  on: boolean;
  send(api: SendSession): Promise<void>;
}

/** One mark, while changes of it are on their way. */
interface Mark {
  newest: FlagChange;
  /** What the server has; nothing when no row shows it. */
  confirmed?: boolean;
}

function withFlag(row: ChatRow, flag: Flag, on: boolean): ChatRow {
  if (Boolean(row[flag]) === on) return row;
  const { [flag]: _, ...rest } = row;
  return on ? { ...rest, [flag]: true } : rest;
}

export function createFlagChanges(engine: Engine): (change: FlagChange) => Promise<void> {
  /** They go with the account's work. */
  const marksOf = new WeakMap<AbortSignal, Map<string, Mark>>();
  /** Two quick changes must not overtake each other on their way. */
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
      return withFlag(row, flag, on);
    });
    try {
      await inTurn(key, () => send(work.api));
      mark.confirmed = on;
      if (isNewest()) engine.countEdit();
    } catch (error) {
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
