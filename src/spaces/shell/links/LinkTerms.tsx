/** The last step before a space and a group are linked: the members' role, and what follows from it. */
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { RoleChips } from '#/spaces/shell/members/RoleChips';
import type { MemberRole } from '#/spaces/shell/types';
import { Label, Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Stack } from '#/ui/layout/stacks';

/**
 * Shows the choice of role for the group's members with the help text of the chosen role, and
 * below it a warning with a head count. It keeps no state: the role comes in and a pick goes out
 * through onRole, so the sheet around it owns the value and sends it.
 */
const ROLES: readonly MemberRole[] = ['editor', 'viewer'];

export interface LinkTermsProps {
  group: ChatRow;
  role: MemberRole;
  onRole(role: MemberRole): void;
}

/**
 * The count in the warning is one more than memberIds holds, so 4 ids are shown as 5.
 */
export function LinkTerms({ group, role, onRole }: LinkTermsProps) {
  const t = useT();
  const label = t('shared.space.link.memberRole');
  return (
    <>
      <Stack gap="xs">
        <Label>{label}</Label>
        <RoleChips label={label} roles={ROLES} value={role} onPick={onRole} />
        <Muted>{`${t(`shared.space.roleHelp.${role}`)} ${t('shared.space.link.staffNote')}`}</Muted>
      </Stack>
      <Notice tone="warn" icon="people">
        {t('shared.space.link.consequence', { n: group.memberIds.length + 1 })}
      </Notice>
    </>
  );
}
