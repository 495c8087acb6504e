/** What the user can do in a person's profile, with the running action and its error. */
import { useState } from 'react';
import { isAbortError } from '#/base/errors';
import { t } from '#/i18n/t';
import {
  type DirectErrorKind,
  directErrorKind,
  type PersonProfile,
} from '#/model/chats/directChats';
import { saveFailedText } from '#/model/chats/saveFailedText';
import { Alert, confirmAsk } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';
import type { ProfileSheetProps } from './types';

export type PersonActions = ReturnType<typeof usePersonActions>;

const ERRORS: Record<DirectErrorKind, string> = {
  notFound: 'mob.profile.errNotFound',
  tooMany: 'mob.profile.errTooMany',
  refused: 'mob.profile.errRefused',
  failed: 'mob.profile.errFailed',
};

const errorText = (error: unknown) => t(ERRORS[directErrorKind(error)]);

export function usePersonActions(person: PersonProfile, props: ProfileSheetProps) {
  const { id, name, chatId, isContact } = person;
  const { run, busyKey, error } = useAction();
  const [wasAdded, setAdded] = useState(false);
  const canAct = props.live && id !== props.meId;
  // A contact's state is in the direct chat. For anybody else only the server knows it.
  const onBlockList = useLoad(
    canAct && !isContact
      ? async () => (await props.loadBlocked()).some((user) => user.id === id)
      : undefined,
    [id],
  );
  const isBlocked = Boolean(isContact ? person.blocked : onBlockList.value);

  function call(mode: 'voice' | 'video') {
    if (isBlocked) Alert.alert(name, t('shared.block.callRefused'));
    else void run(async () => props.onCall?.(id, mode), { key: mode, errorText });
  }

  async function toggleBlock() {
    const block = !isBlocked;
    if (block && !(await confirmBlock(name))) return;
    await run(
      async () => {
        if (await changeBlock(props, person, block)) onBlockList.set(block);
      },
      { key: 'block' },
    );
  }

  return {
    canAct,
    isBlocked,
    isInContacts: isContact || wasAdded,
    running: busyKey,
    error,
    call,
    toggleBlock,
    message: () => run(() => props.onMessage(id), { key: 'message', errorText }),
    toggleMute: () => run(() => props.onMute(chatId!, !person.muted), { key: 'mute', errorText }),
    add: () =>
      run(() => props.onAddContact(id, name), {
        key: 'add',
        errorText,
        onDone: () => setAdded(true),
      }),
  };
}

const confirmBlock = (name: string) =>
  confirmAsk(
    t('shared.block.confirmTitle', { name }),
    t('shared.block.confirmBody', { name }),
    t('shared.block.action'),
    { destructive: true },
  );

/** Tells the user the outcome, also when the sheet has closed meanwhile. True on success. */
async function changeBlock(
  { onBlock }: ProfileSheetProps,
  { id, name, chatId }: PersonProfile,
  block: boolean,
): Promise<boolean> {
  try {
    await onBlock(id, chatId, block);
  } catch (error) {
    const text = saveFailedText(error, t('shared.block.failed'));
    if (!isAbortError(error)) Alert.alert(t('mob.rowMenu.failedTitle'), text);
    return false;
  }
  toast(t(block ? 'shared.block.done' : 'shared.block.undone', { name }));
  return true;
}
