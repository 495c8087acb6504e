/** The system's pickers for photos, videos and documents, and its camera. */

export interface Coordinates {
  latitude: number;
  longitude: number;
}

/** A photo or video, copied into the app's cache. Width and height are 0 when unknown. */
export interface PickedAsset {
  uri: string;
  width: number;
  height: number;
  type: 'image' | 'video';
  mimeType?: string;
  fileName?: string;
  /** Bytes. */
  fileSize?: number;
  /** Where the photo was taken, when the picker reports it. */
  location?: Coordinates;
}

/** On the phone the address belongs to another app, which may withdraw it. */
export interface PickedDocument {
  uri: string;
  name?: string;
  mimeType?: string;
  size?: number;
}

export type PendingPick =
  { kind: 'assets'; assets: PickedAsset[] } | { kind: 'canceled' | 'error' | 'none' };

export interface CaptureOptions {
  /** From 0 to 1. */
  quality: number;
  maxSeconds: number;
}

/** A cancelled picker gives an empty list or null. */
export interface Pickers {
  /** Photos and videos with their original bytes, in the order the user selected them. */
  pickMedia(limit: number): Promise<PickedAsset[]>;
  /** One photo, cropped square where the picker has an editor. */
  pickSquare(quality: number): Promise<PickedAsset | null>;
  pickDocument(): Promise<PickedDocument | null>;
  askCamera(): Promise<boolean>;
  capture(type: PickedAsset['type'], options: CaptureOptions): Promise<PickedAsset[]>;
  /** What the camera or picker produced while the system had killed the app. */
  pendingResult(): Promise<PendingPick>;
}
