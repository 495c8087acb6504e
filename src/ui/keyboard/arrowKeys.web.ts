/** Lets the left and right arrow keys step through what is otherwise picked by its position. */
import type { KeyboardEvent } from 'react';

export const arrowKeys = (onStep: (step: 1 | -1) => void): object => ({
  tabIndex: 0,
  onKeyDown(event: KeyboardEvent) {
    // With Alt, the keys are the browser's back and forward.
    if (event.altKey || (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight')) return;
    event.preventDefault();
    onStep(event.key === 'ArrowRight' ? 1 : -1);
  },
});
