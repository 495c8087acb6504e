/** Steps through a conversation's settings and the questions that they ask, in English. */
import { expect, type Page } from '@playwright/test';

/** Presses the button of this name in the topmost layer. */
export const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last().click();

export const settingsSheet = (page: Page) =>
  page.getByRole('dialog', { name: 'Conversation settings' });

/** Waits for a question with this text, and presses its button. */
export async function answer(page: Page, question: string | RegExp, button: string) {
  const dialog = page.getByRole('alert').filter({ hasText: question });
  await dialog.getByRole('button', { name: button, exact: true }).click();
}

/** Presses a button, and then the button of the same name in the question that it asks. */
export async function pressAndConfirm(page: Page, name: string) {
  await press(page, name);
  await page.getByRole('alert').getByRole('button', { name, exact: true }).click();
}

export async function openSettings(page: Page) {
  await press(page, 'Conversation menu');
  await press(page, 'Conversation settings');
  await expect(settingsSheet(page)).toBeVisible();
}

/** The backdrop has the same label, and comes after the button. */
export const pressClose = (page: Page) =>
  page
    .getByRole('dialog')
    .getByRole('button', { name: /^Close/ })
    .first()
    .click();

export async function closeSheet(page: Page) {
  await pressClose(page);
  await expect(page.getByRole('dialog')).toHaveCount(0);
}

/** Turns encryption on in the open chat, and leaves its settings open. */
export async function turnOnEncryption(page: Page) {
  await openSettings(page);
  await press(page, 'Turn on');
  await answer(page, 'Turn on end-to-end encryption?', 'Turn on');
  await expect(page.getByRole('button', { name: /^View .*safety number/ })).toBeVisible();
}

/** Opens a page of the app's settings, in either language. */
export async function openPage(page: Page, title: RegExp) {
  await page.getByRole('tab', { name: /^(Settings|Pengaturan)$/ }).click();
  const back = page.getByRole('button', { name: /^(Back to Settings|Kembali ke Pengaturan)$/ });
  if (await back.isVisible()) await back.click();
  await page.getByRole('button', { name: title }).click();
}
