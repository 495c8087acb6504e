/**
 * Shows what an invite leads to, and joins it. A token is a secret, so it goes to a self-hosted
 * server only after the user has agreed for this very token.
 */

import { useState } from 'react';
import { isTransient } from '#/base/errors';
import type { ChatId } from '#/base/ids';
import { SERVER } from '#/base/serverList';
import { t, useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { chatApi } from '#/net/clients';
import { serverHost } from '#/net/servers/serverAddress';
import type { InvitePreview } from '#/net/types';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Spinner } from '#/ui/controls/Spinner';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { Notice } from '#/ui/feedback/Notice';
import { Row } from '#/ui/layout/stacks';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';
import { inviteErrorText } from './inviteLinks';

export interface JoinSheetProps {
  token: string;
  /** Resolves to the conversation's id. */
  accept(token: string): Promise<ChatId>;
  onClose(): void;
  onOpen(conversationId: ChatId): void;
}

/**
 * The key remounts Invitation when the token changes. Without it, agreement given for one token
 * would carry over to the next, along with an old joining error.
 */
export const JoinSheet = (props: JoinSheetProps) => <Invitation key={props.token} {...props} />;

function Invitation({ token, accept, onClose, onOpen }: JoinSheetProps) {
  const t = useT();
  // Undefined when no self-hosted server is in use, and then the preview loads without a question.
  // Otherwise the question shows until the button clears this.
  const [askedFor, setAskedFor] = useState(SERVER);
  // While the question is open there is no loader at all, so previewInvite cannot send the token.
  const load = useLoad(askedFor ? undefined : () => chatApi.previewInvite(token), [token]);
  // Kept apart from the preview's loading: a failed join leaves the preview and its button on
  // screen for another try.
  const joining = useAction();
  const preview = load.value;

  // Someone who is already a member goes straight to the conversation and accept is not called.
  // Otherwise accept sends the token, and the id it resolves to is passed to onOpen.
  function join({ joined, conversationId }: InvitePreview) {
    if (joined && conversationId) onOpen(conversationId);
    else void joining.run(() => accept(token), { onDone: onOpen, errorText: inviteErrorText });
  }

  // Undefined until the preview arrives; the sheet then uses the general invite title, as it also
  // does for an empty name.
  const title = preview?.kind === 'group' ? preview.title : preview?.inviterName;
  return (
    <Sheet title={title || t('shared.invite.title')} onClose={onClose}>
      {askedFor && (
        <>
          <Notice tone="warn" icon="server">
            {t('shared.server.inviteAsk', { host: serverHost(askedFor.url) })}
          </Notice>
          <Button label={t('shared.server.inviteSend')} onPress={() => setAskedFor(undefined)} />
        </>
      )}
      {load.loading && (
        <Row>
          <Spinner size={18} />
          <Muted>{t('shared.invite.loading')}</Muted>
        </Row>
      )}
      {preview && (
        <>
          <AppText tone="fg-2" cap="none">
            {descriptionOf(preview)}
          </AppText>
          {preview.joined && <Muted>{t('shared.invite.alreadyIn')}</Muted>}
          <Button label={t(buttonKey(preview))} busy={joining.busy} onPress={() => join(preview)} />
        </>
      )}
      {isTransient(load.error) ? (
        <LoadFailed text={inviteErrorText(load.error)} onRetry={load.reload} />
      ) : (
        <ErrorText>{load.failed ? inviteErrorText(load.error) : joining.error}</ErrorText>
      )}
    </Sheet>
  );
}

/**
 * The channel flag is tested before kind, so a channel gets its own note whatever its kind. A
 * group without a member count is described with 0 members.
 */
function descriptionOf({ channel, kind, members, inviterName: name }: InvitePreview): string {
  if (channel) return t('shared.channel.joinNote');
  if (kind !== 'group') return t('shared.invite.contactFrom', { name });
  return `${t('shared.invite.members', { n: members ?? 0 })} · ${t('shared.invite.invitedBy', { name })}`;
}

/**
 * Uses the same order as descriptionOf, but with joined first, because the button then opens the
 * chat instead of joining.
 */
function buttonKey({ joined, channel, kind }: InvitePreview): TextKey {
  if (joined) return 'shared.invite.openChat';
  if (channel) return 'shared.channel.join';
  return kind === 'group' ? 'shared.invite.joinGroup' : 'shared.invite.startChat';
}
