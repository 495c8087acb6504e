/** Which pictures and people the call screen shows, worked out from the running call's view. */
import type { UserId } from '#/base/ids';
import { groupTitle, ringingIds } from '#/calls/rules/roster';
import type { CallView } from '#/calls/running/callView';
import { t } from '#/i18n/t';
import { PEOPLE } from '#/model/people/people';
import type { Person } from '#/model/people/person';
import type { TrackHandle } from '#/platform/calls/webrtc.types';

/** What an avatar needs. */
export type Face = Omit<Person, 'id'>;

/** The call's chat and the user. */
export interface Cast {
  chat: Face;
  me: Face;
  /**
   * Without it callTitle falls back to the name of the chat.
   */
  meId?: UserId;
}

/**
 * The id only tells tiles apart. It is a participant's identity, or "ringing-" and a user id, so
 * it can't be used to look up a person.
 */
export interface GridTile extends Person {
  /** Shown in place of the name. */
  label?: string;
  note?: string;
  video?: TrackHandle;
  mirror?: boolean;
  muted?: boolean;
  speaking?: boolean;
}

/**
 * Picks the videos first, then the layout, then the swap, since each step depends on the one
 * before. With both cameras on in an active one-to-one video call, the other person is big and the
 * user small, and a granted swap exchanges the two.
 */
export function stageOf(view: CallView, wantsSwap: boolean) {
  const { remotes, local, hasVideoLayout } = view;
  const isActive = view.phase === 'active';
  const screenShare = isActive ? remotes.find(({ screen }) => screen)?.screen : undefined;
  const remoteVideo =
    isActive && hasVideoLayout ? remotes.find(({ video }) => video)?.video : undefined;
  // A shared screen comes before any camera, and it is shown even when the call has no video
  // layout.
  const mainVideo = screenShare ?? remoteVideo;
  const ownVideo = view.isCameraOn ? local?.video : undefined;
  // A shared screen also ends the grid, because it needs the whole space.
  const isGrid = view.layout === 'group' && isActive && !screenShare && remotes.length > 0;
  const hasSelfView = hasVideoLayout && isActive && !isGrid;
  // A swap needs two videos to exchange, and a shared screen always stays big.
  const canSwap = hasSelfView && !screenShare && ownVideo !== undefined && mainVideo !== undefined;
  const isSwapped = canSwap && wantsSwap;
  // The settle key joins four values: "0,false,false,false" becomes "0,false,false,true" after a
  // swap. CallScreen then hides the video for a moment.
  return {
    ...{ mainVideo, isGrid, hasSelfView, canSwap, isSwapped },
    isScreenShare: screenShare !== undefined,
    bigVideo: isGrid ? undefined : isSwapped ? ownVideo : mainVideo,
    smallVideo: isSwapped ? mainVideo : ownVideo,
    /** The phone's video surfaces must be built anew whenever this changes. */
    settleKey: [view.returnCount, isGrid, screenShare !== undefined, isSwapped].join(),
  };
}

export type Stage = ReturnType<typeof stageOf>;

/**
 * Somebody who isn't in PEOPLE gets a general name and the hue of the chat, with no photo. The
 * same defaults fill in single missing fields.
 */
export function faceOf(userId: UserId | undefined, { chat }: Cast): Face {
  const {
    name = t('shared.call.participant'),
    hue = chat.hue,
    photo,
  } = PEOPLE.get(userId ?? '') ?? {};
  return { name, hue, photo };
}

/** A one-to-one call that has grown is named after its people. */
export function callTitle({ isGrown, record }: CallView, cast: Cast): string {
  // Only others who have accepted or are still invited count, so a person who has left the call
  // drops out of the title. If nobody remains, the chat's name is used.
  const present = (isGrown && cast.meId ? (record?.participants ?? []) : []).filter(
    ({ id, state }) => id !== cast.meId && (state === 'accepted' || state === 'invited'),
  );
  return groupTitle(present.map(({ id }) => faceOf(id, cast).name)) || cast.chat.name;
}

/** The others, then the user, then those who are still being rung. */
export function gridTiles(view: CallView, cast: Cast, isSettled: boolean): GridTile[] {
  const { record, remotes, local } = view;
  // A participant whom the record doesn't list yet has no user id here, so faceOf gives the
  // general name until the record catches up.
  const userIdOf = (identity: string) =>
    record?.participants.find((one) => one.identity === identity)?.id;
  // Tracks are held back until the stage has settled, and the tiles show avatars meanwhile. Only
  // the user's own tile can be mirrored.
  const present = [...remotes, ...(local ? [local] : [])].map(
    ({ identity, isLocal, video, micOn, speaking }): GridTile => ({
      ...(isLocal ? cast.me : faceOf(userIdOf(identity), cast)),
      id: identity,
      label: isLocal ? t('shared.who.you') : undefined,
      video: isSettled && view.hasVideoLayout ? video : undefined,
      mirror: isLocal && view.media.frontCamera,
      muted: !micOn,
      speaking,
    }),
  );
  // People being rung have no media yet, so their tiles have a note but no video and no microphone
  // icon. The prefix keeps their ids apart from the identities above.
  const ringing = ringingIds(record, cast.meId).map((id) => ({
    ...faceOf(id, cast),
    id: `ringing-${id}`,
    note: t('shared.call.ringingTile'),
  }));
  return [...present, ...ringing];
}
