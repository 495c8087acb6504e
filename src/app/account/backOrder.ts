/** The steps of the back button, topmost first. The first step that applies handles the press. */
import { type BackHolder, chatBack, inboxBack, settingsBack } from '#/ui/frame/backHolder';
import type { Account } from './account';

const ask = (holder: BackHolder) => holder.current?.() ?? false;

function handled(step: () => void): true {
  step();
  return true;
}

/** False when nothing used the press, so that the system leaves the app. */
export function goBack(account: Account): boolean {
  const { navigation, features } = account;
  const { zoom, profiles, openId, tab } = navigation.state.get();
  if (zoom) return handled(() => navigation.zoom());
  if (profiles.length > 0) return handled(navigation.closeProfile);
  if (features.findLast((feature) => feature.back?.(account))) return true;
  if (openId) return ask(chatBack) || handled(navigation.close);
  if (tab === 'settings' && ask(settingsBack)) return true;
  return tab === 'chats' ? ask(inboxBack) : handled(() => navigation.toTab('chats'));
}
