/** The app's language: the device's, or one of its own. */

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
import { OptionList } from '#/ui/choices/OptionList';
import { RowGroup } from '#/ui/layout/RowGroup';
import { deviceLanguages, mobileLocaleStorage } from '#/ui/prefs/localePref';

/**
 * The languages are offered as one list, with the device's own setting as an extra first option.
 * The selected value is derived from two hooks: `device` while the device is followed, otherwise
 * the locale in use. A choice goes to the locale functions together with the storage, and no copy
 * of it is kept here.
 */
type Choice = LocaleCode | 'device';

export function LanguageSection() {
  const t = useT();
  const language = useLocale();
  const followsDevice = useFollowsDeviceLocale();
  // Detected even while another language is chosen, so the first option can name what it would
  // lead to.
  const deviceLanguage = localeName(detectLocale(deviceLanguages()));
  const options: { value: Choice; label: string }[] = [
    { value: 'device', label: t('shared.lang.device', { language: deviceLanguage }) },
    ...LOCALES.map(({ code, name }) => ({ value: code, label: name })),
  ];
  // Choosing the device option while it is already followed does nothing.
  function choose(choice: Choice) {
    if (choice !== 'device') void chooseLocale(mobileLocaleStorage, choice);
    else if (!followsDevice) void followDeviceLocale(mobileLocaleStorage, deviceLanguages());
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
