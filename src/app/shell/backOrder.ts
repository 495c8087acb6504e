/** What the back button means, from the topmost thing down. The first step that applies takes it. */
import { type BackHolder, chatBack, inboxBack, settingsBack } from '#/ui/frame/backHolder';
import type { Navigation } from './navigation';

const ask = (holder: BackHolder) => holder.current?.() ?? false;

/** False: nothing here used the press, and the system takes the user out of the app. */
export function goBack(navigation: Navigation, isReady: boolean): boolean {
  const { zoom, profiles, openId, tab } = navigation.state.get();
  const use = (step: () => void) => {
    step();
    return true;
  };
  if (zoom) return use(() => navigation.zoom());
  if (profiles.length > 0) return use(navigation.closeProfile);
  if (openId) return ask(chatBack) || use(navigation.close);
  if (tab === 'settings' && ask(settingsBack)) return true;
  if (isReady && tab !== 'chats') return use(() => navigation.toTab('chats'));
  return tab === 'chats' && ask(inboxBack);
}
