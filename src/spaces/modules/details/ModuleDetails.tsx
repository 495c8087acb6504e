/** The screen of one module: its header, and the sections that the reader's role allows. */
import { StyleSheet, View } from 'react-native';
import { patch, useStorePart } from '#/base/store';
import { useT } from '#/i18n/t';
import type { SpaceModule } from '#/net/types';
import { Loading } from '#/spaces/modules/controls/Loading';
import { StatusBadge } from '#/spaces/modules/controls/StatusBadge';
import { dashboardBlocksWithLayout } from '#/spaces/modules/dashboards/layout';
import { SpaceModuleDashboard } from '#/spaces/modules/dashboards/view/SpaceModuleDashboard';
import { isAttached, isLive } from '#/spaces/modules/moduleParts';
import { useUnsavedInput } from '#/spaces/modules/unsavedInput';
import type { SpaceModulesModel } from '#/spaces/modules/useSpaceModules';
import { AppText } from '#/ui/controls/AppText';
import { Heading, Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Section } from '#/ui/layout/Section';
import { Stack } from '#/ui/layout/stacks';
import { useKeptState } from '#/ui/overlays/keptState';
import { space } from '#/ui/theme/tokens';
import { AccessSection } from './AccessSection';
import { createDetailsState, hasUnsavedInput, type SectionProps, saveLayout } from './detailsState';
import { EntryList } from './EntryList';
import { ManageSection } from './ManageSection';
import { ReportContent } from './ReportContent';
import { SubmitCard } from './SubmitCard';
import { SyncKeySettings } from './SyncKeySettings';
import { WebhookSettings } from './WebhookSettings';

/**
 * Puts together the screen of one module from the loaded model and a store for what the reader is
 * doing. ModuleDetails waits for the module, then gives the sections one set of props: the module,
 * the api, change(), the busy flag and the store. Drafts, filters, the edited layout and newly
 * made keys live in that store, so sections can react to each other's input without calling each
 * other. Each section decides from the module's kind, state and the reader's role whether it has
 * anything to show.
 */
export interface ModuleDetailsProps extends Pick<SectionProps, 'api' | 'members' | 'meId'> {
  model: SpaceModulesModel;
}

export function ModuleDetails({ model, ...given }: ModuleDetailsProps) {
  const { data: module, error, busy, change } = model;
  const [state] = useKeptState('module', createDetailsState);
  // This has to stand above the early return, because hooks must run in the same order on each
  // render. That is why hasUnsavedInput is also called while the module is still undefined.
  useUnsavedInput(useStorePart(state, (now) => hasUnsavedInput(now, module)));
  // Without a module, an error leaves this screen empty and anything else shows the loading state.
  // Once a module is there, an error does not hide it.
  if (!module) return error ? null : <Loading />;
  // From here on the module is known to exist, so the sections can take it as given.
  const props: SectionProps = { ...given, module, busy, change, state };
  const isOwner = module.role === 'owner';
  // Access needs an attached module, but ManageSection does not: an owner must still reach it
  // after detaching, to purge or resume.
  return (
    <View style={styles.sections}>
      <Header module={module} />
      <ContentSection {...props} />
      <DashboardSection {...props} />
      {isOwner && isAttached(module) && <AccessSection {...props} />}
      {isOwner && <IntegrationsSection {...props} />}
      {isOwner && <ManageSection {...props} />}
    </View>
  );
}

function Header({ module }: { module: SpaceModule }) {
  const { title, state, prompt, packageVersion: version, available } = module;
  const t = useT();
  return (
    <Stack gap="xs">
      <Heading size="large" right={<StatusBadge status={state} />}>
        {title}
      </Heading>
      {!!prompt && (
        <AppText selectable cap="none" tone="fg-2">
          {prompt}
        </AppText>
      )}
      {!!version && <Muted>{t('shared.modules.packageVersion', { version })}</Muted>}
      {!available && <Notice tone="warn">{t('shared.modules.disabled')}</Notice>}
    </Stack>
  );
}

function ContentSection(props: SectionProps) {
  const { module } = props;
  const { kind, role, report } = module;
  const t = useT();
  // The two kinds are judged differently: a business report needs its report, whether attached or
  // not, and any other module must be attached.
  if (kind === 'business_report' ? !report : !isAttached(module)) return null;
  // This governs only the form. A reader who may not submit still gets the entry list.
  const maySubmit = isLive(module) && (role === 'owner' || role === 'submitter');
  return (
    <Section title={t('mob.modules.section.content')} icon="clipboard" defaultOpen>
      {report ? (
        <ReportContent report={report} />
      ) : (
        <Stack>
          {maySubmit && <SubmitCard {...props} />}
          <EntryList {...props} />
        </Stack>
      )}
    </Section>
  );
}

function DashboardSection({ module, api, busy, change, state }: SectionProps) {
  const t = useT();
  const filters = useStorePart(state, (now) => now.filters);
  const editedLayout = useStorePart(state, (now) => now.editedLayout);
  // Counted with the saved layout applied, not with the one being edited, so unsaved edits cannot
  // make the section vanish.
  const hasBlocks = dashboardBlocksWithLayout(module.dashboard, module.dashboardLayout).length > 0;
  if (!isAttached(module) || module.kind === 'business_report') return null;
  // A dashboard without blocks is hidden from everyone but the owner.
  if (!hasBlocks && module.role !== 'owner') return null;
  // Saving goes through saveLayout, which gets the result of change() and uses it to decide
  // whether the editor closes. A refused save, or a layout edited again meanwhile, leaves the
  // editor open.
  return (
    <Section title={t('shared.modules.dashboard')} icon="chart" defaultOpen>
      <SpaceModuleDashboard
        {...{ module, filters, busy, editedLayout }}
        setFilters={(filters) => patch(state, { filters })}
        setEditedLayout={(layout) => patch(state, { editedLayout: layout })}
        readModule={api.get}
        onSave={(layout) =>
          void saveLayout(state, layout, () => change(() => api.dashboardLayout(module.id, layout)))
        }
      />
    </Section>
  );
}

function IntegrationsSection(props: SectionProps) {
  const { module, state } = props;
  const t = useT();
  // A key on display or an open mapping editor asks the section to be open, so that a key just
  // made is not hidden in a closed section.
  const isInUse = useStorePart(
    state,
    (now) => !!(now.webhookKey || now.syncKey || now.isMappingOpen),
  );
  // The webhook counts only while the module is attached; the sync key depends on the report
  // alone. With neither, the section is left out.
  const webhook = isAttached(module) ? module.webhook : undefined;
  if (!webhook && !module.report) return null;
  return (
    <Section title={t('mob.modules.section.integrations')} icon="link" openWhen={isInUse}>
      {webhook && <WebhookSettings {...props} webhook={webhook} />}
      {module.report && <SyncKeySettings {...props} report={module.report} />}
    </Section>
  );
}

const styles = StyleSheet.create({ sections: { gap: space.md } });
