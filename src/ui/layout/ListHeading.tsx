/** The small heading above a part of a long list. */
import { StyleSheet } from 'react-native';
import { getLocale } from '#/i18n/locale';
import { AppText } from '#/ui/controls/AppText';
import { GUTTER, space } from '#/ui/theme/tokens';

/**
 * The capitals follow the rules of the locale that `getLocale` returns, so a Turkish "i" becomes
 * "İ". This works on the text itself, which is why `children` has to be one string.
 */
export function ListHeading({ children, upperCase }: { children: string; upperCase?: boolean }) {
  return (
    <AppText heading={2} size="meta" weight="700" tone="fg-3" style={styles.heading}>
      {upperCase ? children.toLocaleUpperCase(getLocale()) : children}
    </AppText>
  );
}

const styles = StyleSheet.create({
  heading: {
    paddingHorizontal: GUTTER,
    paddingTop: space.lg,
    paddingBottom: space.xs,
    letterSpacing: 0.5,
  },
});
