/** The header of an open space: its name, the user's role, and the ways to its members and menu. */
import { StyleSheet, View } from 'react-native';
import { t, useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { canWriteSpace } from '#/spaces/core/members/roles';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { Tap } from '#/ui/controls/Tap';
import { HeaderWhileRoomy } from '#/ui/frame/WhileRoomy';
import { SpaceAvatar } from '#/ui/pictures/SpaceAvatar';
import { useTheme } from '#/ui/theme/theme';
import { radius, space, TOUCH } from '#/ui/theme/tokens';

/** Viewers of forms and draws can do more than read, so their texts have a suffix. */
export const viewerKey = (
  key: 'mob.space.readOnlyShort' | 'mob.space.info.canRead',
  { spaceType }: ChatRow,
) => (spaceType === 'form' || spaceType === 'draw' ? (`${key}.${spaceType}` as const) : key);

/**
 * Builds the line from up to three parts. Parts that don't apply are false or undefined, and the
 * filter drops them before the join, so no separator is left hanging. The count is one more than
 * memberIds holds: three ids show as 4 members.
 */
function subtitleOf(chat: ChatRow): string {
  return [
    chat.role && t(`shared.space.role.${chat.role}`),
    t('shared.members', { n: chat.memberIds.length + 1 }),
    !canWriteSpace(chat.role) && t(viewerKey('mob.space.readOnlyShort', chat)),
  ]
    .filter(Boolean)
    .join(' · ');
}

/**
 * The header only reports taps. What a tap opens, and whether back leaves the space, is up to the
 * screen that passes the callbacks.
 */
export interface SpaceHeaderProps {
  chat: ChatRow;
  onBack(): void;
  onInfo(): void;
  onMembers(): void;
  onMenu(): void;
}

export function SpaceHeader({ chat, onBack, onInfo, onMembers, onMenu }: SpaceHeaderProps) {
  const t = useT();
  const { c } = useTheme();
  // Used twice: as the visible second line, and as the accessibility hint of the tappable area,
  // whose label mentions only the name of the space.
  const subtitle = subtitleOf(chat);
  return (
    <HeaderWhileRoomy style={[styles.bar, { borderBottomColor: c.divider }]}>
      <IconButton icon="back" label={t('mob.chat.back')} color={c.fg} onPress={onBack} />
      <Tap
        role="button"
        aria-label={t('mob.space.info.open', { name: chat.name })}
        accessibilityHint={subtitle}
        onPress={onInfo}
        style={styles.identity}
      >
        <SpaceAvatar type={chat.spaceType} hue={chat.hue} size={40} />
        <View style={styles.texts}>
          <AppText size="lead" weight="600" numberOfLines={1}>
            {chat.name}
          </AppText>
          <AppText size="meta" tone="fg-3" cap="chrome" numberOfLines={2}>
            {subtitle}
          </AppText>
        </View>
      </Tap>
      <IconButton icon="people" label={t('mob.space.members.title')} onPress={onMembers} />
      <IconButton icon="moreVertical" label={t('mob.space.menu')} onPress={onMenu} />
    </HeaderWhileRoomy>
  );
}

/**
 * The identity area takes the width that the three icon buttons leave, and the texts take what the
 * avatar leaves of that. minWidth: 0 lets them become narrower than their content, so a long name
 * is cut to one line. The bar has a minimum height, not a fixed one, so it can grow with a
 * subtitle of two lines.
 */
const styles = StyleSheet.create({
  bar: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    padding: space.xs,
    borderBottomWidth: 1,
  },
  identity: {
    flex: 1,
    minHeight: TOUCH,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  texts: { flex: 1, minWidth: 0 },
});
