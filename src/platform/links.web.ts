/** Ways out of the app in the browser: a new tab, never with access to this page. */
import type { Links } from './links.types';

/** A browser opens an empty tab for others, `geo:` among them, instead of saying no. */
const OPENED = new Set(['http:', 'https:', 'mailto:', 'tel:']);

async function open(url: string): Promise<void> {
  if (!OPENED.has(new URL(url).protocol)) throw new Error('nothing here opens this address');
  window.open(url, '_blank', 'noopener,noreferrer');
}

export const links: Links = { open, openPage: open, openSettings: null };
