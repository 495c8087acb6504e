/** The pieces that the profiles of people and of chats are made of. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import type { roleIn } from '#/model/chats/directChats';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { Detail } from '#/ui/controls/texts';
import { Badge } from '#/ui/feedback/Badge';
import { Card } from '#/ui/layout/Card';
import { Avatar } from '#/ui/pictures/Avatar';
import type { ZoomTarget } from '#/ui/pictures/PhotoZoom';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';

/**
 * Derived from `roleIn`, so a role added there makes `ROLE_TEXTS` and the ranks in `ChatBody` fail
 * to compile until they cover it.
 */
export type Role = ReturnType<typeof roleIn>;

export const ROLE_TEXTS: Record<Role, TextKey> = {
  owner: 'mob.profile.role.owner',
  admin: 'mob.profile.role.admin',
  member: 'mob.profile.role.member',
};

const PICTURE_SIZE = 96;
/**
 * The diameter of the circle. The button around it is wider, to give the label room.
 */
const BUTTON_SIZE = 48;

/**
 * `subject` asks for no more than a zoom target, so a chat row and a person's profile both fit.
 */
interface TopProps {
  subject: ZoomTarget;
  online?: boolean;
  onZoom(target: ZoomTarget): void;
  /** The lines below the name. */
  children: ReactNode;
}

/**
 * The head of a profile: the picture, the name and whatever lines the caller adds. A press passes
 * on a new object with just name, hue and photo, which keeps the other fields of the subject out
 * of the zoom view.
 */
export function Top({ subject: { name, hue, photo }, online, onZoom, children }: TopProps) {
  const t = useT();
  return (
    <View style={styles.top}>
      <Tap
        role="button"
        aria-label={t('mob.profile.zoomOpen', { name })}
        feedback="none"
        onPress={() => onZoom({ name, hue, photo })}
      >
        <Avatar name={name} hue={hue} photo={photo} online={online} size={PICTURE_SIZE} />
      </Tap>
      <AppText heading={3} size="heading" weight="700" style={styles.name}>
        {name}
      </AppText>
      {children}
    </View>
  );
}

/**
 * A missing and an empty text both leave out the card, so callers can pass the bio unchecked.
 */
export function Bio({ text }: { text?: string }) {
  const t = useT();
  if (!text) return null;
  return (
    <Card>
      <Detail selectable label={t('mob.profile.bio')} value={text} />
    </Card>
  );
}

/**
 * Also draws a plain member, in a neutral tone. `ChatBody` skips that case in its list, while
 * `PersonBody` shows it.
 */
export function RoleChip({ role }: { role: Role }) {
  return <Badge label={useT()(ROLE_TEXTS[role])} tone={role === 'member' ? 'neutral' : 'accent'} />;
}

interface RoundButtonProps {
  icon: IconName;
  label: string;
  onPress(): void;
  /** Looks unavailable but can be pressed, so that it can say why. */
  dim?: boolean;
  /**
   * Disables the button as well as showing the spinner, so a second press cannot start the action
   * again.
   */
  busy: boolean;
}

/**
 * `dim` changes colours and opacity but does not disable; `busy` does. The spinner replaces the
 * icon inside a circle of fixed size, so nothing moves when an action starts.
 */
export function RoundButton({ icon, label, onPress, dim, busy }: RoundButtonProps) {
  const { c } = useTheme();
  return (
    <Tap
      role="button"
      aria-label={label}
      aria-busy={busy}
      disabled={busy}
      onPress={onPress}
      style={styles.button}
    >
      <View style={[styles.circle, { backgroundColor: c['accent-soft'] }, dim && styles.dim]}>
        {busy ? <Spinner size={20} /> : <Icon name={icon} color={c.accent} />}
      </View>
      <AppText size="small" weight="500" tone={dim ? 'fg-3' : 'fg'} style={styles.centred}>
        {label}
      </AppText>
    </Tap>
  );
}

/**
 * `dim` is applied to the circle alone; the label fades through its text tone instead.
 */
const styles = StyleSheet.create({
  top: { alignItems: 'center', gap: space.xxs },
  name: { textAlign: 'center', marginTop: space.sm },
  centred: { textAlign: 'center' },
  button: {
    minWidth: BUTTON_SIZE + space.xl,
    alignItems: 'center',
    gap: space.xs,
    padding: space.xs,
    borderRadius: radius.lg,
    overflow: 'hidden',
  },
  circle: {
    width: BUTTON_SIZE,
    height: BUTTON_SIZE,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  dim: { opacity: 0.4 },
});
