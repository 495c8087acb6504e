/** The state of the cash-book webhook sheet. A new key is held here only, and ends with the sheet. */
import { useEffect, useMemo } from 'react';
import { createStore, patch, useStore } from '#/base/store';
import type { LedgerWebhookApi, LedgerWebhookConfig, LedgerWebhookSetup } from '#/net/types';
import { aliasesWith, configToSave, draftOf } from './ledgerConfig';

interface SetupState {
  setup?: LedgerWebhookSetup;
  /**
   * What the tabs edit. The config inside setup changes only with a load or a finished save, so
   * unsaved edits live here alone.
   */
  draft: LedgerWebhookConfig;
  /** The account code that is being typed. It may be a refused one on its way to a free one. */
  typedCode?: { accountId: string; text: string; isRefused: boolean };
  key?: string;
  sample: string;
  status: 'unchanged' | 'dirty' | 'saved';
  busy: boolean;
  error: boolean;
  history: 'idle' | 'busy' | 'failed';
}

export function createLedgerWebhookSetup(api: LedgerWebhookApi) {
  const state = createStore<SetupState>({
    draft: draftOf(),
    sample: '',
    status: 'unchanged',
    busy: false,
    error: false,
    history: 'idle',
  });
  let reading: AbortController | undefined;
  const stop = () => reading?.abort();

  // Does nothing before the first load has answered: setup stays undefined instead of becoming a
  // partial object.
  const changeSetup = (part: Partial<LedgerWebhookSetup>) =>
    state.change((now) => ({ ...now, setup: now.setup && { ...now.setup, ...part } }));

  // Starting a read aborts the one before it. Each call keeps its own signal, so an answer or
  // failure that still arrives after the abort is dropped and can't overwrite newer state.
  async function read(onAnswer: (setup: LedgerWebhookSetup) => void, failure: Partial<SetupState>) {
    stop();
    reading = new AbortController();
    const { signal } = reading;
    await api.get(signal).then(
      (setup) => signal.aborted || onAnswer(setup),
      () => signal.aborted || patch(state, failure),
    );
  }

  // Writes run one at a time: a call during another is dropped, not queued. A rejected request
  // becomes the error flag, so the returned promise still resolves.
  async function write(request: () => Promise<void>) {
    if (state.get().busy) return;
    patch(state, { busy: true, error: false });
    await request().then(
      () => patch(state, { busy: false }),
      () => patch(state, { busy: false, error: true }),
    );
  }

  /** Ignored during a save, whose answer would overwrite the change. */
  function change(part: Partial<LedgerWebhookConfig>) {
    const { draft, busy } = state.get();
    if (!busy) patch(state, { draft: { ...draft, ...part }, status: 'dirty', error: false });
  }

  const actions = {
    change,
    load() {
      patch(state, { error: false });
      const show = (setup: LedgerWebhookSetup) =>
        patch(state, {
          setup: { ...setup, accounts: setup.accounts ?? [] },
          draft: draftOf(setup.config),
        });
      return read(show, { error: true });
    },
    refreshHistory() {
      patch(state, { history: 'busy' });
      const show = ({
        history,
        historyHours,
        historyLimit,
        lastReceivedAt,
      }: LedgerWebhookSetup) => {
        // Merges the history members only. Taking the whole answer would replace the config and
        // accounts under a draft that is being edited.
        changeSetup({ history, historyHours, historyLimit, lastReceivedAt });
        patch(state, { history: 'idle' });
      };
      return read(show, { history: 'failed' });
    },
    setSample: (sample: string) => patch(state, { sample }),
    setPaths: (paths: Record<string, string>) =>
      change({ paths: { ...state.get().draft.paths, ...paths } }),
    setAlias(accountId: string, text: string) {
      const { draft, setup } = state.get();
      const aliases = aliasesWith(draft, setup?.accounts ?? [], accountId, text);
      // The typed text is kept even when it is refused, so someone can pass through a taken "1" on
      // the way to "10". The draft keeps the former code meanwhile.
      patch(state, { typedCode: { accountId, text, isRefused: !aliases }, error: !aliases });
      if (aliases) change({ aliases });
    },
    leaveAlias() {
      // Clears the error only if the refused code caused it; the error of a failed write stays
      // visible.
      const { typedCode, error } = state.get();
      if (typedCode) patch(state, { typedCode: undefined, error: error && !typedCode.isRefused });
    },
    save: () =>
      write(async () => {
        // Read once write has set busy. From then on change ignores edits, so putting the saved
        // config into the draft below loses none.
        const { draft, setup } = state.get();
        const config = configToSave(draft, setup?.accounts ?? []);
        await api.save(config);
        // Stores what was sent rather than the draft: with direction "in", for example, a leftover
        // toAccountId is now empty on both sides.
        changeSetup({ config });
        patch(state, { draft: config, status: 'saved' });
      }),
    enable: () =>
      write(async () => {
        // The key goes into the state only after the request succeeds, and connected follows it,
        // so a failure leaves both as they were.
        patch(state, { key: (await api.key()).key });
        changeSetup({ connected: true });
      }),
    revoke: () =>
      write(async () => {
        await api.revoke();
        patch(state, { key: undefined });
        changeSetup({ connected: false });
      }),
    hideKey: () => patch(state, { key: undefined }),
  };
  return { state, actions, stop };
}

export function useLedgerWebhookSetup(api: LedgerWebhookApi) {
  // One store for each api object. A caller that passes a new object on every render would lose
  // the draft and load again each time.
  const { state, actions, stop } = useMemo(() => createLedgerWebhookSetup(api), [api]);
  useEffect(() => {
    void actions.load();
    return stop;
  }, [actions, stop]);
  return { ...useStore(state), ...actions };
}

/** What each tab of the sheet gets. */
export interface TabProps {
  model: ReturnType<typeof useLedgerWebhookSetup>;
  setup: LedgerWebhookSetup;
}
