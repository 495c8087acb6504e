/** A finished voice recording and the rules around its length. */
import type { OutgoingFile } from '#/engine/liveChats.types';
import { outgoingFile } from '#/media/attach/outgoingFile';
import { discard } from '#/media/files/temporaryFiles';
import { voiceName } from '#/model/bodies/voiceName';
import type { LocalFile } from '#/platform/cacheFiles.types';

export interface VoiceClip {
  body: LocalFile;
  /** With its fraction. */
  seconds: number;
}

export const MAX_VOICE_SECONDS = 300;
export const CANCEL_ASKS_FROM_SECONDS = 3;

export const askBeforeCancel = (seconds: number | null) =>
  seconds !== null && seconds >= CANCEL_ASKS_FROM_SECONDS;

export const discardVoice = (clip: VoiceClip) => discard(clip.body);

/** The clip as the engine takes it. Releasing it deletes the recording. */
export const voiceFile = ({ body, seconds }: VoiceClip): OutgoingFile =>
  outgoingFile({ ...body, name: voiceName(seconds, 'm4a'), type: 'audio/mp4' });
