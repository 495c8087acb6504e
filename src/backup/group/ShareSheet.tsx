/** Shares recent history in two steps: the member who joined later, then the number of messages. */

import { useState } from 'react';
import { Paragraph } from '#/backup/parts/Paragraph';
import { CloseButton } from '#/backup/parts/sheetButtons';
import type { GroupHistoryAccess } from '#/backup/types';
import type { ChatId, UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import { PEOPLE } from '#/model/people/people';
import type { GroupHistoryCandidate } from '#/net/types';
import { OptionList } from '#/ui/choices/OptionList';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Label } from '#/ui/controls/texts';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { Loading } from '#/ui/feedback/Loaded';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { Notice } from '#/ui/feedback/Notice';
import { PersonRow } from '#/ui/layout/PersonRow';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';
import { groupHistoryErrorText } from './GroupHistoryError';
import { currentGroup, memberName } from './groupState';
import { GROUP_HISTORY_COUNTS } from './shareFormat';
import { shareGroupHistory } from './shareGroupHistory';

interface Props {
  access: GroupHistoryAccess;
  chatId: ChatId;
  onClose(): void;
}

/**
 * Runs the sharing and keeps its outcome. `sent` stays undefined until a share succeeds and then
 * holds the number that `shareGroupHistory` resolved to; a failure leaves it unset and fills
 * `error` instead.
 */
function useShareGroupHistory(access: GroupHistoryAccess, chatId: ChatId) {
  const { run, busy, error } = useAction();
  const [sent, setSent] = useState<number>();
  function share(to: GroupHistoryCandidate, count: number) {
    // Read at the moment of the press and not during rendering, so the share uses the group's
    // present state. If the group is no longer there, nothing is sent.
    const { chat, serverNow } = currentGroup(access, chatId);
    if (!chat) return;
    const nameOf = (userId: UserId) => memberName(access, userId);
    // `access` is spread first, so the fields named after it win. The device's clock stands in
    // while the server's time is unknown.
    const options = { ...access, chat, to, count, nameOf, serverNow: serverNow ?? Date.now() };
    void run(() => shareGroupHistory(options), {
      onDone: setSent,
      errorText: groupHistoryErrorText,
    });
  }
  return { busy, error, sent, share };
}

/**
 * Which step is shown follows from the state alone: no `member` means the list of candidates, a
 * `member` without `sent` means the choice of a number, and a set `sent` means the confirmation.
 * After a failure `member` and `count` are kept, so the same button tries again.
 */
export function ShareSheet({ access, chatId, onClose }: Props) {
  const t = useT();
  const [member, setMember] = useState<GroupHistoryCandidate>();
  // The first choice is preselected, so there is a number to send even if the user picks none.
  const [count, setCount] = useState<number>(GROUP_HISTORY_COUNTS[0]);
  const { busy, error, sent, share } = useShareGroupHistory(access, chatId);
  if (!member) {
    return (
      <Sheet title={t('shared.historyGroup.shareTitle')} onClose={onClose}>
        <Candidates access={access} chatId={chatId} onPick={setMember} />
      </Sheet>
    );
  }
  const title = memberName(access, member.userId);
  // Compared with undefined because 0 is a number too and would fail a plain truth test.
  if (sent !== undefined) {
    return (
      <Sheet title={title} onClose={onClose} footer={<CloseButton onPress={onClose} />}>
        <Notice tone="success" icon="checkCircle">
          {t('shared.historyGroup.sent', { n: sent })}
        </Notice>
      </Sheet>
    );
  }
  const footer = (
    <>
      <ErrorText>{error}</ErrorText>
      <Button
        icon="history"
        label={t(busy ? 'shared.historyGroup.sending' : 'shared.historyGroup.send')}
        busy={busy}
        onPress={() => share(member, count)}
      />
    </>
  );
  return (
    <Sheet title={title} sticky={busy} onClose={onClose} footer={footer}>
      <Label>{t('shared.historyGroup.howMany')}</Label>
      <OptionList<number>
        label={t('shared.historyGroup.howMany')}
        options={GROUP_HISTORY_COUNTS.map((n) => ({
          value: n,
          label: t('shared.historyGroup.count', { n }),
        }))}
        value={count}
        disabled={busy}
        onChange={setCount}
      />
      <Notice tone="warn" icon="alert">
        {t('shared.historyGroup.warning')}
      </Notice>
    </Sheet>
  );
}

/**
 * Lists the members who can be given history. Picking one sets `member` in `ShareSheet`, which
 * replaces this list with the next step.
 */
function Candidates(props: Omit<Props, 'onClose'> & { onPick(to: GroupHistoryCandidate): void }) {
  const t = useT();
  const { access, chatId, onPick } = props;
  // Loaded again when `chatId` changes, or when the user retries after a failure.
  const members = useLoad(() => access.api.historyCandidates(chatId), [chatId]);
  // `value` is undefined until the list has loaded, so the text for an empty list doesn't appear
  // during loading or after a failure.
  return (
    <>
      <Paragraph>{t('shared.historyGroup.pickMember')}</Paragraph>
      {members.loading && <Loading />}
      {members.value?.length === 0 && <EmptyText>{t('shared.historyGroup.nobody')}</EmptyText>}
      {members.value?.map((member) => {
        // A member without devices has no keys to encrypt for. The row stays visible but disabled,
        // with the reason as its subtitle.
        const { userId, devices } = member;
        // The order of the spread matters: hue 0 is only a fallback that a known person's own hue
        // replaces, and the name from `memberName` replaces the one in `PEOPLE`. For someone who
        // isn't in `PEOPLE`, spreading undefined adds nothing.
        return (
          <PersonRow
            key={userId}
            numberOfLines={0}
            person={{ hue: 0, ...PEOPLE.get(userId), name: memberName(access, userId) }}
            subtitle={devices.length === 0 ? t('shared.historyGroup.noKeys') : undefined}
            disabled={devices.length === 0}
            onPress={() => onPick(member)}
          />
        );
      })}
      {members.failed && (
        <LoadFailed text={groupHistoryErrorText(members.error)} onRetry={members.reload} />
      )}
    </>
  );
}
