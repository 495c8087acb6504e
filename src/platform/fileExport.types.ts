/** Ways for a local file to leave the app. In a browser each of them is a download. */
import type { LocalFile } from './cacheFiles.types';

export interface PickedFolder {
  /** Empty when the folder can't be listed. */
  names(): Promise<string[]>;
  /** Writes a new file. It never replaces one, and removes a half-written file on failure. */
  save(file: LocalFile, name: string): Promise<void>;
}

export interface FileExport {
  canShare(): Promise<boolean>;
  /** Opens the share sheet and resolves when the user is back. Rejects when there is none. */
  share(file: LocalFile, options: { title?: string; mimeType?: string }): Promise<void>;
  /** Shows the file in another app. Rejects when no app takes it. */
  open(file: LocalFile): Promise<void>;
  /** Asks for the permission to add to the gallery, which only older systems need. */
  askGallery(): Promise<boolean>;
  addToGallery(file: LocalFile): Promise<void>;
  /** Rejects with the code "ERR_PICKER_CANCELLED" when the user cancels. */
  pickFolder(): Promise<PickedFolder>;
}
