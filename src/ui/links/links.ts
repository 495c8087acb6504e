/**
 * Opens external links. A link from a message opens only after the user has seen its host; the
 * app's own pages open in the in-app browser.
 */

import { t } from '#/i18n/t';
import type { ParsedLink } from '#/model/text/links';
import { links } from '#/platform/links';
import { copyToClipboard } from '#/ui/overlays/copying';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';

export function alertOpenFailed(): void {
  Alert.alert(t('mob.chat.fileOpenFailedTitle'), t('mob.chat.fileOpenFailedBody'));
}

export async function openLink({ href, host }: ParsedLink): Promise<void> {
  const title = t('shared.url.confirmTitle');
  const body = t('shared.url.confirmBody', { host });
  if (!(await confirmAsk(title, body, t('shared.url.open')))) return;
  await links.open(href).catch(alertOpenFailed);
}

/** Rejects when nothing could open the page; the caller knows what to say. */
export async function openPage(address: string): Promise<void> {
  await links.openPage(address).catch(() => links.open(address));
}

export async function copyLink({ href }: ParsedLink): Promise<void> {
  await copyToClipboard(href, t('shared.url.copied'));
}
