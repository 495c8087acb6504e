/**
 * The state of a field that finds a person by number, email or username. An answer belongs to the
 * text that it was requested for, and is dropped once that text has changed.
 */
import { isAbortError } from '#/base/errors';
import type { ChatId, UserId } from '#/base/ids';
import { createStore, patch } from '#/base/store';
import { t } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { type DirectErrorKind, directErrorKind } from '#/model/chats/directChats';
import { parseLookup } from '#/model/people/contactInput';
import type { FoundUser } from '#/net/records';
import type { LookupUser } from '#/people/types';

export interface Found {
  user: FoundUser;
  /** The value that was looked up. */
  value: string;
}

interface PersonSearchState {
  text: string;
  /** The normalised text; missing while it is nothing that can be looked up. */
  value?: string;
  found?: Found;
  busy: boolean;
  /** Translated. */
  error?: string;
}

const ERRORS: Record<DirectErrorKind, TextKey> = {
  notFound: 'mob.contacts.errNotFound',
  tooMany: 'mob.contacts.errTooMany',
  refused: 'mob.contacts.errFailed',
  failed: 'mob.contacts.errFailed',
};

/** Thrown by a look-up that finds the user, with whom nobody can start a chat or a group. */
export class OwnAccountError extends Error {
  override name = 'OwnAccountError';
}

function failureText(error: unknown) {
  if (isAbortError(error)) return undefined;
  if (error instanceof OwnAccountError) return t('mob.people.already');
  return t(ERRORS[directErrorKind(error)]);
}

export function createPersonSearch() {
  const state = createStore<PersonSearchState>({ text: '', busy: false });
  /** Only the request with this number may change the state. */
  let latestRequest = 0;

  async function run<A>(work: () => Promise<A>, done: (answer: A) => Partial<PersonSearchState>) {
    const request = ++latestRequest;
    patch(state, { busy: true, error: undefined });
    try {
      const answer = await work();
      if (request === latestRequest) patch(state, { busy: false, ...done(answer) });
    } catch (error) {
      if (request === latestRequest) patch(state, { busy: false, error: failureText(error) });
    }
  }

  return {
    state,
    edit(text: string) {
      latestRequest++;
      state.set({ text, value: parseLookup(text), busy: false });
    },
    /** `refuse` may reject the found person by returning an error text. */
    async search(lookup: LookupUser, refuse?: (user: FoundUser) => string | undefined) {
      const { value, busy } = state.get();
      if (!value || busy) return;
      await run(
        () => lookup(value),
        (user) => {
          const error = refuse?.(user);
          return error ? { error, found: undefined } : { found: { user, value } };
        },
      );
    },
    /** Opens the chat with the found person, unless the text changes or the field goes first. */
    async start(create: (userId: UserId) => Promise<ChatId>, open: (chatId: ChatId) => void) {
      const { found, busy } = state.get();
      if (!found || busy) return;
      await run(
        () => create(found.user.id),
        (chatId) => {
          open(chatId);
          return {};
        },
      );
    },
    /** Drops the pending request when the field unmounts. */
    leave() {
      latestRequest++;
    },
  };
}
