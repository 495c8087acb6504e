/** The system's clipboard. Both reject when the system refuses. */
export interface Clipboard {
  copyText(text: string): Promise<void>;
  /** The empty text when the clipboard holds none. */
  readText(): Promise<string>;
}
