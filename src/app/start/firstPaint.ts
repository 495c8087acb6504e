/** Decides when the app has something to show, so that the system's splash screen can go. */

import type { Account } from '#/app/account/account';
import { onChatsChange } from '#/app/shell/onChatsChange';
import type { Session } from '#/app/shell/session';
import type { Taps } from '#/app/shell/taps';
import { type Off, offAll } from '#/base/listeners';
import { afterChanges, type Store } from '#/base/store';

export interface PaintSources {
  session: Session;
  taps: Taps;
  account: Store<Account | undefined>;
}

/** Calls `onPainted` once. */
export function whenPainted(shell: PaintSources, onPainted: () => void): Off {
  const check = afterChanges(() => {
    if (!isPainted(shell)) return;
    stop();
    onPainted();
  });
  const stop = offAll(
    shell.session.state.subscribe(check),
    shell.taps.state.subscribe(check),
    onChatsChange(shell.account, check),
  );
  return stop;
}

function isPainted({ session, taps, account }: PaintSources): boolean {
  const running = account.get();
  if (!running) return session.state.get().phase === 'auth';
  const { isChecked, waitingId } = taps.state.get();
  const { live, offline } = running.engine.snapshot();
  // A tapped notification should show its chat first, without a flash of the list.
  if (!isChecked || (waitingId && !offline)) return false;
  return running.chats.get().length > 0 || live || offline;
}
