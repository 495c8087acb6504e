/** The choices that the first frame depends on. None of them can fail or hold up the start. */

import { initLocale } from '#/i18n/locale';
import { deviceLanguages, mobileLocaleStorage } from '#/ui/prefs/localePref';
import { initTextSizePref } from '#/ui/prefs/textSizePref';
import { initThemePref } from '#/ui/prefs/themePref';
import { initVoicePlayedPref } from '#/ui/prefs/voicePlayedPref';
import { initWallpaperPref } from '#/ui/prefs/wallpaperPref';

export async function readPreferences(): Promise<void> {
  await Promise.allSettled([
    initLocale(mobileLocaleStorage, deviceLanguages()),
    initThemePref(),
    initWallpaperPref(),
    initTextSizePref(),
    initVoicePlayedPref(),
  ]);
}
