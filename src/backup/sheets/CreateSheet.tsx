/** Shows a new backup code, writes the backup file, and lets the user save or share it. */
import { useEffect, useRef, useState } from 'react';
import { backupErrorText } from '#/backup/BackupError';
import { newBackupCode } from '#/backup/file/backupCode';
import { type WrittenBackup, writeBackupFile } from '#/backup/file/backupFiles';
import { NOTHING_WRITTEN } from '#/backup/file/createBackup';
import { CodeBox } from '#/backup/parts/codeControls';
import { Paragraph } from '#/backup/parts/Paragraph';
import { CancelButton, CloseButton, StartButton } from '#/backup/parts/sheetButtons';
import { type CloseQuestion, useCloseRequest } from '#/backup/parts/useCloseRequest';
import { useKeepAwake, Working } from '#/backup/parts/Working';
import type { BackupSheetProps } from '#/backup/types';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { pickFolder, saveInFolder } from '#/media/files/exportFiles';
import { discard, discardLater, SHARED_FILE_MS } from '#/media/files/temporaryFiles';
import type { LocalFile } from '#/platform/cacheFiles.types';
import { clipboard } from '#/platform/clipboard';
import { fileExport } from '#/platform/fileExport';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';

/**
 * Asked while the file is being written. It has no confirm text, so useCloseRequest falls back to
 * its own "stop" label, whereas UNSAVED brings a label that fits closing.
 */
const STOP: CloseQuestion = { title: 'mob.backup.stopTitle', body: 'mob.backup.stopBody' };
const UNSAVED: CloseQuestion = {
  title: 'shared.backup.closeUnsavedTitle',
  body: 'shared.backup.closeUnsavedBody',
  confirm: 'shared.backup.closeUnsavedOk',
};

/**
 * The sheet goes through three views, tested in this order: the finished file with its export
 * choices, the running job, then the form with the code. A failed or empty run leaves done unset,
 * so the form returns with the error in its footer and the same code still showing.
 */
export function CreateSheet({ access, onClose }: BackupSheetProps) {
  const t = useT();
  // The function itself is passed as the initial state, so re-renders keep one code for the life
  // of the sheet. The code the user copies must be the one that write() hands to writeBackupFile.
  const [code] = useState(newBackupCode);
  const [copyLabel, setCopyLabel] = useState<TextKey>('shared.backup.copyCode');
  const [isCodeSaved, setCodeSaved] = useState(false);
  const [progress, setProgress] = useState(NOTHING_WRITTEN);
  const [done, setDone] = useState<WrittenBackup>();
  const making = useAction();
  // The hook gets undefined until a file has been written. From then on it owns the cleanup of
  // that file.
  const exporting = useExport(done?.file);
  // With a file made and nothing exported, this is UNSAVED. After one successful save or share it
  // becomes undefined, and the sheet closes without a question.
  const unsaved = done && !exporting.isExported ? UNSAVED : undefined;
  // A running job takes precedence over an unsaved file. If the job ends while the STOP question
  // is open, the current question is no longer STOP, so confirming it leaves the sheet open.
  const requestClose = useCloseRequest(making.busy ? STOP : unsaved, onClose);
  useKeepAwake(making.busy);

  // Both outcomes end up as the button's label, so a failed copy is shown there and not in the
  // footer's error. Pressing again makes a new attempt.
  const copy = () =>
    clipboard.copyText(code).then(
      () => setCopyLabel('shared.backup.codeCopied'),
      () => setCopyLabel('shared.backup.copyFailed'),
    );

  async function write(signal: AbortSignal) {
    // A second attempt after a failure must not start with the counts of the first.
    setProgress(NOTHING_WRITTEN);
    const written = await writeBackupFile(access, { code, signal, onProgress: setProgress });
    // After an abort the file never gets into done, so the cleanup in useExport would not know of
    // it and it has to be removed here. The result can also be undefined, when there was nothing
    // to back up.
    if (signal.aborted) await discard(written?.file);
    else setDone(written);
    return written;
  }
  const make = () =>
    making.run(write, {
      // A run without a result isn't an exception, so errorText doesn't cover it and the message
      // is set by hand.
      onDone: (written) => written || making.setError(t('shared.backup.nothing')),
      errorText: backupErrorText,
    });

  const sheet = { sticky: true, title: t('shared.backup.create'), onClose: requestClose };
  if (done) {
    return (
      <Sheet {...sheet} footer={<CloseButton variant="secondary" onPress={requestClose} />}>
        <Notice tone="success" icon="checkCircle">
          {t('shared.backup.made', { ...done.tally })}
        </Notice>
        <ExportChoices {...exporting} />
      </Sheet>
    );
  }
  if (making.busy) {
    return (
      <Sheet {...sheet} footer={<CancelButton onPress={requestClose} />}>
        <Working label={t('shared.backup.making', { ...progress })} />
      </Sheet>
    );
  }
  const footer = (
    <>
      <ErrorText>{making.error}</ErrorText>
      <StartButton
        ready={access.ready}
        label={t('shared.backup.make')}
        disabled={!isCodeSaved}
        onPress={make}
      />
    </>
  );
  return (
    <Sheet {...sheet} footer={footer}>
      <Paragraph>{t('shared.backup.about')}</Paragraph>
      <CodeBox label={t('shared.backup.codeLabel')} code={code} />
      <Button variant="secondary" icon="copy" label={t(copyLabel)} onPress={copy} />
      <Notice tone="warn" icon="key">
        {t('shared.backup.codeWarning')}
      </Notice>
      <SettingSwitchRow
        label={t('shared.backup.saved')}
        value={isCodeSaved}
        onChange={setCodeSaved}
      />
    </Sheet>
  );
}

/** Saves or shares the finished file, and removes it when the sheet closes. */
function useExport(file: LocalFile | undefined) {
  // Separate from the action that makes the backup, so a failed export shows its error beside the
  // export buttons and the finished file stays available.
  const action = useAction();
  const [exportedTo, setExportedTo] = useState<'folder' | 'app'>();
  // The other app, or a copy under way, may still be reading the file after the sheet has closed.
  const isInUse = useRef({ byApp: false, byCopy: false }).current;
  // The cleanup runs on unmount and also when file changes, at first from undefined to the written
  // file. The flags live in one object that stays the same across renders, so the cleanup reads
  // their values at that moment, not those of an earlier render.
  useEffect(
    () => () => {
      if (isInUse.byApp || isInUse.byCopy) discardLater(file, SHARED_FILE_MS);
      else void discard(file);
    },
    [file, isInUse],
  );

  async function toFolder() {
    const folder = await pickFolder();
    // Without a folder the export state stays as it was, so a file not yet exported keeps its
    // warning and its question on closing.
    if (!folder || !file) return;
    isInUse.byCopy = true;
    // The flag is cleared after a failure too, and the error still travels on to action.run. The
    // line that marks the file as exported is then skipped.
    await saveInFolder(folder, file).finally(() => {
      isInUse.byCopy = false;
    });
    setExportedTo('folder');
  }

  async function share() {
    if (!file) return;
    // Set before the call and not cleared afterwards, because the end of the share call doesn't
    // tell when the other app has finished reading.
    isInUse.byApp = true;
    await fileExport.share(file, { title: file.name, mimeType: 'application/octet-stream' });
    // This replaces an earlier 'folder': the file still counts as exported, but the line about the
    // folder disappears.
    setExportedTo('app');
  }

  return {
    action,
    isExported: !!exportedTo,
    isInFolder: exportedTo === 'folder',
    toFolder: () => action.run(toFolder, { key: 'folder', errorText: backupErrorText }),
    share: () => action.run(share, { key: 'app', errorText: backupErrorText }),
  };
}

/**
 * The "saved to folder" line also waits for the action to be idle and without error. If a first
 * save succeeds and a second one fails, isInFolder is still true, yet the user sees the error
 * alone.
 */
function ExportChoices(props: ReturnType<typeof useExport>) {
  const t = useT();
  const { busy, busyKey, error } = props.action;
  return (
    <>
      {props.isExported ? (
        <Paragraph>{t('shared.backup.madeHint')}</Paragraph>
      ) : (
        <Notice tone="warn" icon="alert" role="alert">
          {t('shared.backup.madeUnsaved')}
        </Notice>
      )}
      <ButtonRow>
        <Button
          label={t('mob.backup.toFolder')}
          busy={busyKey === 'folder'}
          onPress={props.toFolder}
        />
        <Button label={t('mob.backup.share')} busy={busyKey === 'app'} onPress={props.share} />
      </ButtonRow>
      <ErrorText>{error}</ErrorText>
      {props.isInFolder && !busy && !error && (
        <Muted aria-live="polite">{t('mob.backup.savedToFolder')}</Muted>
      )}
    </>
  );
}
