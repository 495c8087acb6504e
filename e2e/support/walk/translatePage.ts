/**
 * Shows an English page's texts in Indonesian for a moment. A real change of language restarts the
 * app, which would end the journey. Dates, numbers and texts with plural forms stay as they are.
 */
import type { Page } from '@playwright/test';
import { catalogs } from '#/i18n/catalogs';

const PLACEHOLDER = /\{(\w+)\}/g;
/** Texts such as "{name}: {text}" would match almost anything. */
const MIN_OWN_LETTERS = 5;

const pairs = [...catalogs.en].map(([key, en]) => [en, catalogs.id.get(key) ?? en] as const);
const exact = new Map(pairs);
const patterns = pairs.flatMap(([en, id]) => {
  const names = [...en.matchAll(PLACEHOLDER)].map(([, name]) => name);
  const letters = en.replace(PLACEHOLDER, '').replace(/\W/g, '').length;
  if (names.length === 0 || letters < MIN_OWN_LETTERS) return [];
  const source = en.replace(PLACEHOLDER, '\0').replace(/[$()*+.?[\\\]^{|}]/g, '\\$&');
  return [{ english: new RegExp(`^${source.replaceAll('\0', '(.+)')}$`, 's'), names, id }];
});

function translate(text: string): string {
  const known = exact.get(text);
  if (known) return known;
  for (const { english, names, id } of patterns) {
    const values = english.exec(text)?.slice(1);
    if (values) return id.replace(PLACEHOLDER, (all, name) => values[names.indexOf(name)] ?? all);
  }
  return text;
}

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
  const indonesian = english.map((text) =>
    exact.has(text) ? translate(text) : text.split(' · ').map(translate).join(' · '),
  );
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
