/**
 * Owns the tracks that the phone's room client captures. The client never frees their native
 * capturers, and after leaving it keeps a track that it hasn't published yet running for seconds.
 */
import { getUserMedia, type rtc } from './callKit';

export interface RoomCapture {
  /** Switches the devices off, also those that are only starting. */
  stop(): void;
  /** Frees the stopped tracks. The room client must be done with them. */
  release(): void;
}

/** The tracks of the room that captures now. */
let current: rtc.MediaStreamTrack[] | undefined;

async function captureForRoom(wanted: Parameters<typeof getUserMedia>[0]) {
  const owner = current;
  if (!owner) throw new Error('the room has been left');
  const stream = await getUserMedia(wanted);
  if (owner !== current) {
    stream.release();
    throw new Error('the room has been left');
  }
  owner.push(...stream.getTracks());
  return stream;
}

// Only the room client captures through this global; direct calls use the library itself.
Object.assign(globalThis.navigator.mediaDevices, { getUserMedia: captureForRoom });

export function startRoomCapture(): RoomCapture {
  const tracks: rtc.MediaStreamTrack[] = [];
  current = tracks;
  return {
    stop() {
      if (current === tracks) current = undefined;
      for (const track of tracks) track.stop();
    },
    release() {
      for (const track of tracks.splice(0)) track.release();
    },
  };
}
