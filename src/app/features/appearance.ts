/** The language and the look that the first frame is rendered in. */
import type { Feature } from '#/app/feature';
import { initLocale } from '#/i18n/locale';
import { deviceLanguages, mobileLocaleStorage } from '#/ui/prefs/localePref';
import { initTextSizePref } from '#/ui/prefs/textSizePref';
import { initThemePref } from '#/ui/prefs/themePref';
import { initWallpaperPref } from '#/ui/prefs/wallpaperPref';

export const appearance: Feature = {
  readAtStart: [
    () => initLocale(mobileLocaleStorage, deviceLanguages()),
    initThemePref,
    initWallpaperPref,
    initTextSizePref,
  ],
};
