/** Whether the app has something to show, so that the system's splash may go. */

import type { ShellParts } from '#/app/shell/shell';
import type { Off } from '#/base/listeners';
import { afterChanges } from '#/base/store';

type Painting = Pick<ShellParts, 'session' | 'taps' | 'chats' | 'engine'>;

/** Once: the splash never comes back. */
export function whenPainted(shell: Painting, onPainted: () => void): Off {
  const look = afterChanges(() => {
    if (!isPainted(shell)) return;
    stop();
    onPainted();
  });
  const { session, taps, chats, engine } = shell;
  const offs = [session.state, taps.state, chats, engine].map((held) => held.subscribe(look));
  const stop = () => {
    for (const off of offs) off();
  };
  return stop;
}

function isPainted({ session, taps, chats, engine }: Painting): boolean {
  const { phase } = session.state.get();
  const { isChecked, waitingId } = taps.state.get();
  const { live, offline } = engine.snapshot();
  if (phase !== 'ready') return phase === 'auth';
  // A tapped notification opens its chat at once, not after a glance at the list.
  if (!isChecked || (waitingId && !offline)) return false;
  return chats.get().length > 0 || live || offline;
}
