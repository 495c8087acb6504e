/** Reporting a person or a message. Conversations and profiles share the one sheet. */
import type { Account } from '#/app/account/account';
import { accountState, useAccount } from '#/app/account/useAccount';
import type { Feature } from '#/app/feature';
import { setBlocked } from '#/app/people/setBlocked';
import { createStore, useStore } from '#/base/store';
import type { ChatScreenProps } from '#/chat/types';
import type { ReportTarget } from '#/model/marks/reports';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import { lazySheet } from '#/ui/frame/lazySheet';

/**
 * Keeps one report request per account and shows it in a sheet. Conversations and profiles both
 * write the request through openReport, and the overlay reads it and clears it on close. Whether
 * blocking is offered travels with the request, because only the caller knows the kind of chat.
 */
const ReportSheet = lazySheet(
  async () => (await import('#/people/reports/ReportSheet')).ReportSheet,
);

const request = accountState(() =>
  createStore<{ target: ReportTarget; canBlock: boolean } | undefined>(undefined),
);

/**
 * Blocking is offered unless the caller rules it out. Reports from a profile rely on this default.
 */
const openReport = (account: Account, target: ReportTarget, canBlock = true): void =>
  request.of(account).set({ target, canBlock });

function Report() {
  const account = useAccount();
  const store = request.use();
  const shown = useStore(store);
  if (!shown) return null;
  const { target, canBlock } = shown;
  // The key joins the user and the message, so another target mounts a new sheet. A report on user
  // u1 without a message has the key u1:undefined.
  return (
    <ReportSheet
      key={`${target.userId}:${target.message?.id}`}
      target={target}
      onClose={() => store.set(undefined)}
      onSend={chatApi.report}
      onBlock={canBlock ? () => setBlocked(account, target.userId, true) : undefined}
    />
  );
}

export function useChatReports({ type, blocked }: ChatRow): Pick<ChatScreenProps, 'onReport'> {
  const account = useAccount();
  // In a group, or with somebody already blocked, this is false and the sheet gets no onBlock.
  const canBlock = type === 'private' && !blocked;
  return { onReport: (target) => openReport(account, target, canBlock) };
}

export const reports: Feature = {
  Overlay: Report,
  useProfileInputs() {
    const account = useAccount();
    return { onReport: (target) => openReport(account, target) };
  },
};
