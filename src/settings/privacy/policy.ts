/**
 * The account's privacy policy. The server only takes the whole record, so reads and saves share one
 * queue, and a save is the record that the server holds at that moment plus one change.
 */
import { abortError } from '#/base/errors';
import { createSerial } from '#/base/serial';
import { createStore, patch } from '#/base/store';
import type { PeopleApi, PrivacyPolicy } from '#/net/types';

interface PolicyState {
  /** Includes the changes that are still being saved. Missing until the first read. */
  shown?: PrivacyPolicy;
  /** The last read failed. */
  hasFailed: boolean;
}

export interface PolicyOptions {
  api: Pick<PeopleApi, 'getPrivacy' | 'setPrivacy'>;
  /** Aborted when the account ends. */
  signal: AbortSignal;
  onSaved(policy: PrivacyPolicy): void;
}

export type Policy = ReturnType<typeof createPolicy>;

export function createPolicy({ api, signal, onSaved }: PolicyOptions) {
  const state = createStore<PolicyState>({ hasFailed: false });
  const inTurn = createSerial();
  const pending = new Set<PrivacyPolicy>();
  let confirmed: PrivacyPolicy | undefined;

  const show = () => patch(state, { shown: confirmed && Object.assign({}, confirmed, ...pending) });

  /** The client is shared, so a late request would act for the next account. */
  function checkAccount() {
    if (signal.aborted) throw abortError();
  }

  async function read() {
    checkAccount();
    confirmed = await api.getPrivacy();
    checkAccount();
    show();
  }

  async function loadPolicy(): Promise<void> {
    patch(state, { hasFailed: false });
    await inTurn(read).catch(() => patch(state, { hasFailed: true }));
  }

  /** Shows the change at once. A failure takes back only this change, and rejects. */
  async function savePolicy(change: PrivacyPolicy): Promise<void> {
    if (!confirmed) return;
    pending.add(change);
    show();
    try {
      await inTurn(async () => {
        // An old copy could turn on auto-delete that another device has turned off since.
        await read();
        const next = { ...confirmed, ...change };
        await api.setPrivacy(next);
        confirmed = next;
        onSaved(next);
      });
    } finally {
      pending.delete(change);
      show();
    }
  }

  return { state, loadPolicy, savePolicy };
}
