/** One winner with their place, during the reveal and in the result. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

/**
 * The place is shown as given, so the caller has to count from 1.
 */
export function WinnerCard({ place, name }: { place: number; name: string }) {
  const { c } = useTheme();
  const label = useT()('mob.draw.winnerN', { n: place });
  // `accessible` and the joined label make the card a single element for a screen reader, which
  // then hears place and name together and not as two separate texts.
  return (
    <View
      accessible
      role="group"
      aria-label={`${label}: ${name}`}
      style={[styles.card, { backgroundColor: c['accent-soft'] }]}
    >
      <AppText size="small" weight="600" tone="accent">
        {label}
      </AppText>
      <AppText size="heading" weight="700">
        {name}
      </AppText>
    </View>
  );
}

const styles = StyleSheet.create({
  card: { gap: space.xxs, padding: space.lg, borderRadius: radius.lg },
});
