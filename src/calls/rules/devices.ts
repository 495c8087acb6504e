/** Which audio output a call uses, and which way its camera faces. */
import type { AudioConfig, AudioOutput } from '#/platform/calls/callAudio.types';
import type { Facing } from '#/platform/calls/webrtc.types';

const SPEAKER_FIRST: AudioOutput[] = ['bluetooth', 'headset', 'speaker', 'earpiece'];
const EARPIECE_FIRST: AudioOutput[] = ['bluetooth', 'headset', 'earpiece', 'speaker'];
/** Reported by audio sessions that can only force the loudspeaker or leave the choice alone. */
const FORCED = 'force_speaker';

export const callAudioConfig = (preferSpeaker: boolean): AudioConfig => ({
  preferredOutputList: preferSpeaker ? SPEAKER_FIRST : EARPIECE_FIRST,
});

export function routeIsSpeaker(preferSpeaker: boolean, outputs: readonly string[]): boolean {
  if (outputs.includes(FORCED)) return preferSpeaker;
  const { preferredOutputList } = callAudioConfig(preferSpeaker);
  return preferredOutputList.find((name) => outputs.includes(name)) === 'speaker';
}

/** The output to select in order to turn the speaker on or off. */
export function speakerOutput(outputs: readonly string[], on: boolean): string | undefined {
  if (outputs.includes(FORCED)) return on ? FORCED : 'default';
  return EARPIECE_FIRST.find((name) => (name === 'speaker') === on && outputs.includes(name));
}

export function speakerToggleable(outputs: readonly string[], isVideo: boolean): boolean {
  if (isVideo && outputs.includes(FORCED)) return false;
  return speakerOutput(outputs, true) !== undefined && speakerOutput(outputs, false) !== undefined;
}

export const otherFacing = (facing: Facing): Facing => (facing === 'user' ? 'environment' : 'user');

/** A device with one camera answers every request with that camera. */
export function facingAfter(
  before: MediaTrackSettings,
  after: MediaTrackSettings,
  requested: Facing,
  previous: Facing,
): Facing {
  if (after.facingMode === 'user' || after.facingMode === 'environment') return after.facingMode;
  return after.deviceId && after.deviceId === before.deviceId ? previous : requested;
}
