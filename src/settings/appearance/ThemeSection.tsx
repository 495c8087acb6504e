/** The theme: light, dark, or that of the device. */

import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { Segmented } from '#/ui/choices/Segmented';
import type { IconName } from '#/ui/controls/Icon';
import { RowGroup } from '#/ui/layout/RowGroup';
import { setThemePref, type ThemePref, useThemePref } from '#/ui/prefs/themePref';
import { useTheme } from '#/ui/theme/theme';

/**
 * Lets the user choose a theme and notes which one is in use. The two come from different hooks
 * and can differ: with "system" chosen on a dark device, the control shows "system" while the note
 * says dark. Labels are kept as keys and translated on rendering, so they follow the language.
 */
const CHOICES: readonly { value: ThemePref; label: TextKey; icon: IconName }[] = [
  { value: 'system', label: 'mob.settings.themeSystem', icon: 'monitor' },
  { value: 'light', label: 'mob.settings.themeLight', icon: 'sun' },
  { value: 'dark', label: 'mob.settings.themeDark', icon: 'moon' },
];

export function ThemeSection() {
  const t = useT();
  const { name } = useTheme();
  const chosen = useThemePref();
  // Any theme name other than "dark" is reported as light.
  const inUse = name === 'dark' ? 'mob.settings.usingDark' : 'mob.settings.usingLight';
  return (
    <RowGroup bare title={t('mob.settings.theme')} note={t(inUse)}>
      <Segmented
        label={t('mob.settings.theme')}
        options={CHOICES.map((choice) => ({ ...choice, label: t(choice.label) }))}
        value={chosen}
        onChange={setThemePref}
      />
    </RowGroup>
  );
}
