/** The pages of the settings, in the order of the menu. Each one is loaded on first use. */
import type { ComponentType } from 'react';
import type { IconName } from '#/ui/controls/Icon';
import { lazyScreen } from '#/ui/frame/lazyScreen';
import type { SettingsPage } from './pageRequests';
import type { PageProps } from './types';

/**
 * Takes a function instead of a component, so building `PAGES` imports none of the pages.
 */
const page = (icon: IconName, load: () => Promise<ComponentType<PageProps>>) => ({
  icon,
  Page: lazyScreen(load),
});

/**
 * Both the menu order and the list of pages come from the keys here. The Record type makes a new
 * `SettingsPage` fail to compile until it has an entry.
 */
export const PAGES: Record<SettingsPage, ReturnType<typeof page>> = {
  account: page('person', async () => (await import('./account/AccountPage')).AccountPage),
  privacy: page('eyeOff', async () => (await import('./privacy/PrivacyPage')).PrivacyPage),
  security: page('shieldCheck', async () => (await import('./security/SecurityPage')).SecurityPage),
  chats: page('chatText', async () => (await import('./privacy/ChatsPage')).ChatsPage),
  notifications: page(
    'bell',
    async () => (await import('./notifications/NotificationsCard')).NotificationsCard,
  ),
  appearance: page(
    'palette',
    async () => (await import('./appearance/AppearancePage')).AppearancePage,
  ),
  developer: page('code', async () => (await import('./developer/DeveloperPage')).DeveloperPage),
  about: page('info', async () => (await import('./about/AboutPage')).AboutPage),
};

/**
 * `Object.keys` returns string keys in the order they were written, which is why moving an entry
 * in `PAGES` moves its row.
 */
export const offeredPages = (isSignedIn: boolean): SettingsPage[] =>
  isSignedIn ? (Object.keys(PAGES) as SettingsPage[]) : ['appearance', 'about'];

/**
 * `as const` keeps the literal type. For "about" the two keys are "mob.settings.menu.about" and
 * "mob.settings.menu.aboutDesc", so each page needs both texts.
 */
export const pageTitleKey = (id: SettingsPage) => `mob.settings.menu.${id}` as const;
export const pageDescriptionKey = (id: SettingsPage) => `mob.settings.menu.${id}Desc` as const;
