/**
 * HTTP as the app needs it: bodies that can be read as a stream, real 304 answers to a hand-set
 * `If-None-Match`, and abort reasons that pass through unchanged.
 */
export type Fetch = (input: string, init?: RequestInit) => Promise<Response>;

export interface UploadOptions {
  signal?: AbortSignal;
  onProgress?(sentBytes: number, totalBytes: number): void;
}

export interface UploadAnswer {
  status: number;
  body: string;
  /** Names in lower case. */
  headers: Record<string, string>;
}

/**
 * Posts a device file as a raw body without reading it into memory.
 * Null: the address is not a file of this device, so the caller sends the bytes itself.
 */
export type Uploader = (
  url: string,
  fileUri: string,
  headers: Record<string, string>,
  options: UploadOptions,
) => Promise<UploadAnswer | null>;
