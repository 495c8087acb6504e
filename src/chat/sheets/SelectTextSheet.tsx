/** A message as plain text on a page of its own, so that any part of it can be selected. */

import { useEffect } from 'react';
import { StyleSheet } from 'react-native';
import { useChatProps } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { isProtected } from '#/model/chats/protection';
import { plainMarkdown } from '#/model/text/plainMarkdown';
import { AppText } from '#/ui/controls/AppText';
import { IconButton } from '#/ui/controls/IconButton';
import { Body } from '#/ui/frame/Body';
import { PageModal } from '#/ui/frame/Page';
import { copyToClipboard } from '#/ui/overlays/copying';
import type { SheetHostProps } from './chatSheet';

export function SelectTextSheet({ sheet, visible, onClose }: SheetHostProps<'selectText'>) {
  const t = useT();
  const { chat } = useChatProps();
  // Looked up by id on each render instead of being kept from the opening, so an edit shows up
  // here and a deletion takes the text away while the page is open.
  const message = visible ? chat.messages.find(({ id }) => id === sheet.messageId) : undefined;
  // An empty source covers a message that is not loaded, was deleted or has no text, and a chat
  // under content protection. The effect and the return below depend on this one value.
  const source = message && !message.deleted && !isProtected(chat) ? message.text : '';
  // Closing changes state outside this component, so it waits for an effect instead of happening
  // during render. The check of `visible` keeps a closed sheet, whose source is empty too, from
  // calling `onClose`.
  useEffect(() => {
    if (visible && !source) onClose();
  }, [visible, source, onClose]);
  if (!source) return null;
  const text = plainMarkdown(source);
  const copy = () => void copyToClipboard(text, t('mob.chat.copiedText'));
  return (
    <PageModal
      title={t('mob.chat.selectText')}
      onBack={onClose}
      backLabel={t('mob.image.close')}
      right={<IconButton icon="copy" label={t('mob.chat.copyText')} onPress={copy} />}
    >
      <Body>
        <AppText selectable size="title" cap="none" style={styles.text}>
          {text}
        </AppText>
      </Body>
    </PageModal>
  );
}

const styles = StyleSheet.create({ text: { lineHeight: 26 } });
