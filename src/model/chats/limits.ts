/**
 * How long a message may be, how large a file, and which media types the app treats as pictures and
 * as videos. The server enforces the limit of the body; the others are the app's own.
 */

/** In code points: an emoji counts once. */
export const MAX_BODY = 4000;
/** The largest file that is offered to send or to preview as a whole. */
export const MAX_UPLOAD = 25 * 1024 * 1024;
export const wholeMb = (bytes: number) => Math.round(bytes / (1024 * 1024));
/** Shown inside the conversation; every other picture type is a file. */
export const IMAGE_TYPES: readonly string[] = [
  'image/png',
  'image/jpeg',
  'image/gif',
  'image/webp',
];
export const VIDEO_TYPES: readonly string[] = ['video/mp4', 'video/webm', 'video/quicktime'];

export function codePointCount(text: string): number {
  let count = 0;
  for (const _ of text) count++;
  return count;
}

export const bodyTooLong = (text: string) =>
  text.length > MAX_BODY && codePointCount(text) > MAX_BODY;

/**
 * The start of a text that is too long to have been sent by this app. Nobody checks the length of an
 * encrypted text before it is opened here, and a far longer one would freeze the chat.
 */
export const shownStart = (text: string): string =>
  text.length > MAX_BODY ? [...text.slice(0, 2 * MAX_BODY)].slice(0, MAX_BODY).join('') : text;
