/** A shared contact: name, phone and e-mail, and unless the chat is protected a button that copies them. */

import { useEffect, useState } from 'react';
import { t, useT } from '#/i18n/t';
import { shareCopyText } from '#/model/bodies/shareBody';
import { AppText } from '#/ui/controls/AppText';
import { copyToClipboard } from '#/ui/overlays/copying';
import { CardButton } from './CardButton';
import type { CardProps, MessageCard } from './messageCard';
import { ShareCard } from './ShareCard';

const COPIED_MS = 2000;

/**
 * The copied state is set only after the clipboard call has succeeded, and the effect takes it
 * back after COPIED_MS. A second copy meanwhile changes no state and so doesn't restart the timer:
 * with copies at 0 and 1500 ms the label still returns at about 2000 ms.
 */
function useCopy(body: string) {
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  async function copy() {
    const text = shareCopyText(body);
    if (text && (await copyToClipboard(text))) setCopied(true);
  }
  return { isCopied, copy: () => void copy() };
}

function ContactCard({ bubble: { m, chat }, look, onMenu, primary }: CardProps) {
  const t = useT();
  const { isCopied, copy } = useCopy(m.text);
  // Assigned on each render, so that the slot runs the copy made for the current text, and emptied
  // when the chat is locked.
  primary.current = chat.locked ? undefined : copy;
  if (!m.contact) return null;
  const { name, phone, email } = m.contact;
  // Destructuring a string takes a whole code point, so a leading emoji isn't cut in half. An
  // empty name gives an empty initial.
  const [initial = ''] = name;
  return (
    <ShareCard
      look={look}
      isRound
      picture={
        <AppText size="title" weight="600" cap="chrome" style={{ color: look.accent }}>
          {initial.toUpperCase()}
        </AppText>
      }
      title={name}
      lines={[phone, email]}
      selectable={!chat.locked}
    >
      {!chat.locked && (
        <CardButton
          look={look}
          text={t(isCopied ? 'shared.share.copied' : 'shared.share.copy')}
          aria-label={`${t('mob.bubble.contactLabel', { name })}. ${t('shared.share.copy')}`}
          onPress={copy}
          onLongPress={onMenu}
        />
      )}
    </ShareCard>
  );
}

export const contactCard: MessageCard = {
  Content: ContactCard,
  // Runs through the slot, so that a screen reader's activation also shows the copied state inside
  // the card. The slot is read at the time of the call; while it is empty nothing happens.
  primaryAction: ({ m, chat }, slot) =>
    m.contact && !chat.locked
      ? { label: t('shared.share.copy'), run: () => slot.current?.() }
      : undefined,
};
