/**
 * The browser's entry. It loads the storage that modules read synchronously, then renders the app.
 */
import { createRoot } from 'react-dom/client';
import { InteractionManager } from 'react-native';
import { getLocale, startLocale, subscribeLocale } from '#/i18n/locale';
import { preloadPlatform } from '#/platform/preload';
import { OtherWindow } from './start/OtherWindow';

// Without a deadline, lists render their next items in an idle callback. On a busy machine the
// browser can withhold that for minutes, and a list then seems to end early. With one they use timers.
InteractionManager.setDeadline(50);

async function start() {
  const page = createRoot(document.getElementById('root')!);
  await preloadPlatform(() => page.render(<OtherWindow />));
  // Screen readers choose their pronunciation by the page's language.
  subscribeLocale(() => {
    document.documentElement.lang = getLocale();
  });
  const { Root } = await import('./start/Root');
  page.render(<Root />);
}

/** Every control and message in each of its states, to look at while building: `/#gallery`. */
async function showGallery() {
  const { GalleryScreen } = await import('../../dev/GalleryScreen');
  const { BubbleGallery } = await import('../../dev/BubbleGallery');
  const { MediaGallery } = await import('../../dev/MediaGallery');
  createRoot(document.getElementById('root')!).render(
    <GalleryScreen>
      <MediaGallery />
      <BubbleGallery />
    </GalleryScreen>,
  );
}

const publicFormToken = () => /^#\/f\/(.+)$/.exec(location.hash)?.[1];

/** The page behind a form's public link. The app doesn't start there, so it needs no account. */
async function showPublicForm(token: string) {
  const { PublicFormPage } = await import('#/spaces/forms/publicLink/PublicFormPage.web');
  document.documentElement.lang = startLocale(null, navigator.languages);
  createRoot(document.getElementById('root')!).render(<PublicFormPage token={token} />);
}

async function showPage(formToken: string | undefined) {
  const asked = new URLSearchParams(location.search).get('fontScale');
  const fontScale = Number(asked ?? import.meta.env.VITE_FONT_SCALE);
  if (fontScale > 0) (await import('../../dev/largeText')).imitateFontScale(fontScale);
  if (formToken) await showPublicForm(formToken);
  else if (__DEV__ && location.hash === '#gallery') await showGallery();
  else await start();
}

const token = publicFormToken();
// A link that is pasted over this page's address changes only the fragment and loads nothing.
addEventListener('hashchange', () => publicFormToken() !== token && location.reload());
void showPage(token);
