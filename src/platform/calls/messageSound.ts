/** Plays the short sound for a new message. */
import { createAudioPlayer } from 'expo-audio';

/** Longer than the sound. */
const RELEASE_AFTER_MS = 1400;

export function playMessageSound(): void {
  try {
    const player = createAudioPlayer(require('../../../assets/message.wav'));
    setTimeout(() => player.release(), RELEASE_AFTER_MS);
    player.play();
  } catch {
    // The message is shown in the list all the same.
  }
}
