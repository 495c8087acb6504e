/** On an old device: answers a request for history with the new device's code, or refuses it. */
import { useState } from 'react';
import { normalizeBackupCode } from '#/backup/file/backupCode';
import { type BackupTally, NOTHING_WRITTEN } from '#/backup/file/createBackup';
import { CodeField } from '#/backup/parts/codeControls';
import { Paragraph } from '#/backup/parts/Paragraph';
import { CancelButton, CloseButton, StartButton } from '#/backup/parts/sheetButtons';
import { type CloseQuestion, useCloseRequest } from '#/backup/parts/useCloseRequest';
import { useKeepAwake, Working } from '#/backup/parts/Working';
import { allChatIds, type BackupSheetProps } from '#/backup/types';
import { t, useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { lockAvailable, lockSeconds, verifyDevice } from '#/lock/appLock';
import type { HistorySession, HistoryTransfer } from '#/net/types';
import { ChipChoice } from '#/ui/choices/ChipChoice';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { historyErrorText } from './HistoryError';
import { askingDevice } from './historyCalls';
import { type HistoryRange, historySince, sendHistory } from './sendHistory';

/**
 * Applies while progress is set, which is the time from the confirmed owner to the end of the
 * upload.
 */
const STOP: CloseQuestion = {
  title: 'mob.historySend.stopSendTitle',
  body: 'mob.historySend.stopSendBody',
};

/**
 * The chips appear in this order. The texts are stored as keys and translated on rendering.
 */
const RANGES: [HistoryRange, TextKey][] = [
  ['all', 'shared.historySend.rangeAll'],
  ['90d', 'shared.historySend.range90'],
  ['30d', 'shared.historySend.range30'],
];

interface Props extends BackupSheetProps {
  calls: HistorySession;
  offer: HistoryTransfer;
}

interface Choices {
  code: string;
  range: HistoryRange;
  attachments: boolean;
}

/** Somebody who picks up an unlocked phone must not be able to send all its history away. */
const confirmOwner = async () =>
  lockSeconds() === null || !(await lockAvailable()) || verifyDevice();

/**
 * Sending and refusing share one action and one outcome, so the sheet has a single error line and
 * a single final view. Progress is set by sending alone, which is why a refusal keeps the form
 * visible with a busy button.
 */
function useAnswer({ calls, access, offer }: Props) {
  const action = useAction();
  const [progress, onProgress] = useState<BackupTally>();
  const [outcome, setOutcome] = useState<string>();
  // The string a task returns becomes the outcome and opens the final view. A task that returns
  // undefined was called off by the user, and the form stays without an error.
  const run = (key: string, task: (signal: AbortSignal) => Promise<string | undefined>) =>
    action.run(task, { key, onDone: setOutcome, errorText: historyErrorText });

  function send({ code, range, attachments }: Choices) {
    // A malformed code is reported before the owner has to unlock anything.
    if (!normalizeBackupCode(code)) return action.setError(t('shared.historySend.badCode'));
    void run('send', async (signal) => {
      // The owner check comes before the first progress, so a declined check goes back to the
      // untouched form and no history has been read or sent.
      if (!(await confirmOwner())) return undefined;
      // An object with zero counts is still truthy, so this line alone switches the sheet to the
      // progress view before sendHistory reports anything.
      onProgress(NOTHING_WRITTEN);
      // The range is counted back from the server's time when it is known, and from the device's
      // clock otherwise. Progress is cleared on success and on failure alike: after an error the
      // form must come back, and a STOP question still open must no longer match, so that
      // confirming it doesn't close the sheet over the outcome.
      const tally = await sendHistory(calls, access.store, {
        id: offer.id,
        userId: access.userId,
        chatIds: allChatIds(access),
        since: historySince(range, access.context().serverNow ?? Date.now()),
        code,
        attachments,
        onProgress,
        signal,
      }).finally(() => onProgress(undefined));
      return t('shared.historySend.sent', { ...tally });
    });
  }

  // Refusing does more than turn the request down: it passes signOut for the asking device, hence
  // the separate question that names the device.
  const refuse = () =>
    run('refuse', async (signal) => {
      const isConfirmed = await confirmAsk(
        t('shared.historySend.notMe'),
        t('shared.historySend.notMeAsk', { device: askingDevice(offer) }),
        t('shared.historySend.notMeOut'),
        { destructive: true },
      );
      // Saying no leaves the request unanswered and the form as it was.
      if (!isConfirmed) return undefined;
      await calls.historyEnd(offer.id, { signOut: true }, signal);
      return t('shared.historySend.notMeDone');
    });

  return { action, progress, outcome, send, refuse };
}

/**
 * The views are tested in the order outcome, progress, form. The choices are kept here and not in
 * ChoiceFields, because that component unmounts during sending; after a failure the user finds the
 * code, range and switch as they were.
 */
export function SendSheet(props: Props) {
  const t = useT();
  const { access, offer, onClose } = props;
  const [choices, setChoices] = useState<Choices>({ code: '', range: 'all', attachments: true });
  const { action, progress, outcome, send, refuse } = useAnswer(props);
  // Without progress the expression is undefined, so the sheet closes at once from the form and
  // from the final view.
  const requestClose = useCloseRequest(progress && STOP, onClose);
  useKeepAwake(!!progress);

  const sheet = { sticky: true, title: t('shared.historySend.offerTitle'), onClose: requestClose };
  if (outcome) {
    return (
      <Sheet {...sheet} footer={<CloseButton onPress={onClose} />}>
        <Notice tone="success" icon="checkCircle">
          {outcome}
        </Notice>
      </Sheet>
    );
  }
  if (progress) {
    return (
      <Sheet {...sheet} footer={<CancelButton onPress={requestClose} />}>
        <Working label={t('shared.historySend.sending', { ...progress })} />
      </Sheet>
    );
  }
  // Read from the key, since busy is also true for sending. A refusal under way disables both
  // "send" and "later".
  const isRefusing = action.busyKey === 'refuse';
  // "Later" just closes the sheet and sends no answer, unlike the refusal beside it.
  const footer = (
    <>
      <ErrorText>{action.error}</ErrorText>
      <StartButton
        ready={access.ready}
        label={t('shared.historySend.send')}
        disabled={!choices.code.trim() || isRefusing}
        onPress={() => send(choices)}
      />
      <ButtonRow>
        <Button
          variant="danger-ghost"
          label={t('shared.historySend.notMe')}
          busy={isRefusing}
          onPress={refuse}
        />
        <Button
          variant="secondary"
          label={t('shared.historySend.later')}
          disabled={isRefusing}
          onPress={onClose}
        />
      </ButtonRow>
    </>
  );
  return (
    <Sheet {...sheet} footer={footer}>
      <Paragraph>{t('shared.historySend.offerBody', { device: askingDevice(offer) })}</Paragraph>
      <Notice tone="warn" icon="alert">
        {t('shared.historySend.offerWarning')}
      </Notice>
      <ChoiceFields
        choices={choices}
        onChange={(change) => {
          // Each field reports its own part: { range: '30d' } replaces the range and keeps the
          // code and the attachments switch. Any change also clears the last error.
          setChoices({ ...choices, ...change });
          action.setError();
        }}
      />
    </Sheet>
  );
}

/**
 * Holds no state; each control passes up a partial change for the sheet to merge.
 */
function ChoiceFields(props: { choices: Choices; onChange(change: Partial<Choices>): void }) {
  const t = useT();
  const { choices, onChange } = props;
  return (
    <>
      <CodeField
        label={t('shared.historySend.enterCode')}
        value={choices.code}
        onChangeText={(code) => onChange({ code })}
      />
      <ChipChoice
        label={t('shared.historySend.range')}
        options={RANGES.map(([value, label]) => ({ value, label: t(label) }))}
        value={choices.range}
        onChange={(range) => onChange({ range })}
      />
      <SettingSwitchRow
        label={t('shared.historySend.attachments')}
        value={choices.attachments}
        onChange={(attachments) => onChange({ attachments })}
      />
    </>
  );
}
