/**
 * A voice note carries its length in its file name, so that every client shows it as audio with
 * its duration before anything is downloaded.
 */

import { clamp } from '#/base/clamp';
import { countdownText } from '#/i18n/formats';

const VOICE_NAME = /^voice-(\d{1,5})\.(?:webm|ogg|m4a|mp4|aac|mp3|wav)$/i;

export function voiceName(seconds: number, extension: string): string {
  const length = clamp(Math.round(seconds), 1, 99_999);
  return `voice-${length}.${extension.replace(/^\./, '').toLowerCase()}`;
}

/** The length in seconds, or undefined when this is not the name of a voice note. */
export function parseVoiceName(name: string | undefined): number | undefined {
  const seconds = name && VOICE_NAME.exec(name)?.[1];
  return seconds ? Number(seconds) : undefined;
}

/** Formats as "m:ss". Minutes can exceed 59. */
export function clock(seconds: number): string {
  return countdownText(Math.max(0, Math.round(seconds)));
}
