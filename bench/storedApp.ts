/**
 * The built app in a real browser: one account whose chats it has stored, and one without any. The
 * local server runs in this process, so that a thousand chats are made in a moment.
 */
import { execFileSync } from 'node:child_process';
import { type Browser, chromium, type Page } from '@playwright/test';
import { preview } from 'vite';
import { createService, type Service } from '#server/handler';
import { nodeHandler } from '#server/node';
import type { Chat } from '#server/types';
import { signIn } from '../e2e/localServer';
import { longText } from './longTexts';

export const CHATS = 1000;
/** Conversations by the name of their other person, and how many messages they hold. */
export const LENGTHS = { Loaded: 1000, Short: 100, Long: 10_000 };

const OUT = 'dist/bench';
const ANI = { name: 'Ani', phone: '+628111111111' };
const BUDI = { name: 'Budi', phone: '+628122222222' };
const WINDOW = { viewport: { width: 360, height: 740 }, locale: 'en-US' };

export interface StoredApp {
  address: string;
  browser: Browser;
  /** Shows the list of a thousand chats, the conversations of `LENGTHS` at its top. */
  full: Page;
  empty: Page;
  close(): Promise<void>;
}

function build() {
  const env = { ...process.env, NODE_ENV: 'production', VITE_CONFIG_NATIVE_IGNORE_WARNING: 'true' };
  const options = ['build', '--config', 'bench/vite.config.ts', '--outDir', OUT];
  execFileSync('node_modules/.bin/vite', options, { env, stdio: ['ignore', 'ignore', 'inherit'] });
}

async function serve(service: Service) {
  const server = await preview({
    configFile: false,
    build: { outDir: OUT },
    preview: { host: '127.0.0.1', port: 0 },
    plugins: [
      {
        name: 'local-server',
        configurePreviewServer: ({ middlewares }) => void middlewares.use(nodeHandler(service)),
      },
    ],
  });
  return { address: server.resolvedUrls!.local[0]!, close: () => server.close() };
}

interface Made {
  people: { id: string; name: string }[];
}

/** The newest message of a conversation answers its first one: a tap on it loads everything. */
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
  /** Nothing of the stored conversations is owed to the device any more. */
  return () => {
    const [device] = service.state.accounts.get(ani!.id)!.devices.values();
    return stored.every(({ id, messages }) => device?.acked.get(id) === messages.length);
  };
}

async function signedIn(browser: Browser, address: string, phone: string): Promise<Page> {
  const page = await (await browser.newContext(WINDOW)).newPage();
  await page.goto(address);
  await signIn(page, phone);
  return page;
}

async function openApp(): Promise<StoredApp> {
  build();
  const service = createService();
  const isStored = await fill(service);
  const site = await serve(service);
  const browser = await chromium.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: ['--disable-background-networking'],
  });
  const { address } = site;
  const full = await signedIn(browser, address, ANI.phone);
  const empty = await signedIn(browser, address, BUDI.phone);
  while (!isStored()) await full.waitForTimeout(100);
  return {
    address,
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
