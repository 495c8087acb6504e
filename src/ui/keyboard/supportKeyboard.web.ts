/** Makes every screen usable with a keyboard alone. Called once for the page. */

import { keepFocusOnScreen } from './focusKeeper.web';
import { fitFocusRing } from './focusRing.web';
import { pressWithKey } from './pressWithKey.web';
import { watchTabKey } from './tabKey.web';

export function supportKeyboard(): void {
  document.addEventListener('keydown', pressWithKey);
  document.addEventListener('focusin', fitFocusRing);
  watchTabKey();
  keepFocusOnScreen();
}
