/** Plays the short sound for a new message. */

export function playMessageSound(): void {
  if (typeof Audio === 'undefined') return;
  // A browser refuses sound until the user has touched the page.
  new Audio(new URL('../../../assets/message.wav', import.meta.url).href)
    .play()
    .catch(() => undefined);
}
