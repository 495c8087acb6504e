/** Creates, lists and revokes invite links. A new link is shown once and never listed again. */
import { useState } from 'react';
import type { ChatId } from '#/base/ids';
import { API_URL } from '#/base/serverList';
import { formatDateTime } from '#/i18n/formats';
import { keyIn, useT } from '#/i18n/t';
import { chatApi } from '#/net/clients';
import type { Invite } from '#/net/types';
import { Chip, ChipRow } from '#/ui/choices/Chip';
import { Button } from '#/ui/controls/Button';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText, Label, Muted } from '#/ui/controls/texts';
import { EmptyText } from '#/ui/feedback/EmptyState';
import { Loading } from '#/ui/feedback/Loaded';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { Stack } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { Sheet } from '#/ui/overlays/Sheet';
import { toast } from '#/ui/overlays/toast';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';
import { inviteErrorText, inviteLink } from './inviteLinks';
import { PasteInvite } from './PasteInvite';
import { ShownLink } from './ShownLink';

/**
 * One day, one week and thirty days. Each number also selects its label through keyIn, so a new
 * entry needs a text as well.
 */
const INVITE_HOURS = [24, 168, 720];
/** 0 means no limit. */
const INVITE_USES = [0, 1, 10];

/**
 * The keys match the three results of the choice in InviteSheet.
 */
const TEXTS = {
  channel: { title: 'shared.channel.inviteTitle', lead: 'shared.channel.inviteLead' },
  group: { title: 'shared.invite.groupTitle', lead: 'shared.invite.groupLead' },
  personal: { title: 'shared.invite.title', lead: 'shared.invite.lead' },
} as const;

export interface InviteSheetProps {
  /** Missing for a personal invite. */
  conversationId?: ChatId;
  channel?: boolean;
  onClose(): void;
  /** Adds the field for a link that the user received. */
  onPaste?(token: string): void;
}

/**
 * Holds the requests and state behind the sheet. Creating and revoking share one action, so they
 * also share its busy flag and error text. After either succeeds the list is loaded again from the
 * server instead of being edited here.
 */
function useInvites(conversationId?: ChatId) {
  const t = useT();
  // Depends on the conversation, so another conversationId loads another list; without one the
  // request is for personal invites.
  const list = useLoad((signal) => chatApi.invites(conversationId, signal), [conversationId]);
  const action = useAction();
  // The id is kept beside the link so that revoke can tell whether the link on screen belongs to
  // the invite being revoked.
  const [shown, setShown] = useState<{ id: string; link: string }>();

  const create = (expiresInHours: number, maxUses: number) =>
    action.run(() => chatApi.createInvite(conversationId, { expiresInHours, maxUses }), {
      errorText: inviteErrorText,
      // The token is turned into a link here and kept only in this component's state. Closing the
      // sheet therefore loses it, while the invite itself stays in the list.
      onDone({ token, invite }) {
        setShown({ id: invite.id, link: inviteLink(API_URL, token) });
        void list.reload();
      },
    });

  // Asks first, and a cancelled question sends nothing. The label serves both as the dialog's
  // title and as the text of its confirming button.
  async function revoke(id: string) {
    const label = t('shared.invite.revoke');
    const question = t('shared.invite.revokeConfirm');
    if (!(await confirmAsk(label, question, label, { destructive: true }))) return;
    await action.run(() => chatApi.revokeInvite(id), {
      key: id,
      errorText: inviteErrorText,
      onDone() {
        // Uses the updater form because the question and the request both took time, and another
        // link may be shown by now. With the link of invite A on screen, revoking B leaves it
        // there; revoking A removes it and brings the form back.
        setShown((now) => (now?.id === id ? undefined : now));
        toast(t('shared.invite.revoked'));
        void list.reload();
      },
    });
  }

  return { list, action, link: shown?.link, create, revoke };
}

/**
 * Shows either the form or the new link, never both. The chosen hours and uses live here and not
 * in the form, so they are still selected when revoking the shown invite brings the form back.
 */
export function InviteSheet({ conversationId, channel, onClose, onPaste }: InviteSheetProps) {
  const t = useT();
  const { list, action, link, create, revoke } = useInvites(conversationId);
  // Must be one of INVITE_HOURS, or no chip would be selected at first. The same holds for uses
  // and INVITE_USES.
  const [hours, setHours] = useState(168);
  const [uses, setUses] = useState(0);
  // The channel flag wins over conversationId. It changes the texts only; the requests depend on
  // conversationId alone.
  const { title, lead } = TEXTS[channel ? 'channel' : conversationId ? 'group' : 'personal'];
  return (
    <Sheet title={t(title)} onClose={onClose} bodyProps={{ gap: 'lg' }}>
      <Muted>{t(lead)}</Muted>
      {link ? (
        <ShownLink link={link} onError={action.setError} />
      ) : (
        <Stack>
          <Chips
            label={t('shared.invite.lasts')}
            values={INVITE_HOURS}
            value={hours}
            name={(value) => t(keyIn('shared.invite.hours', value))}
            onPick={setHours}
          />
          <Chips
            label={t('shared.invite.uses')}
            values={INVITE_USES}
            value={uses}
            name={(value) => t(keyIn('shared.invite.uses', value))}
            onPick={setUses}
          />
          <Button
            icon="link"
            label={t('shared.invite.create')}
            busy={action.busy}
            onPress={() => create(hours, uses)}
          />
        </Stack>
      )}
      <ErrorText>{action.error}</ErrorText>
      <RowGroup title={t('shared.invite.active')} bare={!list.value?.length}>
        {list.value?.map((invite) => (
          <InviteRow
            key={invite.id}
            invite={invite}
            showsCreator={!!conversationId}
            disabled={action.busy}
            onRevoke={() => revoke(invite.id)}
          />
        ))}
        {list.failed && <LoadFailed text={inviteErrorText(list.error)} onRetry={list.reload} />}
        {!list.failed && !list.value && <Loading />}
        {!list.failed && list.value?.length === 0 && (
          <EmptyText>{t('shared.invite.none')}</EmptyText>
        )}
      </RowGroup>
      {onPaste && <PasteInvite onPaste={onPaste} />}
    </Sheet>
  );
}

interface ChipsProps {
  label: string;
  values: number[];
  value: number;
  name(value: number): string;
  onPick(value: number): void;
}

/**
 * A single choice among numbers. The values double as React keys, so they must be distinct.
 */
const Chips = ({ label, values, value, name, onPick }: ChipsProps) => (
  <Stack gap="xxs">
    <Label>{label}</Label>
    <ChipRow role="radiogroup" label={label}>
      {values.map((one) => (
        <Chip
          key={one}
          role="radio"
          label={name(one)}
          on={one === value}
          onPress={() => onPick(one)}
        />
      ))}
    </ChipRow>
  </Stack>
);

interface InviteRowProps {
  invite: Invite;
  showsCreator: boolean;
  /**
   * Set while any create or revoke is running, so it blocks every row and not just the one being
   * revoked.
   */
  disabled: boolean;
  onRevoke(): void;
}

/**
 * The creator is named only for a conversation's invites, and only if the server sent a name.
 */
function InviteRow({ invite, showsCreator, disabled, onRevoke }: InviteRowProps) {
  const t = useT();
  const { expiresAt, uses: n, maxUses: max, creatorName: name } = invite;
  // A limit of 0 is falsy and selects the text without a maximum: 3 uses with max 0 give the plain
  // count, while 3 uses with max 10 give the count out of 10.
  const used = max ? t('shared.invite.usedOf', { n, max }) : t('shared.invite.used', { n });
  return (
    <ListRow
      title={t('shared.invite.until', { date: formatDateTime(new Date(expiresAt)) })}
      subtitle={showsCreator && name ? `${used} · ${t('shared.invite.by', { name })}` : used}
      actions={
        <TextButton
          size="small"
          tone="danger"
          label={t('shared.invite.revoke')}
          disabled={disabled}
          onPress={onRevoke}
        />
      }
    />
  );
}
