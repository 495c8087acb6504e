/** The records that the parts of a call share. */
import type { ChatId, UserId } from '#/base/ids';
import type { Off } from '#/base/listeners';
import type { Store } from '#/base/store';
import type { MediaParticipant } from '#/platform/calls/mediaRoom.types';

export type CallLayout = 'voice' | 'video' | 'group';

/** Starts an outgoing call. Without the video flag, every mode but "voice" is a video call. */
export type StartCall = (chatId: ChatId, mode: CallLayout, video?: boolean) => void;

/** The call that the app shows: one that the user places, or one found on the server. */
export interface CallRequest {
  /** For a person without a chat in the list, the person's id. */
  chatId: string;
  mode: CallLayout;
  video?: boolean;
  dir: 'in' | 'out';
  /** When an outgoing call was requested. Tells a redial from the call before it. */
  nonce?: number;
  calleeIds?: UserId[];
  conversationId?: ChatId;
  /** Set on calls found on the server. */
  callId?: string;
  /** The user was in this call before the app restarted. */
  resume?: boolean;
}

/** What the user wants switched on. Both transports change this one record in place. */
export interface MediaPrefs {
  mic: boolean;
  cam: boolean;
}

export type MediaErrorKind = 'noAccess' | 'noMic' | 'noCam';

/** What the direct connection and the media room both report. */
export interface CallMedia {
  /**
   * "unavailable": the server has no media service. "over": the server refused to connect the media,
   * because the call has ended. "failed": not connected, or lost for good.
   */
  status: 'idle' | 'connecting' | 'connected' | 'unavailable' | 'failed' | 'over';
  /** Why joining failed, as a text for the user. */
  error?: string;
  mediaErrorKind?: MediaErrorKind;
  /** The local participant first. */
  participants: readonly MediaParticipant[];
  reconnecting: boolean;
  /** The call went on on another device of the user. */
  movedElsewhere: boolean;
  frontCamera: boolean;
  /** Direct calls only. */
  verificationCode?: string;
  path?: 'relay' | 'direct';
}

export const IDLE_MEDIA: CallMedia = {
  status: 'idle',
  participants: [],
  reconnecting: false,
  movedElsewhere: false,
  frontCamera: true,
};

/** One way to carry a call's sound and video. Its operations never fail. */
export interface MediaTransport {
  media: Store<CallMedia>;
  /**
   * Connects, and leaves again when the returned function is called. `resume` when the user may still
   * be in the call through another connection, which then keeps it.
   */
  start(callId: string, resume?: boolean): Off;
  toggleMic(): Promise<void>;
  toggleCam(): Promise<void>;
  flipCamera(): Promise<void>;
  /** Restarts the camera, which the system may have taken away in the background. */
  refreshCamera(): Promise<void>;
  reloadMedia(): Promise<void>;
}
