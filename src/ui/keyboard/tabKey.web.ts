/** Tells a move by the Tab key from other changes of the focus. */

let isDown = false;

/** In a focus event: whether the Tab key caused it. */
export const isTabbing = (): boolean => isDown;

export function watchTabKey(): void {
  const onKeyDown = ({ key }: KeyboardEvent) => {
    isDown = key === 'Tab';
    // Not on keyup, which never arrives when the focus leaves the page.
    if (isDown) setTimeout(() => (isDown = false));
  };
  document.addEventListener('keydown', onKeyDown, true);
}
