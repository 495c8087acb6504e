import type { MessageRow } from '#/model/records';

/** The messages that the viewer pages through, in the chat's order. */
export const viewerItems = (messages: readonly MessageRow[]): MessageRow[] =>
  messages.filter(({ deleted, kind, mediaId, preview }) => {
    if (deleted) return false;
    return kind === 'image' ? Boolean(mediaId || preview) : kind === 'video' && Boolean(mediaId);
  });
