/**
 * The phone's call libraries, set up once. They are large, so only code that is loaded with the
 * first call may import this file.
 */
import { registerGlobals } from '@livekit/react-native';
import * as rtc from '@livekit/react-native-webrtc';
import { setLogLevel } from 'livekit-client';
import { permissionRequest } from '#/platform/permissionRequest';

export { AndroidAudioTypePresets, AudioSession } from '@livekit/react-native';
export {
  ConnectionState,
  DisconnectReason,
  Room,
  RoomEvent,
  Track,
  VideoQuality,
} from 'livekit-client';
export { rtc };

/** Asks once more for a permission that the user has refused. */
export const getUserMedia: typeof rtc.mediaDevices.getUserMedia = (wanted) =>
  permissionRequest(() => rtc.mediaDevices.getUserMedia(wanted));

// The set-up replaces these with its own polyfills. The rest of the app has been using the
// originals since it started, and must not change its behaviour with the first call.
const { URL, URLSearchParams } = globalThis;
registerGlobals();
Object.assign(globalThis, { URL, URLSearchParams });

// The room client would write addresses and identities into the system's log.
setLogLevel('silent');
// WebRTC turns its debug log on while it loads, and exports no switch.
require('@livekit/react-native-webrtc/src/Logger').default.enable('');
