/** Keeps the app's own time limits from deciding a journey on a busy machine. */
import type { Page } from '@playwright/test';

/**
 * Runs steps that a user does within a moment, such as a double tap. The page's clock and timers
 * stand still meanwhile. The window must have been opened with `hasClock`.
 */
export async function withinAMoment(page: Page, steps: () => Promise<void>): Promise<void> {
  const now = await page.evaluate(() => Date.now());
  // Without this, `now` would already be in the past, where the clock refuses to pause.
  await page.clock.setFixedTime(now);
  await page.clock.pauseAt(now);
  await steps();
  await page.clock.setSystemTime(now);
  await page.clock.resume();
}

/** Records the toasts from now on, since each shows for two seconds only. Poll what it returns. */
export async function recordToasts(page: Page): Promise<() => Promise<string[]>> {
  const texts = await page.evaluateHandle(() => {
    const seen: string[] = [];
    new MutationObserver(() => {
      const text = document.querySelector('body > [role=status]')?.textContent;
      if (text && text !== seen.at(-1)) seen.push(text);
    }).observe(document.body, { childList: true, subtree: true });
    return seen;
  });
  return () => texts.jsonValue();
}
