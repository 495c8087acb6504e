/**
 * The browser's colour scheme and reduced-motion setting. The app's own choice overrides the
 * scheme.
 */
import type { Appearance, ColorScheme } from './appearance.types';

/** Node, where unit tests run, has no page. */
const { document, matchMedia } = globalThis as Partial<typeof globalThis>;
const prefersDark = matchMedia?.('(prefers-color-scheme: dark)');
const prefersLessMotion = matchMedia?.('(prefers-reduced-motion: reduce)');

const listeners = new Set<(scheme: ColorScheme) => void>();
let chosen: ColorScheme | null = null;

// Renders read this copy. Chromium drops the change event when `matches` is read just before it.
let shown: ColorScheme = 'light';

function update() {
  const scheme = chosen ?? (prefersDark?.matches ? 'dark' : 'light');
  // This also colours the browser's own controls, such as scroll bars.
  if (document) document.documentElement.style.colorScheme = scheme;
  if (scheme === shown) return;
  shown = scheme;
  for (const listener of [...listeners]) listener(scheme);
}

prefersDark?.addEventListener('change', update);
update();

export const appearance: Appearance = {
  scheme: () => shown,
  onScheme(listener) {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  },
  setScheme(scheme) {
    chosen = scheme;
    update();
  },
  reducedMotion: () => prefersLessMotion?.matches ?? false,
  onReducedMotion(listener) {
    const notify = () => listener(prefersLessMotion!.matches);
    prefersLessMotion?.addEventListener('change', notify);
    return () => prefersLessMotion?.removeEventListener('change', notify);
  },
};
