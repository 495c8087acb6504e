/** The person a search has found; a press begins the chat. */
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { formatPhone } from '#/model/people/contactInput';
import { hueOf } from '#/model/people/hue';
import { PEOPLE } from '#/model/people/people';
import type { FoundUser } from '#/net/records';
import { AppText } from '#/ui/controls/AppText';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { Avatar } from '#/ui/pictures/Avatar';
import { useTheme } from '#/ui/theme/theme';
import { radius } from '#/ui/theme/tokens';

export interface FoundPersonProps {
  user: FoundUser;
  /** What was looked up. */
  value: string;
  busy: boolean;
  disabled: boolean;
  onPress(): void;
}

export function FoundPerson({ user, value, busy, disabled, onPress }: FoundPersonProps) {
  const t = useT();
  const { c } = useTheme();
  const name = user.name || t('mob.contacts.fallbackName');
  const action = t('mob.contacts.startChat');
  const isStill = busy || disabled;
  return (
    <Tap
      role="button"
      aria-label={`${name}, ${action}`}
      aria-disabled={isStill}
      aria-busy={busy}
      disabled={isStill}
      onPress={onPress}
      style={[styles.card, { backgroundColor: c['surface-2'] }]}
    >
      <Avatar name={name} hue={hueOf(user.id)} size={44} photo={PEOPLE.get(user.id)?.photo} />
      <View style={styles.texts}>
        <AppText size="lead" weight="600" numberOfLines={1}>
          {name}
        </AppText>
        <AppText tone="fg-2" numberOfLines={1}>
          {formatPhone(value)}
        </AppText>
      </View>
      {busy ? (
        <Spinner color={c.accent} />
      ) : (
        <AppText weight="600" tone="accent">
          {action}
        </AppText>
      )}
    </Tap>
  );
}

const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderRadius: radius.lg,
    overflow: 'hidden',
  },
  texts: { flex: 1, minWidth: 0 },
});
