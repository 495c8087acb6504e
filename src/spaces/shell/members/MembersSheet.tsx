/** Who is in a space and in which role. Owners and admins add, change and remove members here. */
import { useState } from 'react';
import { View } from 'react-native';
import { keyIn, useT } from '#/i18n/t';
import type { Person } from '#/model/people/person';
import type { SpaceRole } from '#/model/records';
import type { SpaceMember, SpaceRoster } from '#/net/records';
import { ChosenPeople } from '#/people/picker/ChosenPeople';
import { PeoplePicker } from '#/people/picker/PeoplePicker';
import { mustTransferBeforeLeaving, rolesOffered } from '#/spaces/core/members/roles';
import { compareText } from '#/spaces/core/values/order';
import type { SpaceScreenProps } from '#/spaces/shell/types';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { IconButton } from '#/ui/controls/IconButton';
import { ErrorText, Heading, Label, Muted } from '#/ui/controls/texts';
import { Loading } from '#/ui/feedback/Loaded';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { Notice } from '#/ui/feedback/Notice';
import { Divider, Stack } from '#/ui/layout/stacks';
import { Sheet, type SheetProps } from '#/ui/overlays/Sheet';
import { ExcludedRow, MemberRow } from './MemberRows';
import { RoleChips } from './RoleChips';
import { type Members, useMembers } from './useMembers';

/**
 * Shows a space's members in one sheet with two pages, the list and a picker for adding people.
 * useMembers loads the roster and runs the changes, and both pages show its error and busy state.
 * The member rows come from latest, which the screen supplies, while the roster gives the excluded
 * people, the number without room and the ids that the picker leaves out. The list still waits for
 * the roster, so no row shows before that has loaded.
 */
const ROLE_ORDER: readonly SpaceRole[] = ['owner', 'admin', 'editor', 'viewer'];

/**
 * The place in ROLE_ORDER decides first: an admin (1) against a viewer (3) gives -2, so the admin
 * comes first. Equal roles give 0, which is falsy, and only then are the joining times compared as
 * text.
 */
const byRoleThenAge = (a: SpaceMember, b: SpaceMember) =>
  ROLE_ORDER.indexOf(a.role) - ROLE_ORDER.indexOf(b.role) ||
  compareText(a.joinedAt ?? '', b.joinedAt ?? '');

export interface MembersSheetProps
  extends Pick<SpaceScreenProps, 'chat' | 'meId' | 'people' | 'lookup' | 'actions'> {
  readRoster(): Promise<SpaceRoster>;
  /** The screen reads them again whenever the space changes. */
  latest: readonly SpaceMember[];
  onClose(): void;
}

export function MembersSheet(props: MembersSheetProps) {
  const { chat, actions, readRoster, onClose } = props;
  const t = useT();
  const members = useMembers(chat, actions, readRoster);
  const { roster, busy, error } = members;
  // Both hooks sit above the switch between the pages, so turning to the add page and back neither
  // loads the roster again nor loses the role picked there. RosterList does unmount, and forgets
  // which row was unfolded.
  const adding = useAddPage(props, members);
  const frame = { closeLabel: t('mob.space.members.close'), onClose };
  // The type of the page leaves out onClose, so the handler from the frame stays in force although
  // the page is spread after it.
  if (adding.page) return <Sheet {...frame} {...adding.page} />;
  // The add button shows only if the user's own role can give out at least one role.
  return (
    <Sheet
      {...frame}
      title={t('mob.space.members.title')}
      right={
        rolesOffered(chat.role).length > 0 && (
          <IconButton
            icon="personPlus"
            label={t('mob.space.members.add')}
            disabled={busy}
            onPress={adding.open}
          />
        )
      }
      toolbar={error && <ErrorText>{error}</ErrorText>}
    >
      {roster.failed && <LoadFailed onRetry={roster.reload} />}
      {!roster.failed && !roster.value && <Loading />}
      {roster.value && <RosterList {...props} members={members} roster={roster.value} />}
      <Muted>{t('mob.space.members.help')}</Muted>
    </Sheet>
  );
}

type RosterListProps = MembersSheetProps & { members: Members; roster: SpaceRoster };

function RosterList({ chat: { role: myRole }, meId, members, roster, latest }: RosterListProps) {
  const t = useT();
  // One id serves the whole list, so unfolding a second row folds the first.
  const [unfoldedId, setUnfoldedId] = useState<string>();
  // toSorted returns a new array, which matters because latest belongs to the screen and must not
  // be reordered. An owner gets no button for leaving, only the hint when
  // mustTransferBeforeLeaving calls for it.
  return (
    <>
      <View>
        {latest.toSorted(byRoleThenAge).map((member) => (
          <View key={member.userId}>
            <MemberRow
              {...{ member, myRole, members }}
              isMe={member.userId === meId}
              isUnfolded={member.userId === unfoldedId}
              onUnfold={(isUnfolded) => setUnfoldedId(isUnfolded ? member.userId : undefined)}
            />
            <Divider />
          </View>
        ))}
      </View>
      {roster.excluded.length > 0 && (
        <View>
          <Heading size="small">{t('mob.space.members.excluded')}</Heading>
          {roster.excluded.map((member) => (
            <ExcludedRow key={member.userId} {...{ member, myRole, members }} />
          ))}
        </View>
      )}
      {roster.noRoom > 0 && (
        <Notice tone="warn">{t('mob.space.members.noRoom', { n: roster.noRoom })}</Notice>
      )}
      {mustTransferBeforeLeaving(myRole, latest.length) && (
        <Muted>{t('mob.space.members.ownerHint')}</Muted>
      )}
      {myRole !== 'owner' && (
        <Button
          variant="danger-ghost"
          icon="logout"
          label={t('mob.space.members.leave')}
          disabled={members.busy}
          onPress={members.leave}
        />
      )}
    </>
  );
}

/** The sub-page for adding people. `page` holds its props for the sheet while it is open. */
function useAddPage({ chat, meId, people, lookup }: MembersSheetProps, members: Members) {
  const t = useT();
  // Undefined means that the page is closed, and an empty array that it is open with nobody
  // chosen. An empty array is truthy, so the check below tells the two apart.
  const [chosen, setChosen] = useState<readonly Person[]>();
  // Outlives the closing of the page, unlike the chosen people, so the next opening starts with
  // the role picked last.
  const [role, setRole] = useState<SpaceRole>('editor');
  // Builds a handler and does not act by itself. Both directions clear the error, because the two
  // pages share it and a failed removal would otherwise show up under the picker.
  const turnTo = (next: typeof chosen) => () => {
    members.setError();
    setChosen(next);
  };
  const [open, close] = [turnTo([]), turnTo(undefined)];
  // No hook may be called below this line, as the rest runs only while the page is open.
  if (!chosen) return { open };

  const chosenIds = chosen.map(({ id }) => id);
  // Until the roster has loaded, the ids in the chat row stand in, so known members are left out
  // of the picker from the start.
  const memberIds = members.roster.value?.members.map(({ userId }) => userId) ?? chat.memberIds;
  // The page closes only if the change was made. After a failure the chosen people and the role
  // stay as they were, next to the error.
  const add = async () => (await members.add(chosenIds, role)) && close();
  // Picking a person adds them to the chosen ones, whose ids are excluded in turn, so nobody can
  // be picked twice. The user's own id is excluded separately.
  const page: Omit<SheetProps, 'onClose'> = {
    title: t('mob.space.members.add'),
    list: true,
    height: '92%',
    onBack: close,
    children: (
      <PeoplePicker
        people={people}
        lookup={lookup}
        exclude={[...chosenIds, ...memberIds, meId]}
        onPick={(person) => setChosen([...chosen, person])}
        above={<Choice {...{ chat, role, chosen }} onRole={setRole} onChosen={setChosen} />}
      />
    ),
    footer: (
      <>
        <ErrorText>{members.error}</ErrorText>
        <ButtonRow>
          <Button variant="secondary" label={t('mob.common.cancel')} onPress={close} />
          <Button
            label={t('mob.space.members.addDo')}
            busy={members.busy}
            disabled={chosen.length === 0}
            onPress={add}
          />
        </ButtonRow>
      </>
    ),
  };
  return { open, page };
}

interface ChoiceProps extends Pick<MembersSheetProps, 'chat'> {
  role: SpaceRole;
  chosen: readonly Person[];
  onRole(role: SpaceRole): void;
  onChosen(people: readonly Person[]): void;
}

/**
 * Removing somebody compares objects and not ids, so it relies on getting back the same object
 * that is in chosen. With a, b and c chosen, removing b passes on a and c.
 */
function Choice({ chat, role, chosen, onRole, onChosen }: ChoiceProps) {
  const t = useT();
  const label = t('mob.space.members.roleFor');
  return (
    <Stack gap="xs">
      <Label>{label}</Label>
      <RoleChips label={label} roles={rolesOffered(chat.role)} value={role} onPick={onRole} />
      <Muted>{t(keyIn('shared.space.roleHelp', role))}</Muted>
      <ChosenPeople
        people={chosen}
        onRemove={(gone) => onChosen(chosen.filter((person) => person !== gone))}
      />
    </Stack>
  );
}
