/** Builds the context of a cash book from its space, and names the people who appear in it. */
import { useMemo } from 'react';
import { useLocale } from '#/i18n/locale';
import { storedText } from '#/i18n/t';
import { ledgerWebhookAuthor } from '#/spaces/core/ledger/webhookAuthor';
import { todayYmd } from '#/spaces/core/values/dates';
import { useSpaceHost } from '#/spaces/kit/spaceContexts';
import type { SpaceBodyProps } from '#/spaces/kit/types';
import type { LedgerContext } from '#/spaces/ledger/ledgerContext';
import { toast } from '#/ui/overlays/toast';
import { sendOps, unconfirmedIds } from './sending';

/**
 * Turns the props of a space into the context that the cash book's tabs and sheets read. The names
 * are worked out first, then the ids of unconfirmed transactions, and both are merged with the
 * state and a submit function into one memoized object. Consumers thus get a new object only when
 * one of its inputs changes.
 */
function useNames({ chat: { memberIds }, meId, people }: SpaceBodyProps<'ledger'>) {
  const memberNames = useSpaceHost()?.memberNames;
  return useMemo(() => {
    const ids = memberIds ?? [];
    const known = new Map(people.map(({ id, name }) => [id, name]));
    // The number is the place in the member list, counted from 1: index 2 gives 3. An id that
    // isn't in the list gives -1 + 1 = 0, which turns into "?".
    const unnamed = (id: string) =>
      id === ledgerWebhookAuthor
        ? storedText('shared.ledgerWebhook.title')
        : storedText('mob.ledger.memberN', { n: ids.indexOf(id) + 1 || '?' });
    // An empty name falls through to the next source, as a missing one does.
    const nameOf = (id: string) =>
      id === meId
        ? storedText('mob.ledger.you')
        : known.get(id) || memberNames?.get(id) || unnamed(id);
    return {
      nameOf,
      // The space's names come first, because all members know each other by them.
      storedNameOf: (id: string) => memberNames?.get(id) || known.get(id) || unnamed(id),
      others: ids.filter((id) => id !== meId).map((id) => ({ id, name: nameOf(id) })),
    };
  }, [memberIds, meId, people, memberNames]);
}

export function useLedgerContext(props: SpaceBodyProps<'ledger'>): LedgerContext {
  const { meId } = props;
  const { state, confirmed, canWrite, send } = props.space;
  const lang = useLocale();
  const today = todayYmd();
  const names = useNames(props);
  const unconfirmed = useMemo(() => unconfirmedIds(state, confirmed), [state, confirmed]);
  return useMemo(
    () => ({
      ...names,
      state,
      canWrite,
      meId,
      lang,
      today,
      unconfirmed,
      // The promise can be dropped because sendOps turns a thrown error into text as well. Without
      // a failure it resolves to undefined and no toast appears.
      submit: (ops) => void sendOps(send, ops).then((failure) => failure && toast(failure)),
    }),
    [names, state, canWrite, meId, lang, today, unconfirmed, send],
  );
}
