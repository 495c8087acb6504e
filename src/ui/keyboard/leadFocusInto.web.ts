/** Takes a keyboard user into a pane that has opened beside the control they pressed. */
import { enterWhenLoaded } from './focusKeeper.web';

export function leadFocusInto(pane: unknown): void {
  if (pane instanceof HTMLElement) enterWhenLoaded(pane);
}
