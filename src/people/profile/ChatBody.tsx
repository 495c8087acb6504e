/** The overview of a group or channel. A channel's subscribers are not listed. */
import { useState } from 'react';
import { formatNumber } from '#/i18n/formats';
import { useT } from '#/i18n/t';
import { roleIn } from '#/model/chats/directChats';
import { PEOPLE, personName } from '#/model/people/people';
import type { ChatRow } from '#/model/records';
import { AppText } from '#/ui/controls/AppText';
import { Muted } from '#/ui/controls/texts';
import { ListRow } from '#/ui/layout/ListRow';
import { PersonRow } from '#/ui/layout/PersonRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { nameColor } from '#/ui/theme/nameColor';
import { useTheme } from '#/ui/theme/theme';
import { Bio, ROLE_TEXTS, type Role, RoleChip, Top } from './profileParts';
import type { ProfileHandlers } from './types';

/**
 * Takes the handlers by name from `ProfileHandlers`, so their signatures stay in one place.
 */
export interface ChatBodyProps
  extends Pick<
    ProfileHandlers,
    'onZoom' | 'onOpenPerson' | 'onSettings' | 'onMembers' | 'onSpaces'
  > {
  chat: ChatRow;
}

/**
 * Sort order in the member list, lowest first. Being a `Record`, it fails to compile when a role
 * is missing.
 */
const RANKS: Record<Role, number> = { owner: 0, admin: 1, member: 2 };
/**
 * How many other members show at first; the user's own row comes on top of these.
 */
const FIRST_MEMBERS = 10;

const isActive = ({ live, removed }: ChatRow) => Boolean(live) && !removed;
/**
 * An owner or admin of a chat that is no longer active manages nothing.
 */
const canManage = (chat: ChatRow) => isActive(chat) && roleIn(chat, 'me') !== 'member';
/**
 * Adds one for the user, who has a separate row in `Members`: 12 ids give 13.
 */
const memberCount = ({ memberIds }: ChatRow) => memberIds.length + 1;

/**
 * Shows a channel's `members` as it stands, but counts a group's members from their ids. A removed
 * chat loses the line with the user's role and the links, while a group keeps its member list.
 */
export function ChatBody(props: ChatBodyProps) {
  const { chat, onZoom } = props;
  const t = useT();
  const isChannel = chat.type === 'channel';
  return (
    <>
      <Top subject={chat} onZoom={onZoom}>
        <AppText tone="fg-2">
          {isChannel ? chat.members : t('mob.profile.members', { n: memberCount(chat) })}
        </AppText>
        {!chat.removed && (
          <Muted>{t('mob.profile.myRole', { role: t(ROLE_TEXTS[roleIn(chat, 'me')]) })}</Muted>
        )}
      </Top>
      <Bio text={chat.bio} />
      {isActive(chat) && <Links {...props} />}
      {!isChannel && <Members {...props} />}
    </>
  );
}

/**
 * Rendered for active chats alone. The settings row is there for each of them, the other two
 * depend on the type of chat, the user's role and whether `onSpaces` was passed.
 */
function Links({ chat, onSpaces, onMembers, onSettings }: ChatBodyProps) {
  const t = useT();
  const { id, type } = chat;
  return (
    <RowGroup>
      {type === 'group' && onSpaces && (
        <ListRow
          icon="notebook"
          title={t('shared.space.link.title')}
          onPress={() => onSpaces(id)}
        />
      )}
      {type !== 'channel' && canManage(chat) && (
        <ListRow icon="people" title={t('mob.group.manageMembers')} onPress={() => onMembers(id)} />
      )}
      <ListRow icon="sliders" title={t('mob.profile.settings')} onPress={() => onSettings(id)} />
    </RowGroup>
  );
}

/**
 * Lists the user first, then the others by rank. `ProfileSheet` keys the body by chat, so an
 * expanded list is folded again for the next chat.
 */
function Members({ chat, onOpenPerson, onMembers }: ChatBodyProps) {
  const t = useT();
  const [showsAll, setShowsAll] = useState(false);
  // `map` makes a new array, so sorting leaves `chat.memberIds` untouched. The sort is stable: a
  // member, an owner and an admin become owner, admin, member, and equals keep their order.
  const ranked = chat.memberIds
    .map((id) => ({ id, role: roleIn(chat, id) }))
    .sort((a, b) => RANKS[a.role] - RANKS[b.role]);
  // With 12 ids, 10 rows show and the last row offers all 13. Pressing it opens the member
  // management for those who can manage, and unfolds the list here for the others.
  const shown = showsAll ? ranked : ranked.slice(0, FIRST_MEMBERS);
  const count = memberCount(chat);
  return (
    <RowGroup title={`${t('mob.group.members')} · ${formatNumber(count)}`}>
      {!chat.removed && (
        <PersonRow
          person={{ name: t('mob.profile.you'), hue: chat.hue }}
          right={chipFor(roleIn(chat, 'me'))}
        />
      )}
      {shown.map(({ id, role }) => (
        <Member key={id} {...{ id, role, chat }} onPress={() => onOpenPerson(id, chat.id)} />
      ))}
      {shown.length < ranked.length && (
        <ListRow
          tone="accent"
          title={t('mob.profile.seeAllMembers', { n: count })}
          onPress={() => (canManage(chat) ? onMembers(chat.id) : setShowsAll(true))}
        />
      )}
    </RowGroup>
  );
}

/**
 * Gives `false` for a plain member, which React renders as nothing.
 */
const chipFor = (role: Role) => role !== 'member' && <RoleChip role={role} />;

interface MemberProps {
  id: string;
  role: Role;
  chat: ChatRow;
  onPress(): void;
}

/**
 * The chip is a visual cue, so the spoken label names the role too, unless it is a plain member.
 */
function Member({ id, role, chat, onPress }: MemberProps) {
  const t = useT();
  const theme = useTheme();
  // May be undefined. The row then has no photo, takes the chat's hue and leaves the name to
  // `personName`.
  const known = PEOPLE.get(id);
  const name = personName(known?.name);
  const hue = known?.hue ?? chat.hue;
  const label = t('mob.profile.memberOpen', { name });
  return (
    <PersonRow
      person={{ name, hue, photo: known?.photo }}
      numberOfLines={0}
      titleColor={nameColor(theme, hue, 'card')}
      label={role === 'member' ? label : `${label}, ${t(ROLE_TEXTS[role])}`}
      right={chipFor(role)}
      onPress={onPress}
    />
  );
}
