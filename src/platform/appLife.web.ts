/**
 * The app's lifecycle in a browser tab. A hidden tab counts as the background, the fragment
 * `#/join/…` stands for the link `quelmor://join/…`, and Escape and history act as the back button.
 */
import type { AppLife, AppState } from './appLife.types';
import { createBackButton } from './backButton.web';

const APP_SCHEME = 'quelmor://';
/** Node, where unit tests run, has no page. */
const { document, location, window } = globalThis as Partial<typeof globalThis>;

const stateNow = (): AppState => (document?.visibilityState === 'hidden' ? 'background' : 'active');

/** Removes the link from the address, so that a reload doesn't open it again. */
function takeLink(): string | null {
  const [, path] = /^#\/(join\/.+)$/.exec(location?.hash ?? '') ?? [];
  if (!path) return null;
  window!.history.replaceState(window!.history.state, '', location!.pathname + location!.search);
  return APP_SCHEME + path;
}

const startLink = takeLink();
const back = createBackButton(window);

export const appLife: AppLife = {
  state: stateNow,
  onState(listener) {
    const notify = () => listener(stateNow());
    document?.addEventListener('visibilitychange', notify);
    return () => document?.removeEventListener('visibilitychange', notify);
  },
  onFocus(listener) {
    const notify = ({ type }: Event) => listener(type === 'focus');
    window?.addEventListener('focus', notify);
    window?.addEventListener('blur', notify);
    return () => {
      window?.removeEventListener('focus', notify);
      window?.removeEventListener('blur', notify);
    };
  },
  initialLink: async () => startLink,
  onLink(listener) {
    const notify = () => {
      const link = takeLink();
      if (link) listener(link);
    };
    window?.addEventListener('hashchange', notify);
    return () => window?.removeEventListener('hashchange', notify);
  },
  reload: () => location?.reload(),
  // A closed tab runs nothing.
  splash: { hold: () => {}, hide: () => {} },
  onBack: back.onBack,
};
