/**
 * Lands a jump on its message. The list can only estimate where a row is until the rows before it
 * have been measured, so the scroll is repeated while their heights come in.
 */
import { patch } from '#/base/store';
import type { ChatStore } from '#/chat/chatState';
import { createNamedTimers } from './namedTimers';

const SETTLE_MS = 300;
const SETTLED_MS = 400;
const FAR_JUMP_MS = 30_000;
const MEASURE_MS = 200;

interface Jump {
  scroll(): void;
  /** The rows whose heights decide where the jump lands. */
  rowIds: readonly string[];
  /** The list has to render more rows than usual. */
  isFar: boolean;
  onSettled(): void;
}

export function createJumpLanding(state: ChatStore) {
  let scrollAgain = () => {};
  let awaitedIds = new Set<string>();
  const timers = createNamedTimers<'settle' | 'measure' | 'farJump'>();

  const repeatSoon = () => timers.start('measure', MEASURE_MS, () => scrollAgain());

  function end() {
    timers.stopAll();
    patch(state, { isFarJump: false });
  }

  return {
    /** Replaces the jump before. */
    start({ scroll, rowIds, isFar, onSettled }: Jump) {
      end();
      if (isFar) {
        patch(state, { isFarJump: true });
        timers.start('farJump', FAR_JUMP_MS, () => patch(state, { isFarJump: false }));
      }
      scrollAgain = scroll;
      awaitedIds = new Set(rowIds);
      scroll();
      timers.start('settle', SETTLE_MS, () => {
        scroll();
        timers.start('settle', SETTLED_MS, onSettled);
      });
    },
    repeatSoon,
    /** A jump to an estimated offset is repeated whenever a real height corrects that offset. */
    measured(messageId: string) {
      if (awaitedIds.has(messageId) && state.get().isFarJump) repeatSoon();
    },
    /** From now on, heights that come in don't repeat the jump. */
    ignoreHeights: () => awaitedIds.clear(),
    cancelRepeats: () => timers.stop('settle', 'measure'),
    end,
    stop: timers.stopAll,
  };
}
