/**
 * The sheets, menus and viewers of a conversation, each with what it is opened for.
 * To add one, add a member here and its host to the table in `ChatSheets.tsx`.
 */
import type { MessageId } from '#/base/ids';
import type { MessageRow } from '#/model/records';

export type ChatSheet =
  /** `href` is the link that was long-pressed in the bubble. */
  | { kind: 'messageMenu'; message: MessageRow; href?: string }
  | { kind: 'chatMenu' }
  | { kind: 'forward'; messageIds: readonly MessageId[] }
  | { kind: 'messageInfo'; seq: number }
  | { kind: 'selectText'; messageId: MessageId }
  | { kind: 'jumpDate' }
  | { kind: 'sticker' }
  | { kind: 'poll' }
  | { kind: 'schedule' }
  | { kind: 'scheduled' }
  | { kind: 'attach' }
  | { kind: 'gallery' }
  | { kind: 'viewer'; messageId: MessageId }
  | { kind: 'filePreview'; messageId: MessageId }
  | { kind: 'blockPreview'; messageId: MessageId; block: number }
  | { kind: 'settings'; atMembers?: boolean };

/** Time for a sheet to close before the focus moves or the list jumps. */
export const SHEET_CLOSED_MS = 350;

export type SheetKind = ChatSheet['kind'];

/**
 * A host connects one sheet to the conversation. It is mounted when the sheet first opens and then
 * stays mounted, so a sheet can animate out and keep its state. A sheet that starts afresh each
 * time renders nothing while `visible` is false.
 */
export interface SheetHostProps<Kind extends SheetKind> {
  /** What the sheet was last opened with; it stays while the sheet is closed. */
  sheet: Extract<ChatSheet, { kind: Kind }>;
  visible: boolean;
  /** Does nothing when another sheet has opened in the meantime. */
  onClose(): void;
}
