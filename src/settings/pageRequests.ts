/** The page on which the next settings screen starts, instead of its menu. */

export type SettingsPage =
  | 'account'
  | 'privacy'
  | 'security'
  | 'chats'
  | 'notifications'
  | 'appearance'
  | 'developer'
  | 'about';

let wanted: SettingsPage | undefined;

/** A screen that is already mounted doesn't see the request, so the caller must remount it. */
export function wantSettingsPage(page: SettingsPage): void {
  wanted = page;
}

export function takeSettingsPage(): SettingsPage | undefined {
  const page = wanted;
  wanted = undefined;
  return page;
}
