/**
 * Local addresses that show sent files before the server's copy is read. Each holds its file in
 * memory, so only the newest of those sent are kept; those still being sent always are.
 */
import type { ChatId, MessageId } from '#/base/ids';
import { localAddresses } from '#/platform/localAddresses';

const PREVIEWS_KEPT = 20;
const PREVIEW_BYTES_KEPT = 40 * 1024 * 1024;

export interface PreviewRef {
  chatId: ChatId;
  id: MessageId;
}

interface Preview {
  chatId: ChatId;
  url: string;
  size: number;
  isSent: boolean;
}

export interface PreviewUrls {
  add(chatId: ChatId, id: MessageId, url: string, size: number): void;
  /**
   * Marks the file as sent. Returns the previews over the limits, which the caller must release.
   */
  sent(id: MessageId): PreviewRef[];
  release(id: MessageId): void;
  releaseChat(chatId: ChatId): void;
  releaseAll(): void;
}

function revokeUrl(url: string) {
  try {
    localAddresses.release(url);
  } catch {
    // Not every platform can release an address, and a leftover one is harmless.
  }
}

export function createPreviewUrls(revoke: (url: string) => void = revokeUrl): PreviewUrls {
  /** In the order in which they were added. */
  const previews = new Map<MessageId, Preview>();

  function release(id: MessageId) {
    const preview = previews.get(id);
    if (!preview) return;
    previews.delete(id);
    revoke(preview.url);
  }

  return {
    add(chatId, id, url, size) {
      release(id);
      previews.set(id, { chatId, url, size, isSent: false });
    },
    sent(id) {
      const preview = previews.get(id);
      if (preview) previews.set(id, { ...preview, isSent: true });
      const sent = [...previews].filter(([, { isSent }]) => isSent);
      let count = sent.length;
      let bytes = sent.reduce((sum, [, { size }]) => sum + size, 0);
      const surplus: PreviewRef[] = [];
      for (const [oldest, { chatId, size }] of sent) {
        if (oldest === id || (count <= PREVIEWS_KEPT && bytes <= PREVIEW_BYTES_KEPT)) break;
        surplus.push({ chatId, id: oldest });
        count -= 1;
        bytes -= size;
      }
      return surplus;
    },
    release,
    releaseChat(chatId) {
      for (const [id, preview] of [...previews]) if (preview.chatId === chatId) release(id);
    },
    releaseAll() {
      for (const id of [...previews.keys()]) release(id);
    },
  };
}
