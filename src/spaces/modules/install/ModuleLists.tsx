/** The modules that the user can open, and those that can be added. */
import { t, useT } from '#/i18n/t';
import type { ModuleCatalogEntry, ModuleKind, ModuleList } from '#/net/types';
import { StatusBadge } from '#/spaces/modules/controls/StatusBadge';
import { availableModules } from '#/spaces/modules/useSpaceModules';
import type { IconName } from '#/ui/controls/Icon';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Stack } from '#/ui/layout/stacks';

/**
 * The Record type makes a new module kind a type error here until it has an icon.
 */
const ICONS: Record<ModuleKind, IconName> = {
  form: 'clipboard',
  approval: 'checkCircle',
  business_report: 'bank',
};

/**
 * Uses the plain `t` and not the hook, so it can also be called outside a render, as the install
 * form does for its first values.
 */
export const kindName = (kind: ModuleKind) => t(`shared.modules.${kind}`);

function catalogTexts({ kind, catalogId, title, description }: ModuleCatalogEntry) {
  // A form without a catalog id is the one that the user builds from nothing. It gets the texts
  // for creating a form, even if the entry has a title of its own.
  if (kind === 'form' && !catalogId) {
    return {
      title: t('shared.modules.form.create'),
      subtitle: t('shared.modules.form.createHelp'),
    };
  }
  return {
    title: title || kindName(kind),
    subtitle: description || t(`shared.modules.${kind}Help`),
  };
}

export interface ModuleListsProps {
  list: ModuleList;
  onOpen(moduleId: string): void;
  /**
   * Gets the whole catalog entry, because the install form takes its first values, fields and
   * dashboard from it.
   */
  onInstall(definition: ModuleCatalogEntry): void;
}

export function ModuleLists({ list, onOpen, onInstall }: ModuleListsProps) {
  const t = useT();
  const installed = list.installed ?? [];
  const available = availableModules(list);
  // An installed module's kind is left out when its title says the same, as happens when the
  // suggested name was kept. Catalog entries without an id are keyed by their kind, so there may
  // be only one such entry per kind. The catalog section disappears when nothing can be added.
  return (
    <Stack gap="xl">
      <RowGroup title={t('shared.modules.installed')}>
        {installed.length === 0 && <EmptyText>{t('shared.modules.empty')}</EmptyText>}
        {installed.map(({ id, kind, title, state }) => (
          <ListRow
            key={id}
            icon={ICONS[kind]}
            title={title}
            subtitle={kindName(kind) === title ? undefined : kindName(kind)}
            right={<StatusBadge status={state} />}
            onPress={() => onOpen(id)}
          />
        ))}
      </RowGroup>
      {available.length > 0 && (
        <RowGroup title={t('shared.modules.catalog')}>
          {available.map((definition) => (
            <ListRow
              key={definition.catalogId || definition.kind}
              icon={definition.dashboard?.length ? 'chart' : ICONS[definition.kind]}
              {...catalogTexts(definition)}
              onPress={() => onInstall(definition)}
            />
          ))}
        </RowGroup>
      )}
    </Stack>
  );
}
