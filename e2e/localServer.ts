/** The local server's switches, and the way into the app that every journey begins with. */
import { expect, type Page } from '@playwright/test';

export interface Person {
  id: string;
  name: string;
}

/** The paths and bodies are those of `server/control/control.ts`. */
export async function control<Answer = unknown>(path: string, body: object = {}): Promise<Answer> {
  const response = await fetch(`http://127.0.0.1:${process.env.CONTROL_PORT}${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });
  const text = await response.text();
  if (!response.ok) throw new Error(`${path}: ${text}`);
  return (text ? JSON.parse(text) : undefined) as Answer;
}

/** An empty server with these people; gives them back with their ids. */
export const resetServer = async (...people: object[]): Promise<Person[]> =>
  (await control<{ people: Person[] }>('/reset', { people })).people;

export const CODE = '123456';

/** From the contact step to the chat list, for an account that has a name. */
export async function signIn(page: Page, phone: string): Promise<void> {
  await page.getByLabel('Phone number').fill(phone);
  await page.keyboard.press('Enter');
  await expect(page.getByLabel('Verification code')).toBeFocused();
  await page.keyboard.insertText(CODE);
  await expect(page.getByRole('heading', { name: 'Chats' })).toBeVisible();
}
