/** Links the open space to a group that the user manages: first the group, then its members' role. */
import { useState } from 'react';
import type { ChatId } from '#/base/ids';
import { type Store, useStore } from '#/base/store';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import type { SpaceLink } from '#/net/records';
import { defaultMemberRole, linkableGroups } from '#/spaces/core/members/groupLinks';
import { linkErrorText } from '#/spaces/core/spaceTexts';
import type { MemberRole } from '#/spaces/shell/types';
import { Button } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { PersonRow } from '#/ui/layout/PersonRow';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { LinkTerms } from './LinkTerms';

/**
 * Runs in two steps that hang on one state value: without a chosen group it lists what
 * linkableGroups returns, and with one it shows LinkTerms and the button that sends the link.
 * Success closes the sheet, while a failure leaves it open with the error above the button.
 */
export interface LinkToGroupSheetProps {
  space: ChatRow;
  chats: Store<readonly ChatRow[]>;
  links: readonly SpaceLink[];
  onLink(groupId: ChatId, memberRole: MemberRole): Promise<unknown>;
  onClose(): void;
}

export function LinkToGroupSheet({ space, chats, links, onLink, onClose }: LinkToGroupSheetProps) {
  const t = useT();
  const rows = useStore(chats);
  // Holds the row as it was when pressed, so later changes in the store do not reach the title or
  // the terms.
  const [group, setGroup] = useState<ChatRow>();
  // The default comes from the space's type and is taken once, on the first render. A role picked
  // for one group therefore stays when the user goes back and chooses another.
  const [role, setRole] = useState<MemberRole>(defaultMemberRole(space.spaceType ?? 'notes'));
  const { run, busy, error, reset } = useAction();

  if (!group) {
    const groups = linkableGroups(rows, links);
    return (
      <Sheet flush title={t('mob.space.links.toGroup')} onClose={onClose}>
        {groups.length === 0 && <EmptyText>{t('mob.space.links.noGroup')}</EmptyText>}
        {groups.map((row) => (
          <PersonRow
            key={row.id}
            chevron
            person={{ name: row.name, hue: row.hue, photo: row.photo }}
            subtitle={t('shared.members', { n: row.memberIds.length + 1 })}
            onPress={() => setGroup(row)}
          />
        ))}
      </Sheet>
    );
  }

  const link = () =>
    run(() => onLink(group.id, role), { onDone: onClose, errorText: linkErrorText });
  return (
    <Sheet
      title={group.name}
      onClose={onClose}
      onBack={() => {
        // The error state belongs to the whole sheet and outlives the step, so without this a
        // failure with one group could still show under the next.
        reset();
        setGroup(undefined);
      }}
      footer={
        <>
          <ErrorText>{error}</ErrorText>
          <Button label={t('shared.space.link.link')} busy={busy} onPress={link} />
        </>
      }
    >
      <LinkTerms group={group} role={role} onRole={setRole} />
    </Sheet>
  );
}
