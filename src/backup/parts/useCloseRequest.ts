/** Closes a sheet, after a question when closing would stop a job or lose its result. */
import { useRef } from 'react';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { confirmAsk } from '#/ui/overlays/dialogs';

/** Text keys. Questions are compared by identity, so each must be a constant. */
export interface CloseQuestion {
  title: TextKey;
  body: TextKey;
  /** "Stop" by default. */
  confirm?: TextKey;
}

/** When the job ends while its question shows, the sheet stays open with the outcome in view. */
export function useCloseRequest(question: CloseQuestion | undefined, onClose: () => void) {
  const latest = useRef(question);
  latest.current = question;
  const isAsking = useRef(false);

  return async function requestClose() {
    const asked = latest.current;
    if (isAsking.current) return;
    if (!asked) return onClose();
    const { title, body, confirm = 'mob.job.stop' } = asked;
    isAsking.current = true;
    const isConfirmed = await confirmAsk(t(title), t(body), t(confirm), { destructive: true });
    isAsking.current = false;
    if (isConfirmed && latest.current === asked) onClose();
  };
}
