/**
 * Export, copy and delete. Export and delete depend on the public link: no answer may be missing
 * from the file, and no live link may outlast its form.
 */
import { t } from '#/i18n/t';
import { formCsv } from '#/spaces/core/forms/formQueries';
import { createForm, deleteEntity } from '#/spaces/core/ops/builders';
import { LIMITS } from '#/spaces/core/ops/limits';
import { firstCodePoints } from '#/spaces/core/values/texts';
import { formContent } from '#/spaces/forms/formContent';
import type { PublicFormState } from '#/spaces/forms/publicLink/usePublicForm';
import type { FormDetailProps } from '#/spaces/forms/types';
import { shareCsv } from '#/spaces/kit/shareCsv';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { fileSlug } from './fileSlug';

export interface MakerProps extends FormDetailProps {
  pub: PublicFormState;
}

/** If the link's state is unknown, shows a toast and loads it again. */
function requireLinkState({ loaded, failed, reload }: PublicFormState): boolean {
  // A failed last load counts as unknown even if an earlier one left a value, since the link may
  // have changed since then.
  if (loaded && !failed) return true;
  toast(t('mob.form.public.notReady'));
  void reload();
  return false;
}

export async function exportCsv({ form, state, nameOf, pub }: MakerProps, signal: AbortSignal) {
  if (!requireLinkState(pub)) return;
  try {
    // Fetched now, because the loaded answers may be older than the latest ones. If this rejects,
    // the toast below appears and no file is shared, rather than one with answers missing.
    const { responses } = await pub.readAgain();
    // An export aborted during the read ends here quietly, before any file is shared.
    if (signal.aborted) return;
    const linkRows = responses.map(({ createdAt, answers }) => ({
      who: t('mob.form.public.who'),
      at: Date.parse(createdAt),
      answers,
    }));
    const columns = { who: t('mob.form.csvWho'), when: t('mob.form.csvWhen') };
    const csv = formCsv(state, form.id, nameOf, columns, linkRows);
    await shareCsv(csv, `${fileSlug(form.title)}.csv`, true);
  } catch {
    toast(t('mob.form.exportFailed'));
  }
}

export function copyForm({ form, send, onBack }: FormDetailProps): void {
  // The limit applies after the suffix is added, so a title already at full length loses the
  // suffix.
  const title = firstCodePoints(form.title + t('mob.form.copySuffix'), LIMITS.title);
  // `title` comes after the spread so that it replaces the original one.
  if (send(() => createForm({ ...formContent(form), title }))) onBack();
}

export async function deleteForm({ form, pub, send, onBack }: MakerProps): Promise<void> {
  if (!requireLinkState(pub)) return;
  const linkNote = pub.loaded?.link ? `\n\n${t('mob.form.public.deleteNote')}` : '';
  const isConfirmed = await confirmAsk(
    t('mob.form.deleteTitle', { name: form.title }),
    t('mob.form.deleteBody') + linkNote,
    t('mob.form.delete'),
    { destructive: true },
  );
  // The order matters: the link goes first, and a failed revoke stops the chain with the form
  // still there. The screen closes only when the delete operation was accepted too.
  if (isConfirmed && (await pub.revoke()) && send(() => deleteEntity('form', form.id))) onBack();
}
