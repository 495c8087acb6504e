/** The members page of a group, and the page that adds a member. */
import { FlatList, StyleSheet, View } from 'react-native';
import type { UserId } from '#/base/ids';
import type { SettingsView } from '#/chatSettings/sheet/settingsState';
import type { MemberHandlers } from '#/chatSettings/types';
import { t, useT } from '#/i18n/t';
import { groupE2eeError, refusalOf } from '#/model/chats/refusals';
import { saveFailedText } from '#/model/chats/saveFailedText';
import { nameOf, PEOPLE } from '#/model/people/people';
import { PeoplePicker } from '#/people/picker/PeoplePicker';
import { Button } from '#/ui/controls/Button';
import { Icon } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { Heading } from '#/ui/controls/texts';
import { WhileRoomy } from '#/ui/frame/WhileRoomy';
import { Divider } from '#/ui/layout/stacks';
import { Alert } from '#/ui/overlays/dialogs';
import { Avatar } from '#/ui/pictures/Avatar';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';
import { MemberRow } from './MemberRow';
import { MEMBER_ACTIONS, memberActions, roleOf } from './roles';

/**
 * Shared by the avatars of other members and by the box around the user's own icon, so names start
 * at the same place in both kinds of row.
 */
const AVATAR_SIZE = 32;

interface Props {
  view: SettingsView;
}

export function MemberList({ view }: Props) {
  const t = useT();
  const { chat, settings, update } = view;
  // The user comes first and is counted in the heading, so three ids in memberIds give 4. The ids
  // double as list keys, so "me" must not be in memberIds as well.
  const ids = ['me', ...chat.memberIds];
  // For anyone but an admin this is a falsy value rather than a button, which leaves the right
  // side of the heading empty.
  const add = settings.isAdmin && (
    <IconButton
      icon="personPlus"
      label={t('mob.group.add')}
      onPress={() => update({ page: 'addMember' })}
    />
  );
  return (
    <>
      <View style={styles.heading}>
        <Heading size="small" right={add}>{`${t('mob.group.members')} · ${ids.length}`}</Heading>
      </View>
      <FlatList
        data={ids}
        keyExtractor={(id) => id}
        ItemSeparatorComponent={Divider}
        renderItem={({ item }) =>
          item === 'me' ? (
            <MemberRow
              left={<OwnMark />}
              name={t('mob.group.you')}
              memberRole={roleOf(chat, 'me')}
            />
          ) : (
            <OtherMember view={view} id={item} />
          )
        }
      />
    </>
  );
}

/** Takes the place of an avatar, so that the user's row lines up with the others. */
function OwnMark() {
  const { c } = useTheme();
  return (
    <View style={styles.ownMark}>
      <Icon name="person" color={c['fg-2']} />
    </View>
  );
}

/**
 * Joins one member's role, permitted actions and handlers into a MemberRow. The row asks for
 * confirmation itself, so onChange here runs only after the user has agreed and can save at once.
 * A change without a role reaches onChangeMember as undefined, which stands for removing the
 * member.
 */
function OtherMember({ view, id }: Props & { id: UserId }) {
  const t = useT();
  const { chat, settings, busy, run, closeThen } = view;
  // Without onOpenPerson the row gets no press handler.
  const { onOpenPerson, onChangeMember } = settings;
  const name = nameOf(id);
  // An id can be missing from PEOPLE; the avatar then falls back to hue 0 and no photo.
  const person = PEOPLE.get(id);
  return (
    <MemberRow
      name={name}
      memberRole={roleOf(chat, id)}
      left={<Avatar name={name} hue={person?.hue ?? 0} photo={person?.photo} size={AVATAR_SIZE} />}
      label={t('mob.profile.memberOpen', { name })}
      onPress={onOpenPerson && closeThen(() => onOpenPerson(id))}
      changes={memberActions(chat, id).map((action) => MEMBER_ACTIONS[action])}
      busy={busy}
      onChange={({ role }) => run(() => onChangeMember(id, role))}
    />
  );
}

/**
 * Picks the text by the refusal's code: missing keys have an explanation of their own, and other
 * errors get the general text for a failed save. It runs outside rendering, where a hook can't be
 * called, so it uses the imported t.
 */
function alertNotAdded(error: unknown) {
  const lacksKeys = refusalOf(error).code === 'members_without_keys';
  const reason = lacksKeys ? groupE2eeError(error) : saveFailedText(error);
  Alert.alert(t('mob.sheet.failedSave'), reason);
}

/**
 * Offers the candidates minus those already in the group. Picking someone and cancelling both lead
 * back to the members page.
 */
export function AddMember({
  view: { chat, run, update },
  members,
}: Props & { members: MemberHandlers }) {
  const t = useT();
  const back = () => update({ page: 'members' });
  return (
    <>
      <PeoplePicker
        people={members.candidates}
        exclude={chat.memberIds}
        lookup={members.lookup}
        onPick={({ id }) => {
          // The page changes before the save has finished, so the picker is gone by the time an
          // error arrives. That is why a failure is reported in an alert and not on this page.
          back();
          void run(() => members.add(id), alertNotAdded);
        }}
      />
      <WhileRoomy style={styles.cancel}>
        <Button variant="secondary" label={t('mob.common.cancel')} onPress={back} />
      </WhileRoomy>
    </>
  );
}

const styles = StyleSheet.create({
  heading: { paddingLeft: GUTTER, paddingRight: space.xs },
  ownMark: { width: AVATAR_SIZE, alignItems: 'center' },
  cancel: { marginHorizontal: GUTTER, marginTop: space.sm },
});
