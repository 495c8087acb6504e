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
