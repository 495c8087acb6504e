/** The app's language: that of the device, or one that the user chooses. */

import {
  chooseLocale,
  detectLocale,
  followDeviceLocale,
  LOCALES,
  type LocaleCode,
  localeName,
  useFollowsDeviceLocale,
  useLocale,
} from '#/i18n/locale';
import { useT } from '#/i18n/t';
import { wantSettingsPage } from '#/settings/pageRequests';
import { OptionList } from '#/ui/choices/OptionList';
import { RowGroup } from '#/ui/layout/RowGroup';
import { deviceLanguages, mobileLocaleStorage } from '#/ui/prefs/localePref';

/**
 * Offers the device's language and the app's locales in one list and stores the choice. The value
 * "device" is not a locale code but means following the device, and its label names the language
 * detected at present. When a choice will change the language, this page is requested before the
 * choice is stored, since the request has to be in place when the app remounts.
 */
type Choice = LocaleCode | 'device';

export function LanguageSection() {
  const t = useT();
  const language = useLocale();
  const followsDevice = useFollowsDeviceLocale();
  const detected = detectLocale(deviceLanguages());
  const options: { value: Choice; label: string }[] = [
    { value: 'device', label: t('shared.lang.device', { language: localeName(detected) }) },
    ...LOCALES.map(({ code, name }) => ({ value: code, label: name })),
  ];
  function choose(choice: Choice) {
    if (choice === 'device' && followsDevice) return;
    // A new language remounts the app, and the user should stay on this page.
    if ((choice === 'device' ? detected : choice) !== language) wantSettingsPage('appearance');
    // If the app follows a German device and the user picks German, the language stays the same
    // and no page is requested, yet the choice is stored as an explicit one.
    if (choice !== 'device') void chooseLocale(mobileLocaleStorage, choice);
    else void followDeviceLocale(mobileLocaleStorage, deviceLanguages());
  }
  return (
    <RowGroup title={t('mob.settings.language')} note={t('mob.settings.languageNote')}>
      <OptionList
        label={t('mob.settings.language')}
        options={options}
        value={followsDevice ? 'device' : language}
        onChange={choose}
      />
    </RowGroup>
  );
}
