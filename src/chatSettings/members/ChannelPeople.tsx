/** Explains a channel to everyone, and shows its admins the staff and the subscribers. */

import { useEffect, useState } from 'react';
import { isAbortError } from '#/base/errors';
import { useStore } from '#/base/store';
import type { SettingsView } from '#/chatSettings/sheet/settingsState';
import { useT } from '#/i18n/t';
import { nameOf } from '#/model/people/people';
import type { ChatRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Loading } from '#/ui/feedback/Loaded';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { Notice } from '#/ui/feedback/Notice';
import { RowGroup } from '#/ui/layout/RowGroup';
import { toast } from '#/ui/overlays/toast';
import { MemberRow } from './MemberRow';
import { MEMBER_ACTIONS, type MemberChange, roleOf } from './roles';
import { createSubscriberList } from './subscriberList';

/**
 * Shows a notice about channels and, unless the viewer is a plain member, the staff and a list of
 * subscribers that grows on request. The staff come from the chat row, while the subscribers come
 * from the server through useSubscribers. Changes from either group go through one function, which
 * calls settings.onChangeMember and then reloads the subscribers. The owner can act on both
 * groups; other admins can only remove subscribers.
 */
const { revokeAdmin, promoteSubscriber, removeSubscriber } = MEMBER_ACTIONS;

interface Props {
  view: Pick<SettingsView, 'chat' | 'settings'>;
}

export function ChannelPeople({ view }: Props) {
  const t = useT();
  const { chat } = view;
  return (
    <>
      <Notice tone="neutral" icon="channel">
        {t('shared.channel.about')}
      </Notice>
      {roleOf(chat, 'me') !== 'member' && <PeopleForAdmins key={chat.id} view={view} />}
    </>
  );
}

function useSubscribers({ id, subscribers, admins }: ChatRow) {
  // Built once per mount, with the id of that moment. The key on chat.id in ChannelPeople remounts
  // the component for another chat, without which the loader would go on asking for the old one.
  const [list] = useState(() => createSubscriberList((offset) => chatApi.subscribers(id, offset)));
  // Effects compare dependencies by identity, so the ids are joined into a string: a new array
  // with the same ids 'a' and 'b' still gives 'a,b' and causes no reload.
  const adminIds = admins?.join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new count or staff means a new list.
  useEffect(() => void list.reload(), [list, subscribers, adminIds]);
  // Puts the list's functions and the store's current values side by side, so the caller takes
  // both from one object.
  return { ...list, ...useStore(list.state) };
}

function PeopleForAdmins({ view: { chat, settings } }: Props) {
  const t = useT();
  const { subscribers, total, isLoading, hasFailed, reload, showMore } = useSubscribers(chat);
  const isOwner = chat.owner === 'me';
  // Used in two places: with a retry while there is no list yet, and below the rows when a later
  // load fails, so that rows already loaded stay visible.
  const failedText = t('shared.channel.loadFailed');

  // ref is a member's id for the staff and the ref from the server's list for a subscriber.
  async function change(ref: string, { role }: MemberChange) {
    try {
      await settings.onChangeMember(ref, role);
      // Waits for the change first, so that the new list is requested after it.
      await reload();
    } catch (error) {
      // An aborted step ends without a toast, as it is not a failure to report.
      if (!isAbortError(error)) toast(t('shared.channel.failed'));
    }
  }

  return (
    <>
      <RowGroup>
        <MemberRow name={t('mob.group.you')} memberRole={roleOf(chat, 'me')} />
        {chat.memberIds.map((id) => (
          <MemberRow
            key={id}
            name={nameOf(id)}
            memberRole={id === chat.owner ? 'owner' : 'admin'}
            changes={isOwner ? [revokeAdmin] : []}
            onChange={(chosen) => change(id, chosen)}
          />
        ))}
      </RowGroup>
      <RowGroup
        title={`${t('shared.channel.subscribersTitle')} · ${chat.subscribers ?? total}`}
        bare={!subscribers?.length}
      >
        {!subscribers &&
          (hasFailed ? <LoadFailed text={failedText} onRetry={reload} /> : <Loading />)}
        {subscribers?.length === 0 && <Muted>{t('shared.channel.noSubscribers')}</Muted>}
        {subscribers?.map(({ ref, name }) => (
          <MemberRow
            key={ref}
            name={name}
            memberRole="member"
            changes={isOwner ? [promoteSubscriber, removeSubscriber] : [removeSubscriber]}
            onChange={(chosen) => change(ref, chosen)}
          />
        ))}
      </RowGroup>
      {/* Above the button, because the sheet may be scrolled no further than that. */}
      {subscribers && hasFailed && <ErrorText>{failedText}</ErrorText>}
      {subscribers && subscribers.length < total && (
        <TextButton label={t('shared.channel.more')} busy={isLoading} onPress={showMore} />
      )}
    </>
  );
}
