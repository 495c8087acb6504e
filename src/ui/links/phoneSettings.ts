/** Opens this app's pages in the phone's settings. Offer them only where `links.openSettings` exists. */
import { links } from '#/platform/links';

export function openAppSettings(): void {
  links.openSettings?.('app').catch(() => {
    // The text beside the button has already told the user what to change.
  });
}

/** Falls back to the app's general page, which leads there too. */
export function openNotificationSettings(): void {
  links.openSettings?.('notifications').catch(openAppSettings);
}
