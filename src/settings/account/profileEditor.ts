/** Edits one field of the own profile at a time: the name, the username or the bio. */
import { isAbortError } from '#/base/errors';
import { createStore, patch } from '#/base/store';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { refusalOf } from '#/model/chats/refusals';
import { saveFailedText } from '#/model/chats/saveFailedText';
import { hasVisibleText, trimInvisible } from '#/model/text/cleanText';
import type { AuthClient } from '#/net/types';
import { Alert } from '#/ui/overlays/dialogs';
import { toast } from '#/ui/overlays/toast';

export type ProfileField = 'name' | 'username' | 'bio';
export type ProfileTexts = Record<ProfileField, string>;

interface EditorState {
  /** Missing while no editor is open. */
  field?: ProfileField;
  text: string;
  /** The server's reason for refusing the username. */
  refusal?: string;
  isSaving: boolean;
}

export type ProfileEditor = ReturnType<typeof createProfileEditor>;

const USERNAME = /^([A-Za-z][A-Za-z0-9_]{4,31})?$/;
const MIN_NAME = 2;
const USERNAME_REFUSALS = new Map<string | undefined, TextKey>([
  ['username_taken', 'shared.profile.usernameTaken'],
  ['invalid_username', 'shared.profile.usernameRule'],
]);

const CLEANERS: Record<ProfileField, (text: string) => string> = {
  name: trimInvisible,
  username: (text) => text.trim().replace(/^@/, ''),
  bio: (text) => text.trim(),
};

function problemOf(field: ProfileField, { name, username }: ProfileTexts): string | undefined {
  // The username is sent with the bio, so its rule holds for both.
  if (field !== 'name')
    return USERNAME.test(username) ? undefined : t('shared.profile.usernameRule');
  if (name.length < MIN_NAME) return t('web.onb.err.nameShort');
  return hasVisibleText(name) ? undefined : t('web.onb.err.nameInvisible');
}

/** The profile as it would be saved, and the errors that prevent saving. */
export function draftOf(field: ProfileField, text: string, saved: ProfileTexts) {
  const next = { ...saved, [field]: CLEANERS[field](text) };
  const isChanged = next[field] !== saved[field];
  const problem = isChanged ? problemOf(field, next) : undefined;
  return { next, problem, canSave: isChanged && !problem };
}

export function createProfileEditor(auth: Pick<AuthClient, 'setName' | 'setProfile'>) {
  const state = createStore<EditorState>({ text: '', isSaving: false });
  const stopEditing = () => patch(state, { field: undefined, text: '', refusal: undefined });

  function showFailure(field: ProfileField, error: unknown) {
    const { status, code } = refusalOf(error);
    if (field === 'name') {
      const reason = status === 400 ? t('web.onb.err.nameInvisible') : saveFailedText(error);
      Alert.alert(t('web.onb.set.account.saveFail'), reason);
      return;
    }
    const refusalKey = USERNAME_REFUSALS.get(code);
    const refusal = refusalKey && t(refusalKey);
    // If the user has left this editor meanwhile, the error can't be shown below its field.
    if (refusal && state.get().field === field) patch(state, { refusal });
    else Alert.alert(t('shared.profile.saveFailed'), refusal);
  }

  async function save(saved: ProfileTexts, onName: (name: string) => void) {
    const { field, text, isSaving } = state.get();
    if (!field || isSaving) return;
    const { next, canSave } = draftOf(field, text, saved);
    if (!canSave) return;
    patch(state, { isSaving: true, refusal: undefined });
    try {
      if (field === 'name') await auth.setName(next.name).then(() => onName(next.name));
      else await auth.setProfile({ username: next.username, bio: next.bio });
      toast(t(field === 'name' ? 'web.onb.set.account.updated' : 'shared.profile.saved'));
      // The user may have opened another editor meanwhile.
      if (state.get().field === field) stopEditing();
    } catch (error) {
      if (!isAbortError(error)) showFailure(field, error);
    } finally {
      patch(state, { isSaving: false });
    }
  }

  return {
    state,
    open: (field: ProfileField, text: string) => patch(state, { field, text, refusal: undefined }),
    type: (text: string) => patch(state, { text, refusal: undefined }),
    stopEditing,
    save,
  };
}
