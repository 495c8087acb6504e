/**
 * The call screen, which covers the app. It only draws a running call: while it is minimised it
 * draws nothing, and the call goes on.
 */
import { useEffect, useState } from 'react';
import { Keyboard, StatusBar, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from '#/base/store';
import { callRoster, canAddPerson, knownIds } from '#/calls/rules/roster';
import { after } from '#/calls/running/callContext';
import { spokenStatus, statusLine } from '#/calls/running/callView';
import type { RunningCall } from '#/calls/running/runningCall';
import type { Person } from '#/model/people/person';
import { announce } from '#/platform/announce';
import { VideoView } from '#/platform/calls/VideoView';
import { CallLayer, setCallCovering } from '#/ui/overlays/callCovering';
import { Avatar } from '#/ui/pictures/Avatar';
import { useMyPhoto } from '#/ui/pictures/photoSource';
import { FixedScheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';
import { Glow, VideoShades } from './CallBackdrop';
import { CallCentre, type CallCentreProps, CallNotice } from './CallCentre';
import { CallControls } from './CallControls';
import { CallHeader } from './CallHeader';
import { CallMoreSheet, CodeSheet, moreItems } from './CallSheets';
import { CallText, night, SHADE } from './callLook';
import { type Face, faceOf, stageOf } from './callStage';
import { ParticipantsSheet } from './ParticipantsSheet';
import { SelfView } from './SelfView';

export interface CallScreenProps {
  /**
   * The running call is the source of the view, and it also takes orders from here, such as an
   * invitation or the new window size.
   */
  call: RunningCall;
  chat: Face;
  /**
   * Only the name and hue are used. The photo comes from useMyPhoto.
   */
  me: Face;
  /** Who can be added to the call. */
  people: readonly Person[];
  minimized: boolean;
  onMinimize(): void;
  onClose(): void;
  onRedial(): void;
}

/**
 * Both layouts get the screen's own props together with the view, stage, cast and isSettled that
 * CallScreen works out once per render.
 */
type ViewProps = CallScreenProps & CallCentreProps;

const SETTLE_MS = 350;

/** False for a moment after each change of the key, during which no video is drawn. */
function useIsSettled(key: string): boolean {
  // The first key counts as settled at once. A later key differs from the stored one in the very
  // render that brings it, so the video goes away without waiting for the effect. Each change also
  // cancels the running timer: with changes at 0 and 200 ms, the video returns at 550 ms, not at
  // 350.
  const [settledKey, setSettledKey] = useState(key);
  useEffect(() => after(SETTLE_MS, () => setSettledKey(key)), [key]);
  return settledKey === key;
}

/**
 * The view is read from the store and turned into a stage, and the stage's settleKey decides
 * whether video may be drawn. The hooks run while the call is minimised too, so status changes are
 * still announced then, and the swap is remembered.
 */
export function CallScreen(props: CallScreenProps) {
  const { call, chat, me, minimized } = props;
  const view = useStore(call.view);
  // This is only the user's wish. stageOf grants it while both videos exist, so a swap comes back
  // by itself after a camera was off for a while.
  const [wantsSwap, setWantsSwap] = useState(false);
  const stage = stageOf(view, wantsSwap);
  const isSettled = useIsSettled(stage.settleKey);
  const cast = { chat, me: { name: me.name, hue: me.hue, photo: useMyPhoto() }, meId: call.meId };
  const spoken = spokenStatus(view);
  useEffect(() => announce(spoken), [spoken]);
  // The covering flag is true only while the screen is drawn. The cleanup clears it both when the
  // call is minimised and when the screen unmounts.
  useEffect(() => {
    if (minimized) return;
    Keyboard.dismiss();
    setCallCovering(true);
    return () => setCallCovering(false);
  }, [minimized]);

  // This return has to stay below all the hooks, because React needs the same hooks in the same
  // order on every render.
  if (minimized) return null;
  const shown = { ...props, view, stage, cast, isSettled };
  return (
    <CallLayer value={true}>
      <FixedScheme value="dark">
        <View
          role="dialog"
          aria-modal
          aria-label={chat.name}
          onLayout={({ nativeEvent: { layout } }) =>
            call.noteWindowSize(layout.width, layout.height)
          }
          style={styles.screen}
        >
          {view.isInPip ? (
            <FloatingView {...shown} />
          ) : (
            <FullView {...shown} onSwap={() => setWantsSwap(!wantsSwap)} />
          )}
        </View>
      </FixedScheme>
    </CallLayer>
  );
}

/**
 * The small picture-in-picture window. It takes mainVideo and not bigVideo, so it shows another
 * person's video even after a swap, and also in a grid, where bigVideo is undefined.
 */
function FloatingView({ view, stage, chat, isSettled }: ViewProps) {
  const video = isSettled ? stage.mainVideo : undefined;
  return (
    <View style={styles.floating}>
      {video ? (
        <VideoView track={video} />
      ) : (
        <Avatar name={chat.name} hue={chat.hue} photo={chat.photo} size={56} dark />
      )}
      <CallText size="caption" cap="chrome" numberOfLines={1} style={styles.floatingStatus}>
        {statusLine(view)}
      </CallText>
    </View>
  );
}

/**
 * Three layers lie on each other: the big video or a glow, then the controls within the safe area,
 * then at most one sheet.
 */
function FullView(props: ViewProps & { onSwap(): void }) {
  const { call, view, stage, cast, isSettled, onMinimize, onClose, onRedial, onSwap } = props;
  const { top, right, bottom, left } = useSafeAreaInsets();
  // One value for all three sheets, so opening one replaces another.
  const [sheet, setSheet] = useState<'more' | 'code' | 'participants'>();
  const closeSheet = () => setSheet(undefined);
  const isActive = view.phase === 'active';
  const isFrontCamera = view.media.frontCamera;
  // The code exists only in the active phase. The code sheet checks it again when it is drawn, so
  // the sheet disappears when the call leaves that phase.
  const code = isActive ? view.media.verificationCode : undefined;
  const items = moreItems(call, view, () => setSheet('participants'));
  // Without items there is neither a handle for the controls nor a sheet, even if the sheet was
  // open when the last item went away.
  const more = items.length
    ? { isOpen: sheet === 'more', open: () => setSheet('more') }
    : undefined;
  const insets = {
    paddingTop: top,
    paddingRight: right,
    paddingLeft: left,
    paddingBottom: bottom + space.xl,
  };
  // The big video is the user's own only after a swap, so only then can the front camera mirror
  // it. A shared screen is shown whole, while a camera picture is cropped to fill the space.
  return (
    <>
      <StatusBar barStyle="light-content" />
      {stage.bigVideo && isSettled ? (
        <>
          <VideoView
            track={stage.bigVideo}
            fit={stage.isScreenShare ? 'contain' : 'cover'}
            mirror={stage.isSwapped && isFrontCamera}
          />
          <VideoShades />
        </>
      ) : (
        <Glow hue={cast.chat.hue} />
      )}
      <View style={[styles.fill, insets]}>
        <CallHeader
          view={view}
          code={code}
          onMinimize={onMinimize}
          onCode={() => setSheet('code')}
        />
        <View style={styles.centre}>
          <CallCentre {...{ view, stage, cast, isSettled }} />
          <CallNotice view={view} />
          {stage.hasSelfView && (
            <SelfView me={cast.me} {...{ stage, isSettled, isFrontCamera, onSwap }} />
          )}
        </View>
        <CallControls {...{ call, view, more, onClose, onRedial }} />
      </View>
      {sheet === 'more' && more && <CallMoreSheet items={items} onClose={closeSheet} />}
      {sheet === 'code' && code !== undefined && <CodeSheet code={code} onClose={closeSheet} />}
      {sheet === 'participants' && isActive && <Participants {...props} onClose={closeSheet} />}
    </>
  );
}

/**
 * Splits people into those the record already knows and those who can still be added. When
 * canAddPerson refuses, the list of members is empty.
 */
function Participants({ call, view: { record }, cast, people, onClose }: ViewProps) {
  const { meId } = cast;
  // The user and everybody in the record are left out of the candidates, so nobody is listed
  // twice. With the user A, a record that knows B, and the people B and C, only C remains.
  const known = new Set([meId, ...knownIds(record)]);
  // The order of the spreads matters: the face adds name, hue and photo to the entry and has no id
  // of its own, so the entry's id stays. The flag for the user's own row comes last.
  const members = (canAddPerson(record, meId) ? callRoster(record, meId) : []).map((entry) => {
    const me = entry.id === meId;
    return { ...entry, ...(me ? cast.me : faceOf(entry.id, cast)), me };
  });
  const candidates = people.filter(({ id }) => !known.has(id));
  return (
    <ParticipantsSheet
      members={members}
      candidates={candidates}
      onRing={call.invite}
      onClose={onClose}
    />
  );
}

const styles = StyleSheet.create({
  screen: { ...StyleSheet.absoluteFill, overflow: 'hidden', backgroundColor: night.bg },
  fill: { flex: 1 },
  centre: { flex: 1, marginBottom: space.lg },
  floating: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  floatingStatus: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    left: 0,
    textAlign: 'center',
    backgroundColor: SHADE,
  },
});
