/** The header bar of a page that has a way back. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { TextButton } from '#/ui/controls/TextButton';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { HeaderWhileRoomy } from './WhileRoomy';

export interface SubHeaderProps {
  title: string;
  /** A muted line under the title. */
  subtitle?: string;
  onBack(): void;
  backLabel?: string;
  /** The text of a button that replaces the back arrow. */
  cancel?: string;
  right?: ReactNode;
  /** Announces changes of the title, such as a save state. */
  live?: boolean;
  danger?: boolean;
}

export function SubHeader({
  title,
  subtitle,
  onBack,
  backLabel,
  cancel,
  right,
  live,
  danger,
}: SubHeaderProps) {
  const t = useT();
  const { c } = useTheme();
  return (
    <HeaderWhileRoomy style={[styles.bar, { borderBottomColor: c.divider }]}>
      {cancel ? (
        <TextButton label={cancel} onPress={onBack} />
      ) : (
        <IconButton
          icon="back"
          label={backLabel ?? t('mob.chat.back')}
          color={c.fg}
          onPress={onBack}
        />
      )}
      <View style={styles.title}>
        <AppText
          heading={1}
          aria-live={live ? 'polite' : undefined}
          size="title"
          // Beside three buttons, a larger state would break inside its words.
          cap={live ? 'chrome' : 'ui'}
          weight="600"
          tone={danger ? 'danger' : 'fg'}
          numberOfLines={2}
        >
          {title}
        </AppText>
        {!!subtitle && (
          <AppText size="meta" tone="fg-3">
            {subtitle}
          </AppText>
        )}
      </View>
      {right}
    </HeaderWhileRoomy>
  );
}

const styles = StyleSheet.create({
  bar: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingHorizontal: space.xs,
    borderBottomWidth: 1,
  },
  title: { flex: 1, paddingVertical: space.xs },
});
