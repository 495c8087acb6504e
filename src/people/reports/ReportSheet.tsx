/** Reports a person or a message to the server's operator. Only a sent report leads to blocking. */
import { useState } from 'react';
import { isAbortError } from '#/base/errors';
import { t, useT } from '#/i18n/t';
import { codePointCount } from '#/model/chats/limits';
import { refusalOf } from '#/model/chats/refusals';
import {
  REPORT_NOTE_MAX,
  REPORT_REASONS,
  type ReportBody,
  type ReportReason,
  type ReportTarget,
  reportBody,
  reportIncludeByDefault,
  reportReasonKey,
} from '#/model/marks/reports';
import { OptionList } from '#/ui/choices/OptionList';
import { SettingSwitchRow } from '#/ui/choices/SettingSwitchRow';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Alert } from '#/ui/overlays/dialogs';
import { Sheet } from '#/ui/overlays/Sheet';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';

/** Mount one sheet for each target. */
export interface ReportSheetProps {
  target: ReportTarget;
  onClose(): void;
  /**
   * Must reject when sending fails, since `submit` takes a resolved promise as a sent report.
   */
  onSend(body: ReportBody): Promise<void>;
  /** Without it, blocking isn't offered. */
  onBlock?(): Promise<void>;
}

export function ReportSheet({ target, onClose, onSend, onBlock }: ReportSheetProps) {
  const t = useT();
  // Without a message the report is about the person, which changes the title and leaves out the
  // switch for including the message.
  const { name, message } = target;
  // One reason is selected from the start, so the form can be sent at once and needs no check for
  // a missing reason.
  const [reason, setReason] = useState<ReportReason>('spam');
  const [note, setNote] = useState('');
  // The default is worked out from the target at mount only. A sheet reused for another target
  // would keep the earlier choice, along with the earlier note and reason.
  const [include, setInclude] = useState(!!message && reportIncludeByDefault(message));
  const [block, setBlock] = useState(false);
  const { run, busy } = useAction();
  // `submit` gets `onBlock` only when the switch is on. It resolves to false after a failed send,
  // and then the sheet stays open with the reason and note still filled in for another try.
  const send = () =>
    run(
      () =>
        submit(
          () => onSend(reportBody(target, reason, note, include)),
          block ? onBlock : undefined,
        ),
      { onDone: (isSent) => isSent && onClose() },
    );
  return (
    <Sheet
      sticky
      title={message ? t('shared.report.titleMessage') : t('shared.report.titleUser', { name })}
      onClose={onClose}
      footer={
        <ButtonRow>
          <Button
            variant="secondary"
            label={t('mob.common.cancel')}
            disabled={busy}
            onPress={onClose}
          />
          <Button label={t('shared.report.send')} busy={busy} onPress={send} />
        </ButtonRow>
      }
    >
      <Muted>{t('shared.report.about', { name })}</Muted>
      <RowGroup title={t('shared.report.reasonLabel')}>
        <OptionList
          label={t('shared.report.reasonLabel')}
          options={REPORT_REASONS.map((value) => ({ value, label: t(reportReasonKey(value)) }))}
          value={reason}
          onChange={setReason}
        />
      </RowGroup>
      <Field
        multiline
        label={t('shared.report.note')}
        placeholder={t('shared.report.note')}
        value={note}
        onChangeText={setNote}
        maxLength={REPORT_NOTE_MAX}
        count={codePointCount(note)}
      />
      {message && !message.locked && (
        <SettingSwitchRow
          label={t('shared.report.include')}
          help={t(message.secure ? 'shared.report.includeSecure' : 'shared.report.includeHelp')}
          value={include}
          onChange={setInclude}
        />
      )}
      {onBlock && (
        <SettingSwitchRow
          label={t('shared.report.block', { name })}
          value={block}
          onChange={setBlock}
        />
      )}
    </Sheet>
  );
}

/** Tells the user the outcome, and resolves to whether the sheet should close. */
async function submit(send: () => Promise<void>, block?: () => Promise<void>): Promise<boolean> {
  // Sending and blocking have separate try blocks because their failures mean different things: a
  // failed send keeps the sheet open, while a failed block comes after the report has already gone
  // out.
  try {
    await send();
  } catch (error) {
    // An aborted send shows no alert and leaves the sheet open.
    if (isAbortError(error)) return false;
    // Only this refusal code gets its own text; other failures share the general one.
    const isLimit = refusalOf(error).code === 'too_many_reports';
    Alert.alert(
      t('mob.rowMenu.failedTitle'),
      t(isLimit ? 'shared.report.tooMany' : 'shared.report.failed'),
    );
    return false;
  }
  try {
    // Without a block function this does nothing, and the toast below still confirms the report.
    await block?.();
    toast(t('shared.report.sent'));
  } catch (error) {
    if (isAbortError(error)) return false;
    // The toast names the failed block, but the result is still true: the sheet closes, so the
    // user isn't led to send the same report twice.
    toast(t('shared.report.blockFailed'));
  }
  return true;
}
