/** The system's clipboard. Each operation rejects when the system refuses. */
export interface Clipboard {
  copyText(text: string): Promise<void>;
  onChange(listener: () => void): () => void;
  hasImage(): Promise<boolean>;
  /** The picture as a JPEG `data:` address, or null. The quality runs from 0 to 1. */
  readImage(quality: number): Promise<string | null>;
}
