/** On the new device: asks for history, shows the transfer code, waits and receives. */
import { type ReactNode, useEffect, useState } from 'react';
import { CodeBox } from '#/backup/parts/codeControls';
import { Paragraph } from '#/backup/parts/Paragraph';
import { Summary } from '#/backup/parts/Summary';
import { CancelButton, CloseButton, StartButton } from '#/backup/parts/sheetButtons';
import { type CloseQuestion, useCloseRequest } from '#/backup/parts/useCloseRequest';
import { useKeepAwake, Working } from '#/backup/parts/Working';
import type { BackupSheetProps } from '#/backup/types';
import { useStore } from '#/base/store';
import { useT } from '#/i18n/t';
import type { HistorySession } from '#/net/types';
import { Button } from '#/ui/controls/Button';
import { ErrorText } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Sheet } from '#/ui/overlays/Sheet';
import { createHistoryRequest } from './historyRequest';

/**
 * Covers the receiving step alone; while the sheet waits for the other device, closing needs no
 * answer.
 */
const STOP: CloseQuestion = {
  title: 'mob.historySend.stopReceiveTitle',
  body: 'mob.historySend.stopReceiveBody',
};

/**
 * The request object does the work and publishes its step; this component turns each step into a
 * body and a footer. Apart from starting with request.ask and retrying with state.retry, it
 * doesn't steer the transfer, and it ends the request when it unmounts.
 */
export function ReceiveSheet({
  calls,
  access,
  onClose,
}: BackupSheetProps & { calls: HistorySession }) {
  const t = useT();
  // Created once per mount. Later changes of calls or access don't replace the request, so a
  // transfer under way isn't restarted by a re-render.
  const [request] = useState(() => createHistoryRequest(calls, access));
  // The effect returns close itself as its cleanup. It is called without its object, so close must
  // not depend on "this"; the same goes for ask below.
  useEffect(() => request.close, [request]);
  const state = useStore(request.state);
  // When the step moves on from receiving while the question is open, the question no longer
  // matches and the sheet stays open with the result or the interruption.
  const requestClose = useCloseRequest(state.step === 'receiving' ? STOP : undefined, onClose);
  // Asking, waiting, receiving and interrupted all count as active, so the screen stays on while
  // the user types the code on the other device.
  useKeepAwake(state.step !== 'form' && state.step !== 'done');

  const cancel = <CancelButton onPress={requestClose} />;
  // Gives every step the same title and close handling, so the cases below differ in body and
  // footer alone.
  const sheet = (body: ReactNode, footer: ReactNode) => (
    <Sheet sticky title={t('shared.historySend.get')} onClose={requestClose} footer={footer}>
      {body}
    </Sheet>
  );

  switch (state.step) {
    case 'done':
      return sheet(<Summary transfer result={state.result} />, <CloseButton onPress={onClose} />);
    case 'receiving': {
      const { restored: messages, attachments } = state.progress;
      const label = t('shared.historySend.receiving', { messages, attachments });
      return sheet(<Working label={label} />, cancel);
    }
    // The retry function comes with the state of this step, so the button can't be shown without
    // one. Cancel stays available beside it.
    case 'interrupted':
      return sheet(
        <Notice tone="warn" icon="wifiOff" role="alert">
          {t('shared.historySend.interrupted')}
        </Notice>,
        <>
          <Button label={t('shared.historySend.retry')} onPress={state.retry} />
          {cancel}
        </>,
      );
    case 'waiting':
      return sheet(<Waiting code={state.code} parts={state.parts} />, cancel);
    // Form and asking share this view. An error exists on the form step alone and also changes the
    // button to "again"; while asking, the error line is empty and the button is busy.
    default: {
      const error = state.step === 'form' ? state.error : undefined;
      return sheet(
        <Paragraph>{t('shared.historySend.getDesc')}</Paragraph>,
        <>
          <ErrorText>{error}</ErrorText>
          <StartButton
            ready={access.ready}
            label={t(error ? 'shared.historySend.again' : 'shared.historySend.getStart')}
            busy={state.step === 'asking'}
            onPress={request.ask}
          />
        </>,
      );
    }
  }
}

/**
 * An undefined count means that no upload has been reported yet. Zero is a count, so parts = 0
 * already shows the uploading text.
 */
function Waiting({ code, parts }: { code: string; parts?: number }) {
  const t = useT();
  const status =
    parts === undefined
      ? t('shared.historySend.waiting')
      : t('shared.historySend.uploading', { parts });
  return (
    <>
      <Paragraph>{t('shared.historySend.getAbout')}</Paragraph>
      <CodeBox label={t('shared.historySend.codeLabel')} code={code} />
      <Working label={status} />
    </>
  );
}
