/** The form that installs one entry of the catalog. */

import { newMessageId } from '#/base/ids';
import { storedText, useT } from '#/i18n/t';
import { joinFacts } from '#/model/text/joinFacts';
import type { DashboardBlock, ModuleCatalogEntry, ModuleList, SpaceModulesApi } from '#/net/types';
import {
  dashboardFieldDependencies,
  dashboardFieldsMatch,
} from '#/spaces/modules/dashboards/blocks';
import {
  buildModuleFields,
  editModuleFields,
  maxLabelLength,
} from '#/spaces/modules/fields/moduleFields';
import { useUnsavedInput } from '#/spaces/modules/unsavedInput';
import type { SpaceModulesModel } from '#/spaces/modules/useSpaceModules';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Heading, Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Field } from '#/ui/fields/Field';
import { Card } from '#/ui/layout/Card';
import { Stack } from '#/ui/layout/stacks';
import { useKeptState } from '#/ui/overlays/keptState';
import { FieldEditor } from './FieldEditor';
import { kindName } from './ModuleLists';

/**
 * Applies to the input alone; the activate button checks only that the prompt isn't blank.
 */
const MAX_PROMPT_LENGTH = 240;

export interface InstallModuleProps {
  definition: ModuleCatalogEntry;
  model: SpaceModulesModel;
  api: SpaceModulesApi;
  /**
   * Called with the new module's id once the install request has succeeded. If the request fails,
   * it isn't called and the form stays.
   */
  done(moduleId: string): void;
}

/**
 * The name falls back from the entry's title to the name of its kind, and to nothing when a module
 * of that kind is installed. A second untitled form thus starts without a name and can't be
 * activated until the user types one, which keeps the two apart. While the list is unknown, the
 * kind counts as free and no install key is made.
 */
function firstValues(definition: ModuleCatalogEntry, list: ModuleList | undefined) {
  const { kind, title, prompt, defaultFields, catalogId } = definition;
  const isKindTaken = list?.installed?.some((module) => module.kind === kind);
  const reportHelp = storedText('shared.modules.business_reportHelp');
  // An entry without a catalog id has its field editor open from the start, since the button that
  // toggles it is shown for catalog entries only.
  return {
    name: title || (isKindTaken ? '' : kindName(kind)),
    prompt: prompt || (kind === 'business_report' ? reportHelp : ''),
    drafts: editModuleFields(defaultFields),
    isEditorShown: !catalogId,
    // Made once, so that a retry after a lost answer doesn't install the module twice.
    installKey: list?.multipleInstall ? newMessageId() : undefined,
  };
}

export function InstallModule({ definition, model, api, done }: InstallModuleProps) {
  const t = useT();
  // The form must start from this very object. editModuleFields makes a new array on each call, so
  // calling firstValues again for the comparison below would report unsaved fields at once.
  const [first] = useKeptState('first form', () => firstValues(definition, model.list));
  const [form, setForm] = useKeptState('form', () => first);
  // Merges into the latest form, not the rendered one, so that two changes before the next render
  // don't undo each other.
  const change = (part: Partial<typeof form>) => setForm((now) => ({ ...now, ...part }));
  const { name, prompt, drafts, isEditorShown, installKey } = form;
  // Text that is typed and then restored no longer counts as unsaved, but fields do after any
  // edit, because they are compared by reference. Showing or hiding the editor is not input.
  useUnsavedInput(name !== first.name || prompt !== first.prompt || drafts !== first.drafts);
  const catalogId = definition.catalogId || undefined;
  const blocks = definition.dashboard ?? [];
  // Undefined when a draft is invalid, but an empty array when there are no drafts. That array is
  // truthy, so a module without fields still gets to the dashboard check.
  const fields = buildModuleFields(drafts);
  const isMatch = !!fields && dashboardFieldsMatch(blocks, fields);

  async function install() {
    // An empty list is sent as undefined, the same as fields that were never given.
    const sent = fields?.length ? fields : undefined;
    done((await api.install(definition.kind, name, prompt, sent, installKey, catalogId)).id);
  }

  // Hiding the editor doesn't discard its drafts: they are still checked and sent. The error text
  // has two cases: a draft that is invalid in itself, or valid fields that don't suit the
  // dashboard's blocks. Either one blocks activation, as does a blank name or prompt.
  return (
    <>
      <About definition={definition} />
      <Field
        label={t('shared.modules.name')}
        value={name}
        maxLength={maxLabelLength}
        onChangeText={(name) => change({ name })}
      />
      <Field
        multiline
        label={t('shared.modules.prompt')}
        value={prompt}
        maxLength={MAX_PROMPT_LENGTH}
        onChangeText={(prompt) => change({ prompt })}
      />
      {blocks.length > 0 && <DashboardOutline blocks={blocks} />}
      {!!definition.formFields && !!catalogId && (
        <Button
          variant="secondary"
          label={t(isEditorShown ? 'shared.modules.hideFields' : 'shared.modules.customizeFields')}
          onPress={() => change({ isEditorShown: !isEditorShown })}
        />
      )}
      {!!definition.formFields && isEditorShown && (
        <FieldEditor
          drafts={drafts}
          onChange={(drafts) => change({ drafts })}
          dashboardUses={dashboardFieldDependencies(blocks)}
          busy={model.busy}
        />
      )}
      {!isMatch && (
        <ErrorText>
          {t(fields ? 'shared.modules.dashboardFields' : 'shared.modules.dashboardInvalidFields')}
        </ErrorText>
      )}
      <Button
        label={t('shared.modules.activate')}
        busy={model.busy}
        disabled={!name.trim() || !prompt.trim() || !isMatch}
        onPress={() => void model.change(install)}
      />
    </>
  );
}

function About({ definition }: { definition: ModuleCatalogEntry }) {
  const { kind, title, packageId, packageVersion, version } = definition;
  const t = useT();
  // The package version decides the line: with one, the package id and that version are shown;
  // without one, the publisher text with the entry's own version, or a blank where it has none.
  const origin = packageVersion
    ? [packageId, t('shared.modules.packageVersion', { version: packageVersion })]
    : [t('shared.modules.publisher', { version: version ?? '' })];
  return (
    <>
      <Stack gap="xxs">
        <Heading size="large">{title || kindName(kind)}</Heading>
        <Muted>{joinFacts(...origin)}</Muted>
      </Stack>
      <Notice>{t('shared.modules.private')}</Notice>
    </>
  );
}

/**
 * Lists titles only, as there are no answers to draw before the module is installed. The caller
 * leaves it out when there are no blocks.
 */
function DashboardOutline({ blocks }: { blocks: DashboardBlock[] }) {
  const t = useT();
  return (
    <Card>
      <Stack gap="xs">
        <Heading size="small">{t('shared.modules.dashboard')}</Heading>
        <Muted>{t('shared.modules.dashboardSetup')}</Muted>
        {blocks.map(({ id, title }) => (
          <AppText key={id}>{`• ${title}`}</AppText>
        ))}
      </Stack>
    </Card>
  );
}
