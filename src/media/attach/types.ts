import type { ChatId } from '#/base/ids';
import type { OutgoingFile } from '#/engine/liveChats.types';
import type { PickedAsset } from '#/platform/pickers.types';

/** The system's camera takes either photos ("camera") or video ("video") in one call. */
export type AttachKind =
  'media' | 'camera' | 'video' | 'file' | 'location' | 'clipboard' | 'contact';

export interface FileTarget {
  /** The engine owns the file from here on, and releases it even when it refuses it. */
  sendFile(file: OutgoingFile, caption?: string): boolean;
}

/** One chat, as the attach actions see it. */
export interface AttachTarget extends FileTarget {
  send(body: string): void;
  /** Without it, picked media are sent at once. */
  review?(assets: PickedAsset[]): void;
  /** Lets a capture find its chat again after the app was killed. */
  chatId?: ChatId;
  /** The largest file that the chat takes now, in bytes; an encrypted one takes less. */
  maxBytes?(): number;
  /** Aborted when the chat's account ends. Nothing is asked or shown after that. */
  signal?: AbortSignal;
}

export interface ReviewedMedia {
  asset: PickedAsset;
  caption: string;
}
