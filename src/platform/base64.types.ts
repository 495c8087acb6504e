/** Base64 with the standard alphabet and padding, fast enough for whole files. */
export interface Base64 {
  encode(bytes: Uint8Array): string;
  /** Throws when the text is not base64. */
  decode(text: string): Uint8Array;
}
