/**
 * The built app in a real browser: one account with stored chats, and one without any. The
 * local server runs in this process, which makes creating a thousand chats fast.
 */
import { type Browser, chromium, type Page } from '@playwright/test';
import { createService, type Service } from '#server/handler';
import type { Chat } from '#server/types';
import { launchOptions } from '../e2e/support/chromium';
import { ANI, BUDI, type PersonSeed } from '../e2e/support/people';
import { buildApp, serveBuild } from '../e2e/support/site';
import { signIn } from '../e2e/support/steps';
import { longText } from './longTexts';

export const CHATS = 1000;
/** Conversations by the name of their other person, and how many messages they hold. */
export const LENGTHS = { Loaded: 1000, Short: 100, Long: 10_000 };

const OUT = 'dist/bench';
const WINDOW = { viewport: { width: 360, height: 740 }, locale: 'en-US' };

export interface StoredApp {
  address: string;
  service: Service;
  browser: Browser;
  /** Shows the list of a thousand chats, the conversations of `LENGTHS` at its top. */
  full: Page;
  empty: Page;
  close(): Promise<void>;
}

interface Made {
  people: { id: string; name: string }[];
}

/** Each conversation ends with a reply to its first message, so tapping the quote loads it all. */
async function fill(service: Service) {
  const others = Array.from({ length: CHATS - Object.keys(LENGTHS).length }, (_, at) => ({
    name: `Person ${at + 1}`,
  }));
  const talkers = Object.keys(LENGTHS).map((name) => ({ name }));
  const { people } = (await service.control('/reset', {
    people: [ANI, BUDI, ...others, ...talkers],
  })) as Made;
  const [ani, , ...writers] = people;
  const stored: Chat[] = [];
  for (const { id, name } of writers) {
    const length = LENGTHS[name as keyof typeof LENGTHS] ?? 1;
    const say = (n: number, extra = {}) =>
      service.control('/person', { id, do: 'say', to: ani!.id, text: longText(n), ...extra });
    const first = (await say(1)) as { id: string; conversationId: string };
    const chat = service.state.chats.get(first.conversationId)!;
    if (name === 'Long' || name === 'Short') {
      chat.members.get(ani!.id)!.storage = 'device';
      stored.push(chat);
    }
    for (let n = 2; n < length; n++) await say(n);
    if (length > 1) await say(length, { replyTo: first.id });
  }
  /** True once the device has acknowledged every message that it must store. */
  return () => {
    const [device] = service.state.accounts.get(ani!.id)!.devices.values();
    return stored.every(({ id, messages }) => device?.acked.get(id) === messages.length);
  };
}

async function signedIn(browser: Browser, address: string, person: PersonSeed): Promise<Page> {
  const page = await (await browser.newContext(WINDOW)).newPage();
  await page.goto(address);
  await signIn(page, person);
  return page;
}

async function openApp(): Promise<StoredApp> {
  buildApp(OUT, 'bench/vite.config.ts');
  const service = createService();
  const isStored = await fill(service);
  const site = await serveBuild(OUT, service);
  const browser = await chromium.launch(launchOptions);
  const { address } = site;
  const full = await signedIn(browser, address, ANI);
  const empty = await signedIn(browser, address, BUDI);
  while (!isStored()) await full.waitForTimeout(100);
  return {
    address,
    service,
    browser,
    full,
    empty,
    async close() {
      await browser.close();
      service.close();
      await site.close();
    },
  };
}

let opening: Promise<StoredApp> | undefined;

/** Built, filled and opened once for all benches. */
export function storedApp(): Promise<StoredApp> {
  opening ??= openApp();
  return opening;
}
