/** Restores a backup from a picked file and a typed code. */
import { useEffect, useState } from 'react';
import { backupErrorText } from '#/backup/BackupError';
import { normalizeBackupCode } from '#/backup/file/backupCode';
import { pickBackupFile, restoreBackupFile } from '#/backup/file/backupFiles';
import type { RestoreResult } from '#/backup/file/restoreBackup';
import { CodeField } from '#/backup/parts/codeControls';
import { Paragraph } from '#/backup/parts/Paragraph';
import { Summary } from '#/backup/parts/Summary';
import { CancelButton, CloseButton, StartButton } from '#/backup/parts/sheetButtons';
import { type CloseQuestion, useCloseRequest } from '#/backup/parts/useCloseRequest';
import { useKeepAwake, Working } from '#/backup/parts/Working';
import type { BackupSheetProps } from '#/backup/types';
import { useT } from '#/i18n/t';
import { discard } from '#/media/files/temporaryFiles';
import type { LocalFile } from '#/platform/cacheFiles.types';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';

/**
 * Used for the restore job alone. Closing the sheet during the form or the file choice asks
 * nothing.
 */
const STOP: CloseQuestion = {
  title: 'mob.backup.stopRestoreTitle',
  body: 'mob.backup.stopRestoreBody',
};
const NOTHING_RESTORED = { restored: 0, attachments: 0 };

/**
 * Picking a file and restoring it share one action, so they also share one error line and block
 * each other through action.busy. The views are tested in the order result, running restore, form;
 * after a failure the form comes back with the file and the code still filled in.
 */
export function RestoreSheet({ access, onClose }: BackupSheetProps) {
  const t = useT();
  const [file, setFile] = useState<LocalFile>();
  const [code, setCode] = useState('');
  const [progress, setProgress] = useState(NOTHING_RESTORED);
  const [result, setResult] = useState<RestoreResult>();
  const action = useAction();
  // The key tells the two uses of the action apart. Picking a file runs without this key, so it
  // makes the action busy but neither switches to the progress view nor keeps the screen on.
  const isRestoring = action.busyKey === 'restore';
  const requestClose = useCloseRequest(isRestoring ? STOP : undefined, onClose);
  useKeepAwake(isRestoring);
  // Each cleanup holds the file of its own render. Picking B after A discards A, and closing the
  // sheet discards B.
  useEffect(() => () => void discard(file), [file]);

  async function pick(signal: AbortSignal) {
    const picked = await pickBackupFile();
    // Once aborted, the picked copy must not go into the state, so it is discarded at once. A
    // cancelled picker gives no file and leaves the earlier choice in place.
    if (signal.aborted) await discard(picked);
    else if (picked) setFile(picked);
  }

  function restore() {
    if (!file) return;
    // The form of the code is checked before any work starts. The normalized value serves as a
    // test here; restoreBackupFile receives the text as typed.
    if (!normalizeBackupCode(code)) return action.setError(t('shared.backup.errBadCode'));
    setProgress(NOTHING_RESTORED);
    void action.run(
      (signal) => restoreBackupFile(access, file, { code, signal, onProgress: setProgress }),
      { key: 'restore', onDone: setResult, errorText: backupErrorText },
    );
  }

  const sheet = { sticky: true, title: t('shared.backup.restore'), onClose: requestClose };
  // Nothing is left to lose at this point, so the button calls onClose directly.
  if (result) {
    return (
      <Sheet {...sheet} footer={<CloseButton onPress={onClose} />}>
        <Summary result={result} />
      </Sheet>
    );
  }
  if (isRestoring) {
    const { restored: messages, attachments } = progress;
    return (
      <Sheet {...sheet} footer={<CancelButton onPress={requestClose} />}>
        <Working label={t('shared.backup.restoring', { messages, attachments })} />
      </Sheet>
    );
  }
  // The start button needs a file, a code that isn't just spaces, and an idle action; StartButton
  // adds the wait for access.ready.
  const footer = (
    <>
      <ErrorText>{action.error}</ErrorText>
      <StartButton
        ready={access.ready}
        label={t('shared.backup.start')}
        disabled={!file || !code.trim() || action.busy}
        onPress={restore}
      />
    </>
  );
  return (
    <Sheet {...sheet} footer={footer}>
      <Paragraph>{t('shared.backup.restoreAbout')}</Paragraph>
      <Button
        variant="secondary"
        icon="folder"
        label={t('shared.backup.chooseFile')}
        busy={action.busy}
        onPress={() => action.run(pick, { errorText: backupErrorText })}
      />
      {file && <AppText weight="600">{file.name}</AppText>}
      <CodeField
        label={t('shared.backup.enterCode')}
        value={code}
        onChangeText={(text) => {
          setCode(text);
          // The error belonged to the previous text, so typing clears it.
          action.setError();
        }}
      />
    </Sheet>
  );
}
