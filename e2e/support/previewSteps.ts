/** Steps for journeys that open files in the preview. */
import { expect, type Locator, type Page } from '@playwright/test';
import { attachFiles, button } from './mediaSteps';

export async function sendFile(page: Page, name: string, content: string | Buffer): Promise<void> {
  const buffer = Buffer.from(content);
  await attachFiles(page, 'Files', { name, mimeType: 'application/octet-stream', buffer });
}

export const previewOf = (page: Page, name: string) => page.getByRole('dialog', { name });

/** Waits until the file's message has been sent or received, and opens it. */
export async function openPreview(page: Page, name: string): Promise<Locator> {
  const card = page.getByRole('button', { name: `Open file ${name}` });
  // A press during the upload does nothing.
  await expect(async () => {
    if (!(await previewOf(page, name).isVisible())) await card.click({ timeout: 2000 });
    await expect(previewOf(page, name)).toBeVisible({ timeout: 2000 });
  }).toPass();
  return previewOf(page, name);
}

export async function closePreview(preview: Locator): Promise<void> {
  await button(preview, 'Close').click();
  await expect(preview).toBeHidden();
}

export async function searchFor(preview: Locator, query: string): Promise<void> {
  await button(preview, 'Search in file').click();
  await preview.getByRole('textbox').fill(query);
}
