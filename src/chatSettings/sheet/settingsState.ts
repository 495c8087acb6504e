/**
 * The state of the settings sheet. It outlives the sheet's content, so that typed texts and safety
 * numbers are still there when the sheet opens again.
 */

import { isAbortError } from '#/base/errors';
import type { UserId } from '#/base/ids';
import { createStore, patch } from '#/base/store';
import type { ChatSettingsHandlers } from '#/chatSettings/types';
import type { SafetyCheck } from '#/crypto/types';
import { t } from '#/i18n/t';
import { saveFailedText } from '#/model/chats/saveFailedText';
import type { ChatRow } from '#/model/records';
import type { Reveal } from '#/ui/frame/reveal';
import { Alert } from '#/ui/overlays/dialogs';

export interface SafetyEntry {
  isChecking: boolean;
  /** Missing until the first check has ended. */
  result?: SafetyCheck;
}

export interface SettingsState {
  /** How many saves and checks are running. */
  running: number;
  page: 'main' | 'members' | 'addMember';
  /** Set while the name is being edited; likewise the description. */
  editedName?: string;
  editedAbout?: string;
  isPrivacyOpen: boolean;
  isDeveloperOpen: boolean;
  isSafetyListOpen: boolean;
  /** By member id. */
  safety: ReadonlyMap<string, SafetyEntry>;
}

const alertNotSaved = (error: unknown) =>
  Alert.alert(t('mob.sheet.failedSave'), saveFailedText(error));

export function createSettingsState() {
  const store = createStore<SettingsState>({
    running: 0,
    page: 'main',
    isPrivacyOpen: true,
    isDeveloperOpen: false,
    isSafetyListOpen: false,
    safety: new Map(),
  });
  let isMounted = false;
  const count = (step: number) => store.change((now) => ({ ...now, running: now.running + step }));

  /** Keeps the sheet busy while `action` runs, and resolves to whether it succeeded. */
  async function run(action: () => Promise<unknown>, onFailed = alertNotSaved): Promise<boolean> {
    count(1);
    try {
      await action();
      return true;
    } catch (error) {
      // Once the sheet has gone, an abort means that the account ended, and needs no alert.
      if (isMounted || !isAbortError(error)) onFailed(error);
      return false;
    } finally {
      count(-1);
    }
  }

  async function checkSafety(memberId: UserId, check: () => Promise<SafetyCheck>) {
    const put = (entry: SafetyEntry) =>
      patch(store, { safety: new Map(store.get().safety).set(memberId, entry) });
    put({ ...store.get().safety.get(memberId), isChecking: true });
    // A failed check reads the same as missing keys: the person can't be verified yet.
    const result = await check().catch((): SafetyCheck => ({ state: 'unavailable' }));
    put({ isChecking: false, result });
  }

  function mount() {
    isMounted = true;
    return () => {
      isMounted = false;
    };
  }

  return {
    store,
    mount,
    run,
    checkSafety,
    update: (part: Partial<SettingsState>) => patch(store, part),
  };
}

/** What every block of the sheet is given. */
export interface SettingsView
  extends Omit<ReturnType<typeof createSettingsState>, 'store' | 'mount'> {
  chat: ChatRow;
  settings: ChatSettingsHandlers;
  state: SettingsState;
  busy: boolean;
  reveal: Reveal;
  /** Wraps a step that opens something else, so that the sheet closes first. */
  closeThen(step: () => void): () => void;
}
