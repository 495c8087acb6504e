/** The choices that the first frame depends on. None of them can fail or hold up the start. */
import { initTextSizePref } from '../chat/textSizePref';
import { initLocale } from '../i18n/locale';
import { deviceLanguages, mobileLocaleStorage } from '../ui/localePref';
import { initThemePref } from '../ui/themePref';
import { initVoicePlayedPref } from '../ui/voicePlayedPref';
import { initWallpaperPref } from '../ui/wallpaperPref';

export async function readPreferences(): Promise<void> {
  await Promise.allSettled([
    initLocale(mobileLocaleStorage, deviceLanguages()),
    initThemePref(),
    initWallpaperPref(),
    initTextSizePref(),
    initVoicePlayedPref(),
  ]);
}
