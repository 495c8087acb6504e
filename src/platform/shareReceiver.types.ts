/** What other apps share into this one. A browser page receives nothing. */

export interface ReceivedFile {
  /** The address of a private copy in the cache, which the receiver must remove. */
  path: string;
  mimeType: string | null;
  fileName: string | null;
  size: number;
}

export interface ReceivedShare {
  text?: string;
  webUrl?: string;
  files: ReceivedFile[];
}

export interface ShareReceiver {
  /** Hands over the waiting share once; null without one. Rejects when it can't be read. */
  take(): Promise<ReceivedShare | null>;
  /** The link that started the app announces no share, because an earlier run has handled it. */
  ignoreStartLink(): void;
  /** Calls the listener whenever a share may have arrived. */
  onArrival(listener: () => void): () => void;
}
