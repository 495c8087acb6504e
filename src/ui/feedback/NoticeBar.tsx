/** A notice of one or two sentences that stays until the user closes it. */

import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius } from '#/ui/theme/tokens';

export interface NoticeBarProps {
  text: string;
  onDismiss(): void;
}

export function NoticeBar({ text, onDismiss }: NoticeBarProps) {
  const t = useT();
  const { c } = useTheme();
  return (
    <View
      role="alert"
      aria-live="polite"
      style={[styles.bar, { backgroundColor: c['accent-soft'] }]}
    >
      <AppText cap="none" style={styles.text}>
        {text}
      </AppText>
      <IconButton icon="close" size={18} label={t('mob.notice.dismiss')} onPress={onDismiss} />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    marginHorizontal: GUTTER,
    marginBottom: 8,
    paddingLeft: 14,
    paddingRight: 2,
    borderRadius: radius.md,
  },
  text: { flex: 1, paddingVertical: 10 },
});
