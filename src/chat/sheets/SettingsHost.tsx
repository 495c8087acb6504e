/** Connects the settings sheet to the conversation, and adds what only the conversation can open. */
import { useChatProps, useChatView } from '#/chat/chatContext';
import { ChatSettingsSheet } from '#/chatSettings/ChatSettingsSheet';
import { reportPerson } from '#/model/marks/reports';
import type { SheetHostProps } from './chatSheet';

export function SettingsHost({ sheet, visible, onClose }: SheetHostProps<'settings'>) {
  const { chat, settings, onReport } = useChatProps();
  const { openSheet } = useChatView();
  // A chat without settings handlers shows no sheet, even when one was asked for.
  if (!settings) return null;
  const person = reportPerson(chat);
  return (
    <ChatSettingsSheet
      chat={chat}
      visible={visible}
      startAtMembers={sheet.atMembers}
      onClose={onClose}
      settings={{
        ...settings,
        // These two follow the spread, so they win over handlers of the same name in `settings`.
        // `onReport` stays undefined when `reportPerson` finds nobody to report in this chat.
        onGallery: () => openSheet({ kind: 'gallery' }),
        onReport: person && (() => onReport(person)),
      }}
    />
  );
}
