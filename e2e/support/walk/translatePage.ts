/**
 * Shows an English page's texts in Indonesian for a moment. A real change of language restarts the
 * app, which would end the journey.
 */
import type { Page } from '@playwright/test';
import { inIndonesian } from '#test/inIndonesian';

/** Returns the function that brings the English texts back. */
export async function translatePage(page: Page): Promise<() => Promise<void>> {
  const nodes = await page.evaluateHandle(() => {
    const walker = document.createTreeWalker(document.getRootNode(), NodeFilter.SHOW_TEXT);
    const all: Node[] = [];
    while (walker.nextNode()) {
      if (!walker.currentNode.parentElement?.matches('style, script')) all.push(walker.currentNode);
    }
    return all;
  });
  const english = await nodes.evaluate((all) => all.map((node) => node.nodeValue ?? ''));
  const indonesian = english.map(inIndonesian);
  // A text that the app has changed meanwhile is left alone.
  const replace = (from: string[], to: string[]) =>
    nodes.evaluate(
      (all, texts) => {
        for (const [at, node] of all.entries()) {
          if (node.nodeValue === texts.from[at]) node.nodeValue = texts.to[at]!;
        }
      },
      { from, to },
    );
  await replace(english, indonesian);
  return () => replace(indonesian, english);
}
