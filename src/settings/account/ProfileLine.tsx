/** One centred line of the own profile, which opens its editor when pressed. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText, type AppTextProps } from '#/ui/controls/AppText';
import { Icon } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { useTheme } from '#/ui/theme/theme';
import { radius, space, TOUCH } from '#/ui/theme/tokens';

/**
 * Shows one text of the profile, or a paler italic replacement when it is empty. With onEdit the
 * line is a button with an edit icon, otherwise a plain view. Screen readers get the label and the
 * text as one phrase, placed on the button if there is one and on the text if not.
 */
export interface ProfileLineProps extends Pick<AppTextProps, 'size' | 'tone' | 'weight'> {
  /** What the line is, for screen readers. */
  label: string;
  text: string;
  /** Shown in place of an empty text. */
  empty: string;
  onEdit?(): void;
}

export function ProfileLine({ label, text, empty, onEdit, ...look }: ProfileLineProps) {
  const t = useT();
  const { c } = useTheme();
  // With the label "Bio", no text and "Add a bio" as the replacement, this gives "Bio: Add a bio".
  const spoken = `${label}: ${text || empty}`;
  // The tone for an empty text is spread after the caller's look, so it overrides a tone that was
  // passed in.
  const value = (
    <AppText
      {...look}
      {...(!text && { tone: 'fg-3' })}
      accessibilityLabel={onEdit ? undefined : spoken}
      numberOfLines={2}
      style={[styles.text, !text && styles.empty]}
    >
      {text || empty}
    </AppText>
  );
  if (!onEdit) return <View style={styles.line}>{value}</View>;
  return (
    <Tap
      role="button"
      aria-label={spoken}
      accessibilityHint={t('mob.settings.editHint')}
      onPress={onEdit}
      style={styles.line}
    >
      {value}
      <Icon name="edit" size={15} color={c.accent} />
    </Tap>
  );
}

const styles = StyleSheet.create({
  line: {
    minHeight: TOUCH,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.sm,
    paddingHorizontal: space.md,
    borderRadius: radius.md,
  },
  text: { flexShrink: 1, textAlign: 'center' },
  empty: { fontStyle: 'italic' },
});
