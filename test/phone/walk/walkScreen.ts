/**
 * `npm run walk:phone`: shows every screen that a journey passes in other sizes and languages. It
 * draws them side by side on one page, and lists in `faults.tsv` what looks broken.
 */
import { createHash } from 'node:crypto';
import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect } from 'vitest';
import { inIndonesian } from '#test/inIndonesian';
import type { AppProcess } from '../harness/appProcess';
import type { PhoneWindow } from '../harness/phoneWindow';
import { WINDOW } from '../harness/standIn';
import { whileTimePauses } from '../harness/timers';
import { isFieldBox } from '../layout/box';
import { frontViews, isHiddenFromReaders } from '../layout/frontViews';
import { isControl } from '../layout/layoutFaults';
import { lookFaults } from './lookFaults';
import { type Picture, pageHtml } from './pageHtml';
import { nameOfVariant, VARIANTS, type Variant } from './variants';
import { windowHtml } from './windowHtml';

const FOLDER = process.env.PHONE_WALK;
/** Animations take one frame, and what follows them another one. */
const REST_MS = 40;
const MAX_TURNS = 50;

/** Screens that differ only in numbers count as the same, also those of other journeys. */
function isNew(app: AppProcess, keyboardHeight: number): boolean {
  const texts = app
    .views()
    .map(({ type, props }) => String(props.text ?? type).replace(/\d+/g, '0'));
  const hash = createHash('sha1')
    .update(JSON.stringify([keyboardHeight > 0, texts]))
    .digest('hex');
  // Creating a folder succeeds only once, whichever process is first.
  return mkdirSync(join(FOLDER!, 'seen', hash), { recursive: true }) !== undefined;
}

async function untilRest(app: AppProcess) {
  for (let turn = 0; turn < MAX_TURNS; turn++) {
    const before = app.layout.window();
    await sleep(REST_MS);
    if (!app.isBusy() && app.layout.window() === before) return;
  }
}

async function show(app: AppProcess, phone: PhoneWindow, { keyboardHeight, ...variant }: Variant) {
  const { width, height, fontScale, language } = variant;
  app.layout.startStep();
  app.layout.options.translate = language === 'id' ? inIndonesian : (text) => text;
  phone.setWindow({ width, height, fontScale });
  if (keyboardHeight) phone.showKeyboard(keyboardHeight);
  else phone.hideKeyboard();
  await untilRest(app);
}

const journeyName = () => expect.getState().testPath!.replace(/^.*\//, '').replace('.test.ts', '');

let count = 0;

/** Returns whether the screen was a new one. Afterwards it is shown as before. */
export async function walkScreen(app: AppProcess, phone: PhoneWindow): Promise<boolean> {
  if (!FOLDER || !isNew(app, phone.keyboardHeight())) return false;
  const name = `${journeyName()}-${String(++count).padStart(3, '0')}`;
  await whileTimePauses(() => showVariants(app, phone, name));
  return true;
}

async function showVariants(app: AppProcess, phone: PhoneWindow, name: string) {
  const before: Variant = { ...WINDOW, language: 'en', keyboardHeight: phone.keyboardHeight() };
  const front = frontViews(app.layout.window(), isHiddenFromReaders);
  const hasField = front.some(({ box }) => isFieldBox(box) && isControl(box));
  const pictures: Picture[] = [];
  for (const variant of VARIANTS) {
    if (variant.keyboardHeight && !hasField) continue;
    await show(app, phone, variant);
    const window = app.layout.window();
    const faults = lookFaults(window, phone.keyboardHeight());
    const html = windowHtml(window, phone.keyboardHeight());
    const title = nameOfVariant(variant);
    pictures.push({ title, ...variant, html, faults });
    const rows = faults.map(({ text }) => [name, title, text].join('\t'));
    appendFileSync(join(FOLDER!, 'faults.tsv'), rows.map((row) => `${row}\n`).join(''));
  }
  await show(app, phone, before);
  writeFileSync(join(FOLDER!, `${name}.html`), pageHtml(pictures));
}
