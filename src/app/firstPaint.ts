/** Whether the app has something to show, so that the system's splash may go. */
import type { ShellParts } from './shell';

export function isPainted({
  session,
  taps,
  chats,
  engine,
}: Pick<ShellParts, 'session' | 'taps' | 'chats' | 'engine'>): boolean {
  const { phase } = session.state.get();
  const { isChecked, waitingId } = taps.state.get();
  const { live, offline } = engine.snapshot();
  if (phase !== 'ready') return phase === 'auth';
  // A tapped notification opens its chat at once, not after a glance at the list.
  if (!isChecked || (waitingId && !offline)) return false;
  return chats.get().length > 0 || live || offline;
}
