/** The browser's way in: the same root, once the entries that modules read while loading are at hand. */
import { createRoot } from 'react-dom/client';
import { getLocale, subscribeLocale } from '#/i18n/locale';
import { preloadPlatform } from '#/platform/preload';
import { OtherWindow } from './start/OtherWindow';

async function start() {
  const page = createRoot(document.getElementById('root')!);
  await preloadPlatform(() => page.render(<OtherWindow />));
  // Screen readers pronounce the page by it.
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

async function startInDevelopment() {
  const fontScale = Number(new URLSearchParams(location.search).get('fontScale'));
  if (fontScale > 0) (await import('../../dev/largeText')).imitateFontScale(fontScale);
  await (location.hash === '#gallery' ? showGallery() : start());
}

void (__DEV__ ? startInDevelopment() : start());
