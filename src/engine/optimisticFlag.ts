/**
 * Marks of a chat that show before the server has answered. Of several changes of one mark only the
 * newest takes itself back when it is refused.
 */
import { abortError } from '../base/errors';
import { createKeyedSerial } from '../base/serial';
import type { ChatRow } from '../model/records';
import type { SendSession } from '../net/types';
import type { Engine } from './types';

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

function withFlag(row: ChatRow, flag: Flag, on: boolean): ChatRow {
  if (Boolean(row[flag]) === on) return row;
  const { [flag]: _, ...rest } = row;
  return on ? { ...rest, [flag]: true } : rest;
}

export function createFlagChanges(engine: Engine): (change: FlagChange) => Promise<void> {
  /** The newest change of each mark; they go with the account's work. */
  const newest = new WeakMap<AbortSignal, Map<string, FlagChange>>();
  /** Two quick changes must not overtake each other on their way. */
  const inTurn = createKeyedSerial();

  return async (change) => {
    const { chatId, target, flag, on, send } = change;
    const work = engine.captureAccountWork();
    if (!work) throw abortError('setting cancelled');
    const changes = newest.get(work.signal) ?? new Map<string, FlagChange>();
    newest.set(work.signal, changes);
    const key = `${target}/${flag}`;
    changes.set(key, change);
    const isNewest = () => work.valid() && changes.get(key) === change;
    let before: boolean | undefined;
    engine.changeChat(chatId, (row) => {
      before = Boolean(row[flag]);
      return withFlag(row, flag, on);
    });
    try {
      await inTurn(key, () => send(work.api));
      if (isNewest()) engine.countEdit();
    } catch (error) {
      if (isNewest()) {
        engine.changeChat(chatId, (row) =>
          before === undefined ? row : withFlag(row, flag, before),
        );
      }
      throw error;
    } finally {
      if (isNewest()) engine.kickPass();
      if (changes.get(key) === change) changes.delete(key);
    }
  };
}
