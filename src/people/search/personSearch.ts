/**
 * Finding somebody by number, email or username, behind the fields that offer it. Whatever the
 * server answers belongs to the text it was asked for: once that has changed, the answer is dropped.
 */
import { createListeners } from '#/base/listeners';
import { t } from '#/i18n/t';
import { directErrorKind } from '#/model/chats/directChats';
import { parseLookup } from '#/model/people/contactInput';
import type { FoundUser } from '#/net/records';
import type { LookupUser } from '#/people/types';

export interface PersonSearchState {
  text: string;
  /** What the text asks for, as the server wants it; missing while it is nothing to look up. */
  value?: string;
  /** With the value that led there. */
  found?: { user: FoundUser; value: string };
  busy: boolean;
  /** For the user to read. */
  error?: string;
}

export type PersonSearch = ReturnType<typeof createPersonSearch>;

const ERRORS: Record<ReturnType<typeof directErrorKind>, string> = {
  notFound: 'mob.contacts.errNotFound',
  tooMany: 'mob.contacts.errTooMany',
  refused: 'mob.contacts.errFailed',
  failed: 'mob.contacts.errFailed',
};

export const lookupFailedText = (error: unknown): string => t(ERRORS[directErrorKind(error)]);

export function createPersonSearch() {
  const { subscribe, notify } = createListeners();
  let state: PersonSearchState = { text: '', busy: false };
  /** Grows when the user goes on, and leaves behind whatever is under way. */
  let turn = 0;

  function set(next: PersonSearchState) {
    state = next;
    notify();
  }

  async function run<A>(work: () => Promise<A>, done: (answer: A) => Partial<PersonSearchState>) {
    const own = ++turn;
    const finish = (change: () => Partial<PersonSearchState>) => {
      if (own === turn) set({ ...state, busy: false, ...change() });
    };
    set({ ...state, busy: true, error: undefined });
    try {
      const answer = await work();
      finish(() => done(answer));
    } catch (error) {
      finish(() => ({ error: lookupFailedText(error) }));
    }
  }

  return {
    subscribe,
    state: () => state,
    edit(text: string) {
      turn++;
      set({ text, value: parseLookup(text), busy: false });
    },
    /** `refuse` may turn a found person down with a text for the user. */
    async search(lookup: LookupUser, refuse?: (user: FoundUser) => string | undefined) {
      const { value } = state;
      if (!value || state.busy) return;
      await run(
        () => lookup(value),
        (user) => {
          const error = refuse?.(user);
          return error ? { error, found: undefined } : { found: { user, value } };
        },
      );
    },
    /** Opens the chat with the person found, unless the user has gone on meanwhile. */
    async start(create: (userId: string) => Promise<string>, open: (chatId: string) => void) {
      const { found, busy } = state;
      if (!found || busy) return;
      await run(
        () => create(found.user.id),
        (chatId) => {
          open(chatId);
          return {};
        },
      );
    },
    /** The field is gone: nothing that is under way concerns anybody. */
    leave() {
      turn++;
    },
  };
}
