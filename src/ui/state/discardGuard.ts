/** Asks before unsaved input is thrown away. `Sheet` and `PageModal` do this for their `dirty` prop. */
import { useState } from 'react';
import { t } from '#/i18n/t';
import { confirmAsk } from '#/ui/overlays/dialogs';

/** Returns a function that leaves at once when clean, and otherwise asks, one question at a time. */
export function createAskDiscard() {
  let isAsking = false;
  return async (dirty: boolean, leave: () => void): Promise<void> => {
    if (!dirty) return leave();
    if (isAsking) return;
    isAsking = true;
    const isConfirmed = await confirmAsk(
      t('mob.common.discardTitle'),
      t('mob.common.discardBody'),
      t('mob.common.discard'),
      { destructive: true },
    );
    isAsking = false;
    if (isConfirmed) leave();
  };
}

export const useAskDiscard = () => useState(createAskDiscard)[0];

export function useDiscardGuard(dirty: boolean, close: () => void) {
  const ask = useAskDiscard();
  return {
    requestClose: () => void ask(dirty, close),
    /** A tap beside a dirty sheet is most likely a slip, so it neither closes nor asks. */
    backdrop() {
      if (!dirty) close();
    },
  };
}
