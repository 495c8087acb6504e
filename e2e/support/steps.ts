/** Steps and locators that many journeys share. They work in both languages. */
import { expect, type Page } from '@playwright/test';
import { CODE, type PersonSeed } from './people';

const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

export const chatsHeading = (page: Page) => page.getByRole('heading', { name: /^Chats?$/ });
export const composer = (page: Page) => page.getByLabel(/^(Write a message|Tulis pesan)/);
export const chatRow = (page: Page, title: string) =>
  page.getByRole('button', { name: new RegExp(`^${escaped(title)}, `) });
export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true });
export const bubble = (page: Page, text: string | RegExp) =>
  page.getByRole('group').filter({ hasText: text });

async function enterPhoneAndCode(page: Page, phone: string): Promise<void> {
  await page.getByLabel(/Phone number|Nomor telepon/).fill(phone);
  await page.keyboard.press('Enter');
  await expect(page.getByLabel(/Verification code|Kode verifikasi/)).toBeFocused();
  await page.keyboard.insertText(CODE);
}

/** Goes from the sign-in screen to the chat list, for an account that exists. */
export async function signIn(page: Page, { phone }: PersonSeed): Promise<void> {
  await enterPhoneAndCode(page, phone);
  await expect(chatsHeading(page)).toBeVisible();
}

/** Goes from the sign-in screen to the chat list, creating the account. */
export async function signUp(page: Page, { name, phone }: PersonSeed): Promise<void> {
  await enterPhoneAndCode(page, phone);
  await page.getByLabel(/Full name|Nama lengkap/).fill(name);
  await page.keyboard.press('Enter');
  await expect(chatsHeading(page)).toBeVisible();
}

/** Opens a chat from the chat list, which must be on screen. */
export async function openChat(page: Page, title: string): Promise<void> {
  await chatRow(page, title).click();
  await expect(composer(page)).toBeVisible();
}

/** Writes a message in the open chat and sends it with the Enter key. */
export async function sendText(page: Page, text: string): Promise<void> {
  await composer(page).fill(text);
  await composer(page).press('Enter');
}
