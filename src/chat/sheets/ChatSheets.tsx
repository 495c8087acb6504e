/** Mounts the host of each sheet that has been opened, and tells it whether it is visible. */

import { type ComponentType, useCallback, useRef } from 'react';
import { AttachHost } from '#/chat/attach/attachControls';
import { useChatState, useChatView } from '#/chat/chatContext';
import { ChatMenuHost, ForwardHost, MessageMenuHost } from '#/chat/menus/menuHosts';
import { lazySheet } from '#/ui/frame/lazySheet';
import type { SheetHostProps, SheetKind } from './chatSheet';

/**
 * Two entries below take their hosts from the same module, which is requested only when one of
 * them is first needed.
 */
const previewHosts = () => import('#/chat/attachments/previewHosts');

/** Hosts that most conversations never open are loaded through `lazySheet`. */
const HOSTS: { [Kind in SheetKind]?: ComponentType<SheetHostProps<Kind>> } = {
  attach: AttachHost,
  messageMenu: MessageMenuHost,
  chatMenu: ChatMenuHost,
  forward: ForwardHost,
  viewer: lazySheet(async () => (await import('#/chat/attachments/ViewerHost')).ViewerHost),
  filePreview: lazySheet(async () => (await previewHosts()).FilePreviewHost),
  blockPreview: lazySheet(async () => (await previewHosts()).BlockPreviewHost),
  gallery: lazySheet(async () => (await import('#/chat/gallery/GalleryHost')).GalleryHost),
  settings: lazySheet(async () => (await import('./SettingsHost')).SettingsHost),
  messageInfo: lazySheet(async () => (await import('./MessageInfoSheet')).MessageInfoSheet),
  selectText: lazySheet(async () => (await import('./SelectTextSheet')).SelectTextSheet),
  jumpDate: lazySheet(async () => (await import('./JumpDateSheet')).JumpDateSheet),
  sticker: lazySheet(async () => (await import('#/chat/stickers/StickerSheet')).StickerSheet),
  poll: lazySheet(async () => (await import('#/chat/polls/PollSheet')).PollHost),
  schedule: lazySheet(async () => (await import('#/chat/schedule/ScheduleSheet')).ScheduleHost),
  scheduled: lazySheet(async () => (await import('#/chat/schedule/ScheduledSheet')).ScheduledHost),
};

/**
 * Read once when the module loads, so the slots and their order stay fixed. A kind without an
 * entry in the table gets no slot, and opening it shows nothing here.
 */
const KINDS = Object.keys(HOSTS) as SheetKind[];

export const ChatSheets = () => KINDS.map((kind) => <SheetSlot key={kind} kind={kind} />);

/**
 * The slot itself is always mounted, but it selects the open sheet only when the kind is its own.
 * A change between two other kinds leaves its selected value undefined.
 */
function SheetSlot({ kind }: { kind: SheetKind }) {
  const { closeSheet } = useChatView();
  const open = useChatState(({ sheet }) => (sheet?.kind === kind ? sheet : undefined));
  // Keeps what the sheet was last opened with. When the gallery replaces a message menu, the
  // menu's slot selects undefined, yet its host still receives the old message together with
  // `visible` false, and can animate out.
  const last = useRef(open);
  last.current = open ?? last.current;
  // Passing the kind lets a late close be told apart from a close of the sheet that is open by
  // then. The callback is memoized because hosts may list it as an effect dependency, as
  // `SelectTextSheet` does.
  const onClose = useCallback(() => closeSheet(kind), [closeSheet, kind]);
  // TypeScript can't link the kind in a variable to the matching host type. The cast holds because
  // the sheet selected above has this same kind.
  const Host = HOSTS[kind] as ComponentType<SheetHostProps<SheetKind>>;
  // Nothing has been opened yet, so the host is not mounted and a lazy one is not rendered. This
  // return has to stay behind the hooks, whose order must not change between renders.
  if (!last.current) return null;
  return <Host sheet={last.current} visible={open !== undefined} onClose={onClose} />;
}
