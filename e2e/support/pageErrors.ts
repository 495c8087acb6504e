/** Collects uncaught exceptions and console errors from every window of a journey. */
import type { BrowserContext } from '@playwright/test';

/** Chromium logs every refused or failed request, and journeys cause those on purpose. */
const FAILED_REQUEST = /^Failed to load resource/;

export interface PageErrors {
  /** Declares an error that the journey provokes on purpose. */
  allow(pattern: RegExp): void;
  watch(context: BrowserContext): void;
  unexpected(): string[];
}

export function createPageErrors(): PageErrors {
  const seen: string[] = [];
  const allowed = [FAILED_REQUEST];
  return {
    allow: (pattern) => void allowed.push(pattern),
    watch(context) {
      context.on('weberror', (event) => seen.push(event.error().stack || String(event.error())));
      context.on('console', (message) => {
        if (message.type() === 'error') seen.push(message.text());
      });
    },
    unexpected: () => seen.filter((text) => !allowed.some((pattern) => pattern.test(text))),
  };
}
