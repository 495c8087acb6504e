/** Carries a call through the media room. A visit ends at the latest with the sign-in. */
import { createStore, patch } from '#/base/store';
import { IDLE_MEDIA, type MediaPrefs, type MediaTransport } from '#/calls/types';
import type { CallsApi } from '#/net/types';
import { RoomVisit } from './RoomVisit';

export interface RoomOptions {
  api: Pick<CallsApi, 'tokenSession'>;
  devUser: string;
  prefs: MediaPrefs;
}

/**
 * Holds one visit at a time and copies its changes into `media`, which goes back to idle when the
 * call stops.
 */
export function createRoomTransport({ api, devUser, prefs }: RoomOptions): MediaTransport {
  const media = createStore(IDLE_MEDIA);
  let visit: RoomVisit | undefined;

  return {
    media,
    start(callId, resume = false) {
      const tokens = api.tokenSession(devUser, callId);
      function stop() {
        // The signal belongs to the sign-in, so an ended call must not leave its listener there.
        tokens.signal.removeEventListener('abort', stop);
        visit?.stop();
        visit = undefined;
        media.set(IDLE_MEDIA);
      }
      // A signal that is already aborted fires no event, so a visit started now would not be
      // stopped by it.
      if (tokens.signal.aborted) return stop;
      tokens.signal.addEventListener('abort', stop);
      visit = new RoomVisit({ tokens, prefs, resume, onChange: (change) => patch(media, change) });
      void visit.start();
      return stop;
    },
    // Without a visit the press changes the preference that the next call joins with.
    async toggleMic() {
      if (visit) await visit.toggleMic();
      else prefs.mic = !prefs.mic;
    },
    async toggleCam() {
      if (visit) await visit.toggleCam();
      else prefs.cam = !prefs.cam;
    },
    flipCamera: async () => visit?.flipCamera(),
    refreshCamera: async () => visit?.refreshCamera(),
    reloadMedia: async () => visit?.reloadMedia(),
  };
}
