import type { Page } from '@playwright/test';
import type { JourneyServer } from './journeyServer';
import { ANI } from './people';

/** The sign-in screen offers the demo only after a server has said that it has no sign-in. */
export async function enterDemo(page: Page, server: JourneyServer): Promise<void> {
  await server.fault({ path: '/v1/auth/otp', code: 'auth_not_configured' });
  await page.getByLabel('Phone number').fill(ANI.phone);
  await page.keyboard.press('Enter');
  await page.getByText(/^Try demo mode/).click();
}
