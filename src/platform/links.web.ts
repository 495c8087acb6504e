/** Opens links in a new tab that has no access to this page. */
import type { Links } from './links.types';

/** For other schemes, such as `geo:`, a browser opens an empty tab instead of failing. */
const OPENED = new Set(['http:', 'https:', 'mailto:', 'tel:']);

async function open(url: string): Promise<void> {
  if (!OPENED.has(new URL(url).protocol)) throw new Error('nothing here opens this address');
  window.open(url, '_blank', 'noopener,noreferrer');
}

export const links: Links = { open, openPage: open, openSettings: null };
