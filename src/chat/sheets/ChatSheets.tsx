/** Mounts the host of each sheet that has been opened, and tells it whether it is visible. */

import { type ComponentType, useCallback, useRef } from 'react';
import { AttachHost } from '#/chat/attach/attachControls';
import { useChatState, useChatView } from '#/chat/chatContext';
import { ChatMenuHost, ForwardHost, MessageMenuHost } from '#/chat/menus/menuHosts';
import { lazyScreen } from '#/ui/frame/lazyScreen';
import type { SheetHostProps, SheetKind } from './chatSheet';

const previewHosts = () => import('#/chat/attachments/previewHosts');

/** Hosts that most conversations never open are loaded through `lazyScreen`. */
const HOSTS: { [Kind in SheetKind]?: ComponentType<SheetHostProps<Kind>> } = {
  attach: AttachHost,
  messageMenu: MessageMenuHost,
  chatMenu: ChatMenuHost,
  forward: ForwardHost,
  viewer: lazyScreen(async () => (await import('#/chat/attachments/ViewerHost')).ViewerHost),
  filePreview: lazyScreen(async () => (await previewHosts()).FilePreviewHost),
  blockPreview: lazyScreen(async () => (await previewHosts()).BlockPreviewHost),
  gallery: lazyScreen(async () => (await import('#/chat/gallery/GalleryHost')).GalleryHost),
  settings: lazyScreen(async () => (await import('./SettingsHost')).SettingsHost),
  messageInfo: lazyScreen(async () => (await import('./MessageInfoSheet')).MessageInfoSheet),
  selectText: lazyScreen(async () => (await import('./SelectTextSheet')).SelectTextSheet),
  jumpDate: lazyScreen(async () => (await import('./JumpDateSheet')).JumpDateSheet),
  sticker: lazyScreen(async () => (await import('#/chat/stickers/StickerSheet')).StickerSheet),
  poll: lazyScreen(async () => (await import('#/chat/polls/PollSheet')).PollHost),
  schedule: lazyScreen(async () => (await import('#/chat/schedule/ScheduleSheet')).ScheduleHost),
  scheduled: lazyScreen(async () => (await import('#/chat/schedule/ScheduledSheet')).ScheduledHost),
};

const KINDS = Object.keys(HOSTS) as SheetKind[];

export const ChatSheets = () => KINDS.map((kind) => <SheetSlot key={kind} kind={kind} />);

function SheetSlot({ kind }: { kind: SheetKind }) {
  const { closeSheet } = useChatView();
  const open = useChatState(({ sheet }) => (sheet?.kind === kind ? sheet : undefined));
  const last = useRef(open);
  last.current = open ?? last.current;
  const onClose = useCallback(() => closeSheet(kind), [closeSheet, kind]);
  const Host = HOSTS[kind] as ComponentType<SheetHostProps<SheetKind>>;
  if (!last.current) return null;
  return <Host sheet={last.current} visible={open !== undefined} onClose={onClose} />;
}
