/**
 * The spaces that are linked to a group. Its owner and admins also link, create and unlink spaces
 * here. Mount one for each opening.
 */
import type { ChatId, UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { linkableSpaces } from '#/spaces/core/members/groupLinks';
import { SpaceNameField } from '#/spaces/shell/create/SpaceNameField';
import { SpaceTypePicker } from '#/spaces/shell/create/SpaceTypePicker';
import type { GroupSpacesActions } from '#/spaces/shell/types';
import { Button } from '#/ui/controls/Button';
import { IconButton } from '#/ui/controls/IconButton';
import { ErrorText } from '#/ui/controls/texts';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { Loading } from '#/ui/feedback/Loaded';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { ListRow } from '#/ui/layout/ListRow';
import { Sheet } from '#/ui/overlays/Sheet';
import { SpaceAvatar } from '#/ui/pictures/SpaceAvatar';
import { LinkedSpaceRow } from './LinkedSpaceRow';
import { LinkTerms } from './LinkTerms';
import { type GroupLinks, useGroupLinks } from './useGroupLinks';
import { type GroupModules, useGroupModules } from './useGroupModules';

/**
 * Draws one sheet that moves between four steps: the list of linked spaces, a pick from the user's
 * own spaces, a form for a new space, and a confirmation with the members' role. The step, the
 * form's draft and the requests live in useGroupLinks, the dashboards in useGroupModules. Picking
 * and filling in the form both lead to the confirm step through goTo, and only there does the
 * footer button call finish, which creates the space if needed and then links it. While
 * useGroupModules returns a cover, that is drawn in place of the sheet.
 */
export interface GroupSpacesSheetProps {
  group: ChatRow;
  chats: readonly ChatRow[];
  userId: UserId;
  actions: GroupSpacesActions;
  onOpen(spaceId: ChatId): void;
  onClose(): void;
}

type StepProps = GroupSpacesSheetProps & { links: GroupLinks };
type ListProps = StepProps & { modules: GroupModules };

/**
 * The confirm step has no entry here, because its title is the name of the space to be linked.
 */
const TITLES = {
  list: 'shared.space.link.title',
  pick: 'shared.space.link.pick',
  new: 'shared.space.link.create',
} as const;

export function GroupSpacesSheet(props: GroupSpacesSheetProps) {
  const { group, actions, onClose } = props;
  const t = useT();
  const links = useGroupLinks(group, actions);
  const modules = useGroupModules(props);
  // This must stay below the hook calls. The state in useGroupLinks then lives on under the cover,
  // and closing the cover leads back to the same step.
  if (modules.cover) return modules.cover;
  const { step, goTo, name, busy, error } = links;
  const isList = step.name === 'list';
  // A group without a list of admins counts as not manageable, and a frozen group hides the add
  // buttons from its admins too.
  const canManage = group.admins?.includes('me') && !group.frozen;
  const hasButton = step.name === 'new' || step.name === 'confirm';
  // The add buttons wait for the linked spaces, since the pick step hands that list to
  // linkableSpaces. The sheet is dirty only while a new space has a name with more than blanks in
  // it and no request runs.
  return (
    <Sheet
      title={step.name === 'confirm' ? step.target.title : t(TITLES[step.name])}
      dirty={step.name === 'new' && !busy && name.trim() !== ''}
      onClose={onClose}
      onBack={isList ? undefined : () => goTo({ name: 'list' })}
      right={isList && canManage && links.linked.value && <AddButtons links={links} />}
      footer={hasButton && <StepButton links={links} />}
    >
      <ErrorText>{error}</ErrorText>
      {isList && <LinkedSpaces {...props} links={links} modules={modules} />}
      {step.name === 'pick' && <OwnSpaces {...props} links={links} />}
      {step.name === 'new' && (
        <>
          <SpaceNameField autoFocus value={name} onChangeText={links.setName} />
          <SpaceTypePicker value={links.type} onChange={links.setType} />
        </>
      )}
      {step.name === 'confirm' && (
        <LinkTerms group={group} role={links.role} onRole={links.setRole} />
      )}
    </Sheet>
  );
}

function AddButtons({ links: { goTo } }: Pick<StepProps, 'links'>) {
  const t = useT();
  return (
    <>
      <IconButton
        icon="plus"
        label={t('shared.space.link.create')}
        onPress={() => goTo({ name: 'new' })}
      />
      <IconButton
        icon="link"
        label={t('shared.space.link.existing')}
        onPress={() => goTo({ name: 'pick' })}
      />
    </>
  );
}

function StepButton({ links }: Pick<StepProps, 'links'>) {
  const t = useT();
  const { step, type, busy } = links;
  if (step.name === 'confirm') {
    // finish writes the new id into the target once the space exists. If only the linking failed
    // after that, the label changes from creating and linking to linking alone.
    const label = step.target.spaceId
      ? 'shared.space.link.link'
      : 'shared.space.link.createAndLink';
    return <Button label={t(label)} busy={busy} onPress={() => links.finish(step.target)} />;
  }
  // The trimmed name becomes the title, so " Team " goes on as "Team" and a name of blanks keeps
  // the button disabled. Nothing is created yet, and the draft stays in useGroupLinks for when the
  // user goes back.
  const title = links.name.trim();
  return (
    <Button
      label={t('mob.space.links.next')}
      disabled={!title || busy}
      onPress={() => links.goTo({ name: 'confirm', target: { title, type } })}
    />
  );
}

/**
 * The rows depend on linked.value alone, so they can stand below the failure message if both are
 * set. The loading sign needs both to be missing.
 */
function LinkedSpaces({ links: { linked, unlink, busy }, modules, onOpen, onClose }: ListProps) {
  const t = useT();
  return (
    <>
      {linked.failed && <LoadFailed onRetry={linked.reload} />}
      {!linked.failed && !linked.value && <Loading />}
      {linked.value?.length === 0 && <EmptyText>{t('shared.space.link.none')}</EmptyText>}
      {linked.value?.map((space) => (
        <LinkedSpaceRow
          key={space.id}
          space={space}
          busy={busy}
          modules={modules}
          onOpen={() => {
            onClose();
            onOpen(space.id);
          }}
          onUnlink={() => unlink(space)}
        />
      ))}
    </>
  );
}

function OwnSpaces({ chats, links: { linked, goTo } }: StepProps) {
  const t = useT();
  const spaces = linkableSpaces(chats, linked.value ?? []);
  if (spaces.length === 0) return <EmptyText>{t('mob.space.links.nothing')}</EmptyText>;
  // A chat without a type counts as notes, for its picture and also in the target, where goTo
  // takes the default role from it. The target carries the id, so finish skips creating.
  return spaces.map(({ id, name, hue, spaceType: type = 'notes' }) => (
    <ListRow
      key={id}
      left={<SpaceAvatar type={type} hue={hue} size={40} />}
      title={name}
      subtitle={t(`shared.space.type.${type}`)}
      onPress={() => goTo({ name: 'confirm', target: { spaceId: id, title: name, type } })}
    />
  ));
}
