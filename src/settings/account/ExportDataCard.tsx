/** Downloads what the server holds about the account, and offers the file in the share sheet. */
import { useT } from '#/i18n/t';
import { shareFile } from '#/media/files/exportFiles';
import { writeTemporaryFile } from '#/media/files/temporaryFiles';
import { chatApi } from '#/net/clients';
import { ErrorText } from '#/ui/controls/texts';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { useAction } from '#/ui/state/useAction';

/**
 * Pressing the row fetches the export through the chat client, writes it to a temporary file and
 * then offers that file for sharing. The busy and error state comes from useAction, so exportData
 * has no error handling of its own and simply rejects when a step fails.
 */
const FILE_NAME = 'quelmor-export.json';

/**
 * The steps depend on each other: a failed download leaves no file behind, and a failed write
 * opens no share sheet.
 */
async function exportData() {
  const file = await writeTemporaryFile('export', FILE_NAME, await chatApi.exportData());
  await shareFile(file, FILE_NAME, 'application/json');
}

export function ExportDataCard() {
  const t = useT();
  const { run, busy, error } = useAction();
  return (
    <RowGroup title={t('shared.export.title')} note={t('shared.export.hint')}>
      <ListRow
        icon="download"
        tone="accent"
        title={t(busy ? 'shared.export.working' : 'shared.export.action')}
        subtitle={<ErrorText>{error}</ErrorText>}
        busy={busy}
        onPress={() => run(exportData, { errorText: () => t('shared.export.failed') })}
      />
    </RowGroup>
  );
}
