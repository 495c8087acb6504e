/**
 * The `test` that journeys use. Each test gets an empty local server on a free port, can open any
 * number of windows, and fails on an uncaught exception or a console error in any of them.
 */
import {
  type BrowserContext,
  type BrowserContextOptions,
  test as base,
  expect,
  type Page,
} from '@playwright/test';
import { type JourneyServer, startJourneyServer } from './journeyServer';
import { createPageErrors, type PageErrors } from './pageErrors';
import type { PersonSeed } from './people';
import { signIn } from './steps';

export { expect };

export const NARROW = { width: 320, height: 640 };
export const PHONE = { width: 360, height: 740 };
export const WIDE = { width: 1200, height: 800 };

const LOCALES = { en: 'en-US', id: 'id-ID' };

/** Playwright's own options (`viewport`, `permissions`, `hasTouch` …) pass through. */
export interface WindowOptions extends BrowserContextOptions {
  theme?: 'light' | 'dark';
  language?: keyof typeof LOCALES;
  /** For `page.clock`. If that is installed later, the app can't cancel the timers it has running. */
  hasClock?: boolean;
}

interface Fixtures {
  server: JourneyServer;
  pageErrors: PageErrors;
  /** Opens the app in a window with its own storage, and signs `person` in if one is given. */
  openApp(person?: PersonSeed, options?: WindowOptions): Promise<Page>;
}

function contextOptions({ theme, language, ...options }: WindowOptions): BrowserContextOptions {
  return {
    ...(theme && { colorScheme: theme }),
    ...(language && { locale: LOCALES[language] }),
    ...options,
  };
}

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the dependencies from this pattern
  server: async ({}, use) => {
    const server = await startJourneyServer();
    await use(server);
    await server.close();
  },

  baseURL: ({ server }, use) => use(server.address),

  // biome-ignore lint/correctness/noEmptyPattern: as above
  pageErrors: async ({}, use) => {
    const errors = createPageErrors();
    await use(errors);
    expect(errors.unexpected(), 'errors in the page').toEqual([]);
  },

  context: async ({ context, pageErrors }, use) => {
    pageErrors.watch(context);
    await use(context);
  },

  openApp: async ({ browser, baseURL, pageErrors }, use) => {
    const contexts: BrowserContext[] = [];
    await use(async (person, { hasClock, ...options } = {}) => {
      const context = await browser.newContext({ baseURL, ...contextOptions(options) });
      contexts.push(context);
      pageErrors.watch(context);
      if (hasClock) await context.clock.install();
      const page = await context.newPage();
      await page.goto('/');
      if (person) await signIn(page, person);
      return page;
    });
    await Promise.all(contexts.map((context) => context.close()));
  },
});
