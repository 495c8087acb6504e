/** The entries of a module, newest first, with the reviewers' buttons and the owner's export. */
import type { UserId } from '#/base/ids';
import { patch, useStorePart } from '#/base/store';
import { isolate } from '#/i18n/isolate';
import { useLocale } from '#/i18n/locale';
import { useT } from '#/i18n/t';
import { joinFacts } from '#/model/text/joinFacts';
import type { ModuleEntry } from '#/net/types';
import { ConfirmButton } from '#/spaces/modules/controls/ConfirmButton';
import { StatusBadge } from '#/spaces/modules/controls/StatusBadge';
import { CsvButton } from '#/spaces/modules/csv/CsvButton';
import {
  canExportModuleEntries,
  ENTRIES_CSV_NAME,
  verifiedModuleEntriesCsv,
} from '#/spaces/modules/csv/entriesCsv';
import { useModuleCsv } from '#/spaces/modules/csv/useModuleCsv';
import { answerShown, getModuleAnswer } from '#/spaces/modules/fields/moduleAnswers';
import { formatServerTime } from '#/spaces/modules/moduleFormats';
import { entriesOf, fieldsOf, isLive } from '#/spaces/modules/moduleParts';
import { AppText } from '#/ui/controls/AppText';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Detail, ErrorText, Heading, Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { Row } from '#/ui/layout/stacks';
import { moduleEntryPageSize, type SectionProps } from './detailsState';

/**
 * Shows a module's entries a page at a time, offers them as a CSV file, and lets an owner or
 * reviewer decide on pending ones. EntryList resolves author names from the members and gives each
 * EntryCard its entry and author. The card turns the stored answers into labelled rows and adds
 * Decision where the reader may judge. How many entries are shown lives in the shared details
 * state, while a decision goes to the api through change().
 */
export function EntryList(props: SectionProps) {
  const { module, api, members, busy, state } = props;
  const t = useT();
  const shownCount = useStorePart(state, (now) => now.shownCount);
  const entries = entriesOf(module);
  // Built once per render, so that neither the cards nor the CSV builder search the member list
  // for each entry.
  const names = new Map(members.map(({ userId, name }) => [userId, name]));
  // An author who is not among the members gets an empty name here; EntryCard decides what to show
  // instead.
  const nameOf = (userId: UserId) => names.get(userId) ?? '';
  const csv = useModuleCsv({
    module,
    readModule: api.get,
    // The builder receives the module of this render next to the one passed in as fresh, and names
    // authors with the same lookup as the cards.
    build: (fresh) => verifiedModuleEntriesCsv(module, fresh, nameOf),
    fileName: ENTRIES_CSV_NAME,
  });
  // The cards keep the order that entriesOf gives, cut at shownCount. With 45 entries and a
  // shownCount of 20, the first 20 appear with the button below; each press adds one page size,
  // and the button goes once shownCount reaches 45.
  return (
    <>
      <Heading size="small">{t('shared.modules.entries')}</Heading>
      {canExportModuleEntries(module) && (
        <CsvButton
          csv={csv}
          label={t('shared.modules.csv.action')}
          // Without the members, the file would call every author unavailable.
          disabled={busy || members.length === 0}
        />
      )}
      <ErrorText>{csv.error}</ErrorText>
      {entries.length === 0 && <Muted>{t('shared.modules.noEntries')}</Muted>}
      {entries.slice(0, shownCount).map((entry) => (
        <EntryCard key={entry.id} {...props} entry={entry} author={nameOf(entry.authorId)} />
      ))}
      {entries.length > shownCount && (
        <Button
          variant="secondary"
          label={t('shared.modules.moreEntries')}
          onPress={() => patch(state, { shownCount: shownCount + moduleEntryPageSize })}
        />
      )}
    </>
  );
}

function EntryCard(props: SectionProps & { entry: ModuleEntry; author: string }) {
  const { module, entry, author, members, meId } = props;
  const t = useT();
  const lang = useLocale();
  // An author without a name is called unknown only when members are present. With an empty member
  // list the name is false, and the line is built without an author instead of making a wrong
  // statement.
  const name = author || (members.length > 0 && t('shared.modules.csv.unknownAuthor'));
  // The module's fields set the order and the labels. Fields without an answer are dropped, and an
  // answer whose field is no longer in the module does not appear. If nothing remains, the card
  // falls back to the entry's body.
  const answers = fieldsOf(module).flatMap((field) => {
    const answer = getModuleAnswer(entry.answers, field.id);
    if (!answer) return [];
    const value = answerShown(field, answer, lang);
    return <Detail key={field.id} label={field.label} value={value} selectable />;
  });
  // All four conditions must hold. An owner therefore gets no buttons on an entry of their own,
  // even while it is pending.
  const mayDecide =
    isLive(module) &&
    entry.status === 'pending' &&
    entry.authorId !== meId &&
    (module.role === 'owner' || module.role === 'reviewer');
  return (
    <Card nested>
      <Muted>{joinFacts(name && isolate(name), formatServerTime(entry.createdAt))}</Muted>
      {answers.length > 0 ? (
        answers
      ) : (
        <AppText selectable cap="none">
          {entry.body}
        </AppText>
      )}
      <Row>
        <StatusBadge status={entry.status} />
      </Row>
      {mayDecide && <Decision {...props} />}
    </Card>
  );
}

function Decision({ module, entry, api, busy, change }: SectionProps & { entry: ModuleEntry }) {
  const t = useT();
  // Returns a handler, so calling decide() during rendering sends nothing; the request starts on
  // the press. The status stays fixed in the closure.
  const decide = (status: 'approved' | 'rejected') => () =>
    void change(() => api.decide(module.id, entry.id, status));
  // Approving takes effect on the press, while rejecting carries a question for the reader first.
  return (
    <ButtonRow>
      <Button
        size="sm"
        label={t('shared.modules.approve')}
        disabled={busy}
        onPress={decide('approved')}
      />
      <ConfirmButton
        destructive
        variant="danger-ghost"
        label={t('shared.modules.reject')}
        question={t('mob.modules.rejectConfirm')}
        disabled={busy}
        onPress={decide('rejected')}
      />
    </ButtonRow>
  );
}
