/** Entries as text: the rows of a table block, and the entries behind a picked value. */
import { Fragment } from 'react';
import { type LocaleCode, useLocale } from '#/i18n/locale';
import type { ModuleEntry, ModuleField } from '#/net/types';
import { formatDashboardNumber } from '#/spaces/modules/dashboards/figures/decimals';
import { dashboardValue } from '#/spaces/modules/dashboards/figures/metrics';
import { answerShown } from '#/spaces/modules/fields/moduleAnswers';
import { fieldLabel, findField } from '#/spaces/modules/fields/moduleFields';
import { DASH, formatServerTime } from '#/spaces/modules/moduleFormats';
import { AppText } from '#/ui/controls/AppText';
import { Muted } from '#/ui/controls/texts';
import { Divider, Stack } from '#/ui/layout/stacks';

/**
 * Both components below cut the list to this many entries, taking them in the order the caller
 * gives.
 */
const MAX_LISTED = 20;

interface EntriesProps {
  entries: readonly ModuleEntry[];
  fields: readonly ModuleField[];
}

export const formatEntryTime = ({ createdAt }: ModuleEntry) =>
  formatServerTime(createdAt, { year: false });

/**
 * An entry's own `body` wins. Otherwise the summary has one `label · answer` line for each
 * answered field, in the order of `fields`.
 */
function dashboardEntrySummary(
  entry: ModuleEntry,
  fields: readonly ModuleField[],
  lang: LocaleCode,
): string {
  // `flatMap` with an empty array drops an unanswered field, so it leaves no blank line behind.
  const lines = fields.flatMap((field) => {
    const answer = dashboardValue(entry, field.id);
    return answer ? `${field.label} · ${answerShown(field, answer, lang)}` : [];
  });
  // `||` rather than `??`, so that an empty body also falls back to the answers. With neither, the
  // result is an empty string.
  return entry.body || lines.join('\n');
}

export function EntrySummaries({ entries, fields }: EntriesProps) {
  const lang = useLocale();
  return entries.slice(0, MAX_LISTED).map((entry) => (
    <Stack key={entry.id} gap="xxs">
      <Muted>{formatEntryTime(entry)}</Muted>
      <AppText size="small" cap="none" selectable>
        {dashboardEntrySummary(entry, fields, lang)}
      </AppText>
    </Stack>
  ));
}

/**
 * `columns` holds field ids in display order. They also serve as React keys, so an id must not
 * occur twice.
 */
export function EntryTable({ entries, fields, columns }: EntriesProps & { columns: string[] }) {
  const locale = useLocale();
  // A missing answer becomes `DASH` before the field's kind is looked up, so for a number field
  // `formatDashboardNumber` receives the dash too and has to cope with text that isn't a number.
  function cell(entry: ModuleEntry, id: string) {
    const answer = dashboardValue(entry, id) ?? DASH;
    return findField(fields, id)?.kind === 'number'
      ? formatDashboardNumber(answer, locale)
      : answer;
  }
  return entries.slice(0, MAX_LISTED).map((entry, at) => (
    <Fragment key={entry.id}>
      {at > 0 && <Divider />}
      <Stack gap="xxs">
        {columns.map((id) => (
          <AppText key={id} size="small" cap="none" selectable>
            <AppText size="small" cap="none" weight="600">
              {fieldLabel(fields, id)}
            </AppText>
            {` · ${cell(entry, id)}`}
          </AppText>
        ))}
      </Stack>
    </Fragment>
  ));
}
