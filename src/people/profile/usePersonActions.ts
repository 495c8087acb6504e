/** What the user can do in a person's profile, with the running actions and the last error. */
import { useState } from 'react';
import { isAbortError } from '#/base/errors';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import {
  type DirectErrorKind,
  directErrorKind,
  type PersonProfile,
} from '#/model/chats/directChats';
import { alertBlockFailed, confirmBlock } from '#/people/blockDialogs';
import { Alert } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';
import { useLoad } from '#/ui/state/useLoad';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import type { ProfileSheetProps } from './types';

export type PersonActions = ReturnType<typeof usePersonActions>;

/**
 * Being a Record over DirectErrorKind, this stops compiling when a kind has no text.
 */
const ERRORS: Record<DirectErrorKind, TextKey> = {
  notFound: 'mob.profile.errNotFound',
  tooMany: 'mob.profile.errTooMany',
  refused: 'mob.profile.errRefused',
  failed: 'mob.profile.errFailed',
};

/**
 * Voice and video have separate keys, so starting one call leaves the other button's running state
 * alone.
 */
type ActionKey = 'message' | 'voice' | 'video' | 'mute' | 'add' | 'block';

/** Unlike `useAction`, a slow action disables only its own control. */
function useRunningActions() {
  // Several actions may overlap, so both changes go through updater functions: with message and
  // mute running, the end of message leaves just mute.
  const [running, setRunning] = useState<readonly ActionKey[]>([]);
  const [error, setError] = useState<string>();
  async function run(key: ActionKey, task: () => Promise<unknown> | undefined) {
    setRunning((keys) => [...keys, key]);
    setError(undefined);
    try {
      // A task may give undefined, as when `onCall` is missing; awaiting that simply ends the
      // action.
      await task();
    } catch (failure) {
      // An aborted action ends without an error text.
      if (!isAbortError(failure)) setError(t(ERRORS[directErrorKind(failure)]));
    }
    // Reached after a failure too, because the catch above swallows it.
    setRunning((keys) => keys.filter((other) => other !== key));
  }
  return { run, error, isRunning: (key: ActionKey) => running.includes(key) };
}

export function usePersonActions(person: PersonProfile, props: ProfileSheetProps) {
  const { id, name, chatId, isContact } = person;
  const { run, error, isRunning } = useRunningActions();
  const [wasAdded, setAdded] = useState(false);
  const canAct = props.live && id !== props.meId;
  // A contact's state is in the direct chat. For anybody else only the server knows it.
  const onBlockList = useLoad(
    canAct && !isContact
      ? async () => (await props.loadBlocked()).some((user) => user.id === id)
      : undefined,
    [id],
  );
  // Only a failed load is retried, so a list that has arrived isn't asked for again.
  useRetryOnResume(onBlockList.failed ? onBlockList.reload : undefined);
  // Until the block list has loaded, somebody who isn't a contact counts as not blocked.
  const isBlocked = Boolean(isContact ? person.blocked : onBlockList.value);

  function call(mode: 'voice' | 'video') {
    if (isBlocked) Alert.alert(name, t('shared.block.callRefused'));
    else void run(mode, () => props.onCall?.(id, mode));
  }

  async function toggleBlock() {
    const block = !isBlocked;
    // Only blocking asks first. The question comes before `run`, so the control isn't marked as
    // running while the dialog is open.
    if (block && !(await confirmBlock(name))) return;
    await run('block', async () => {
      // Corrects the loaded value in place, without another request. A contact's state still comes
      // from `person.blocked`.
      if (await changeBlock(props, person, block)) onBlockList.set(block);
    });
  }

  return {
    canAct,
    isBlocked,
    isInContacts: isContact || wasAdded,
    isRunning,
    error,
    call,
    toggleBlock,
    message: () => run('message', () => props.onMessage(id)),
    // Needs a direct chat: the assertion only silences the compiler, so offer this only when
    // `chatId` is set.
    toggleMute: () => run('mute', () => props.onMute(chatId!, !person.muted)),
    // Remembers the success here, so `isInContacts` turns true without waiting for a new `person`.
    add: () => run('add', () => props.onAddContact(id, name).then(() => setAdded(true))),
  };
}

/** Tells the user the outcome, also when the sheet has closed meanwhile. True on success. */
async function changeBlock(
  { onBlock }: ProfileSheetProps,
  { id, name, chatId }: PersonProfile,
  block: boolean,
): Promise<boolean> {
  try {
    await onBlock(id, chatId, block);
  } catch (error) {
    // The failure is shown here and not rethrown, so `run` sees a normal end and sets no second
    // error text.
    alertBlockFailed(error);
    return false;
  }
  toast(t(block ? 'shared.block.done' : 'shared.block.undone', { name }));
  return true;
}
