/** Steps for journeys through spaces. Seed a space with `#test/spaceSeed` before the app opens. */
import { expect, type Page } from '@playwright/test';
import { chatRow } from './steps';

export const spacesTab = (page: Page) => page.getByRole('tab', { name: /^(Spaces|Ruang)$/ });
export const spaceMenu = (page: Page) =>
  page.getByRole('button', { name: /^(Space menu|Menu Ruang)$/ });

/** Opens a space through the spaces tab. The tab bar must be on screen. */
export async function openSpace(page: Page, title: string): Promise<void> {
  await spacesTab(page).click();
  await chatRow(page, title).click();
  await expect(spaceMenu(page)).toBeVisible();
}
