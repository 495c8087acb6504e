/** The rows of the members sheet, each with the actions that the user's own role allows. */
import { StyleSheet, View } from 'react-native';
import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { hueOf } from '#/model/people/hue';
import type { SpaceRole } from '#/model/records';
import type { ExcludedMember, SpaceMember } from '#/net/records';
import {
  canFollowGroup,
  canLetBackIn,
  canRemoveSpaceMember,
  canTransferSpace,
  rolesChangeableTo,
} from '#/spaces/core/members/roles';
import { memberSourceText } from '#/spaces/core/spaceTexts';
import { IconButton, type IconButtonProps } from '#/ui/controls/IconButton';
import { Muted } from '#/ui/controls/texts';
import { Badge } from '#/ui/feedback/Badge';
import { PersonRow } from '#/ui/layout/PersonRow';
import { Row } from '#/ui/layout/stacks';
import { useIsTextLarge } from '#/ui/theme/largeText';
import { RoleChips } from './RoleChips';
import { type Members, shownName } from './useMembers';

/**
 * Turns a member record into a row with picture, name, origin and role badge, and puts the buttons
 * for changing the role, following the group, transferring the space and removing below it. The
 * rules in the roles module decide from the user's own role which buttons show. A press goes to
 * the shared members object, whose busy flag disables the buttons of all rows while a change runs.
 * Which row is unfolded is the parent's state, passed in and reported back. Excluded people reuse
 * the same parts, with letting them back in as their one action.
 */
const personOf = (member: ExcludedMember) => ({
  name: shownName(member),
  hue: hueOf(member.userId),
  photo: member.avatar ? { user: member.userId, id: member.avatar } : undefined,
});

interface RowProps<Member> {
  member: Member;
  myRole?: SpaceRole;
  members: Members;
}

/**
 * The label is a text key here and not a finished text, because Action translates it and adds the
 * name itself.
 */
type ActionProps = RowProps<ExcludedMember> & Omit<IconButtonProps, 'label'> & { label: TextKey };

/**
 * The person's name is part of the label, as in "Remove · Ann", so that the same button can be
 * told apart from row to row by a screen reader. The remaining props are spread last, so a caller
 * that passes its own size or disabled overrides the values set here.
 */
function Action({ member, members, label, ...button }: ActionProps) {
  const named = `${useT()(label)} · ${shownName(member)}`;
  return <IconButton size={20} label={named} disabled={members.busy} {...button} />;
}

export interface MemberRowProps extends RowProps<SpaceMember> {
  isMe: boolean;
  /** The role choices are shown. */
  isUnfolded: boolean;
  onUnfold(isUnfolded: boolean): void;
}

export function MemberRow(props: MemberRowProps) {
  const { member, myRole, members, isMe, isUnfolded, onUnfold } = props;
  const t = useT();
  const person = personOf(member);
  // Nobody changes their own role here, so the user's own row gets no choices and no action
  // buttons. The length is checked again where the chips are drawn, which hides them when the
  // permitted roles run out while the row is still unfolded.
  const roles = isMe ? [] : rolesChangeableTo(myRole, member.role);
  const source = memberSourceText(member);
  // The badge is drawn in exactly one of two places: at the end of the row, or below the name when
  // the text is large.
  const isBadgeBelow = useIsTextLarge();
  const badge = (
    <Badge
      label={t(`shared.space.role.${member.role}`)}
      tone={member.role === 'owner' ? 'accent' : 'neutral'}
    />
  );
  async function pick(role: SpaceRole) {
    // A failed change leaves the choices unfolded, so the user can try again at once.
    if (await members.setRole(member.userId, role)) onUnfold(false);
  }
  // The chips get no value, so none is marked as the current role. The badge above shows that one.
  return (
    <View>
      <PersonRow
        person={person}
        numberOfLines={0}
        title={isMe ? `${isolate(person.name)} (${t('mob.space.members.you')})` : person.name}
        subtitle={
          <>
            {!!member.username && <Muted cap="ui">{`@${member.username}`}</Muted>}
            {!!source && <Muted cap="ui">{source}</Muted>}
            {isBadgeBelow && <Row>{badge}</Row>}
          </>
        }
        right={!isBadgeBelow && badge}
      />
      {!isMe && <MemberActions {...props} />}
      {isUnfolded && roles.length > 0 && (
        <Row style={styles.atEnd}>
          <RoleChips
            label={t('mob.space.members.changeRole')}
            roles={roles}
            disabled={members.busy}
            onPick={pick}
          />
        </Row>
      )}
    </View>
  );
}

/**
 * Changing the role only unfolds the choices, and following the group sends its request at once.
 * Transferring and removing ask for confirmation first, which happens in useMembers and not here.
 */
function MemberActions({ member, myRole, members, isUnfolded, onUnfold }: MemberRowProps) {
  const about = { member, members };
  return (
    <Row gap="xxs" style={styles.atEnd}>
      {rolesChangeableTo(myRole, member.role).length > 0 && (
        <Action
          {...about}
          icon="sliders"
          label="mob.space.members.changeRole"
          expanded={isUnfolded}
          onPress={() => onUnfold(!isUnfolded)}
        />
      )}
      {canFollowGroup(myRole, member) && (
        <Action
          {...about}
          icon="link"
          label="mob.space.members.follow"
          onPress={() => members.followGroup(member.userId)}
        />
      )}
      {canTransferSpace(myRole, member.role) && (
        <Action
          {...about}
          icon="key"
          label="mob.space.members.transfer"
          onPress={() => members.transfer(member)}
        />
      )}
      {canRemoveSpaceMember(myRole, member.role) && (
        <Action
          {...about}
          danger
          icon="personMinus"
          label="mob.space.members.remove"
          onPress={() => members.remove(member)}
        />
      )}
    </Row>
  );
}

/** Somebody of a linked group whom the space keeps out. */
export function ExcludedRow({ member, myRole, members }: RowProps<ExcludedMember>) {
  // Letting somebody back in is the same request as making a member follow the group. When the
  // user may not do it this is false, and the row has no action.
  const letBackIn = canLetBackIn(myRole, member) && (
    <Action
      member={member}
      members={members}
      icon="link"
      label="mob.space.members.follow"
      onPress={() => members.followGroup(member.userId)}
    />
  );
  return <PersonRow person={personOf(member)} numberOfLines={0} actions={letBackIn} />;
}

const styles = StyleSheet.create({ atEnd: { justifyContent: 'flex-end' } });
