/** Checks texts that go away by themselves, such as toasts and typing marks. */
import { expect, type Page } from '@playwright/test';

/** Expects the step to show the text. The page watches for it, since a busy machine may look too late. */
export async function expectBriefly<T>(page: Page, text: string, step: () => Promise<T>) {
  const watch = await page.evaluateHandle((text) => {
    const result = { wasShown: false };
    const { body } = document;
    const observer = new MutationObserver(() => {
      // biome-ignore lint/performance/useDomNodeTextContent: hidden text must not count.
      result.wasShown = body.innerText.includes(text);
      if (result.wasShown) observer.disconnect();
    });
    observer.observe(body, { subtree: true, childList: true, characterData: true });
    return result;
  }, text);
  const value = await step();
  const wasShown = () => watch.evaluate((result) => result.wasShown);
  await expect.poll(wasShown, { message: `"${text}" is shown` }).toBe(true);
  return value;
}
