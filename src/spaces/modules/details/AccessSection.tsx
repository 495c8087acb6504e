/** Who may open a module: one linked group, and each direct member of the space. */
import { useT } from '#/i18n/t';
import type { ModuleRole, SpaceModule } from '#/net/types';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { Heading, Muted } from '#/ui/controls/texts';
import { PickRow } from '#/ui/fields/PickRow';
import { Section } from '#/ui/layout/Section';
import { Stack } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { type Picker, useOpenPicker } from '#/ui/state/useOpenPicker';
import type { SectionProps } from './detailsState';

/**
 * Builds the access settings of a module: a picker that links a group, a switch for that group's
 * shortcut, and a role picker for each direct member other than the reader. AccessSection creates
 * one picker helper and shares it with GroupAccess, where each row claims its own key, 'group' or
 * a user id. Chosen values are not kept here: the rows show what the module holds, and a new
 * choice goes to the api inside change(). The roles on offer follow the module: a business report
 * has no submitters, and 'reviewer' needs the review flag.
 */
function rolesOffered({ kind, review }: SpaceModule): ModuleRole[] {
  if (kind === 'business_report') return ['none', 'viewer'];
  return review ? ['none', 'viewer', 'submitter', 'reviewer'] : ['none', 'viewer', 'submitter'];
}

export function AccessSection(props: SectionProps) {
  const { module, api, members, meId, busy, change } = props;
  const t = useT();
  const picker = useOpenPicker();
  const roleName = (role: ModuleRole) => t(`shared.modules.${role}`);
  const options = rolesOffered(module).map((value) => ({ value, label: roleName(value) }));
  // The reader has no row, so nobody changes their own role here. Members with another source are
  // left out as well.
  const direct = members.filter(({ source, userId }) => source === 'direct' && userId !== meId);
  return (
    <Section title={t('mob.modules.section.access')} icon="people">
      <GroupAccess {...props} picker={picker} />
      <Stack gap="xxs">
        <Heading size="small">{t('shared.modules.access')}</Heading>
        <Muted>{t('shared.modules.accessHelp')}</Muted>
      </Stack>
      {direct.map(({ userId, name }) => {
        // A member without a grant, like a module without a grants list, counts as 'none', which
        // rolesOffered includes for each kind. Picking the role already shown stops at the
        // comparison in onPick and sends nothing.
        const role = module.grants?.find((grant) => grant.userId === userId)?.role ?? 'none';
        return (
          <PickRow
            key={userId}
            label={name}
            options={options}
            value={role}
            valueLabel={roleName(role)}
            disabled={busy}
            onPick={(picked) =>
              picked === role || change(() => api.grant(module.id, userId, picked))
            }
            {...picker(userId)}
          />
        );
      })}
    </Section>
  );
}

function GroupAccess({ module, api, busy, change, picker }: SectionProps & { picker: Picker }) {
  const t = useT();
  const groups = module.groupView?.groups ?? [];
  // An unlinked module gets the same value as the first option below, so that option shows as the
  // current one.
  const groupId = module.groupView?.groupId ?? '';
  const shortcutVisible = module.groupView?.shortcutVisible;
  // Gives undefined when the linked group is not in the list. The row then says that the group is
  // unavailable, and the switch's help text drops the title.
  const titleOf = (id: string) => groups.find((group) => group.id === id)?.title;
  const options = [
    { value: '', label: t('shared.modules.groupViewNone') },
    ...groups.map(({ id, title }) => ({ value: id, label: title })),
  ];

  async function pick(id: string) {
    if (id === groupId) return;
    const title = titleOf(id) ?? '';
    const question = t('shared.modules.groupViewConfirm');
    // Only linking asks first; choosing no group goes straight to the request. A refusal returns
    // before change(), so the module keeps its present group.
    if (id && !(await confirmAsk(title, question, title || undefined))) return;
    await change(() => api.setGroupView(module.id, id));
  }

  // The two parts appear independently: the picker needs at least one group to offer, the switch a
  // linked group and a boolean shortcutVisible. The typeof test matters because false must still
  // show the switch, turned off.
  return (
    <>
      {groups.length > 0 && (
        <Stack gap="xs">
          <PickRow
            label={t('shared.modules.groupView')}
            options={options}
            value={groupId}
            valueLabel={
              groupId ? (titleOf(groupId) ?? t('shared.modules.groupViewUnavailable')) : undefined
            }
            disabled={busy}
            onPick={pick}
            {...picker('group')}
          />
          <Muted>{t('shared.modules.groupViewHelp')}</Muted>
        </Stack>
      )}
      {!!groupId && typeof shortcutVisible === 'boolean' && (
        <SettingSwitchRow
          label={t('shared.modules.groupShortcut')}
          help={[titleOf(groupId), t('shared.modules.groupShortcutHelp')]
            .filter(Boolean)
            .join('\n')}
          value={shortcutVisible}
          disabled={busy}
          onChange={(visible) => change(() => api.setGroupShortcut(module.id, groupId, visible))}
        />
      )}
    </>
  );
}
