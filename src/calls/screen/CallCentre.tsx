/** The middle of the call screen: the other person, the call's status and any failure. */
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { clockText } from '#/calls/rules/callClock';
import { type CallView, statusLine } from '#/calls/running/callView';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { useIsWindowLow } from '#/ui/frame/useIsWindowLow';
import { Avatar } from '#/ui/pictures/Avatar';
import { useIsTextLarge } from '#/ui/theme/largeText';
import { GUTTER, radius, space } from '#/ui/theme/tokens';
import { CallGrid } from './CallGrid';
import { CallText, night } from './callLook';
import { type Cast, callTitle, gridTiles, type Stage } from './callStage';
import { SELF_VIEW_WIDTH } from './SelfView';

/**
 * `stage` says which parts are shown, `cast` who is in them. `isSettled` matters only to the
 * grid's tiles.
 */
export interface CallCentreProps {
  view: CallView;
  stage: Stage;
  cast: Cast;
  isSettled: boolean;
}

/**
 * Chooses between two layouts. With a grid or a main video, the title and status shrink to a
 * caption at the top; otherwise they fill the middle as a portrait.
 */
export function CallCentre(props: CallCentreProps) {
  const { view, stage, cast, isSettled } = props;
  // From here on there is a grid or a main video. The video is not drawn here: an empty filler
  // holds its place, so the rest of the screen keeps its position.
  if (!stage.isGrid && !stage.mainVideo) return <Portrait {...props} />;
  return (
    <>
      <View style={[styles.caption, stage.hasSelfView && styles.besideSelfView]}>
        <CallText heading={1} size="heading" weight="600" numberOfLines={1}>
          {callTitle(view, cast)}
        </CallText>
        <CallText isDim numberOfLines={1}>
          {statusLine(view)}
        </CallText>
      </View>
      {stage.isGrid ? (
        <CallGrid tiles={gridTiles(view, cast, isSettled)} />
      ) : (
        <View style={styles.fill} />
      )}
    </>
  );
}

/**
 * Shows the picture, the title and the status, and after the call also the reason and the
 * duration. The duration needs at least one full second, so a call that broke off at once shows
 * none.
 */
function Portrait({ view, stage, cast }: CallCentreProps) {
  const t = useT();
  const { height } = useWindowDimensions();
  const { phase, end, wasActive, seconds } = view;
  const { name, hue, photo } = cast.chat;
  const isActive = phase === 'active';
  // A phone on its side has no room for the picture, nor has a small one below the self view or
  // above large texts that tell how the call ended.
  const isUpright = !useIsWindowLow();
  const isTextLarge = useIsTextLarge();
  // True when the picture has to share the height with the self view, or with large texts on the
  // end screen.
  const isShared = stage.hasSelfView || (isTextLarge && phase === 'ended');
  // Sharing asks for 600 points of height. With a self view, a window of 640 shows the picture at
  // size 112 and one of 580 shows none. Without sharing, any window that is not low has the
  // picture, at size 144 from 700 points on.
  const hasPicture = isShared ? height >= 600 : isUpright;
  return (
    <View style={[styles.portrait, stage.hasSelfView && isUpright && styles.belowSelfView]}>
      {hasPicture && <Avatar {...{ name, hue, photo }} size={height < 700 ? 112 : 144} dark />}
      <CallText
        heading={1}
        size={28}
        weight="600"
        numberOfLines={2}
        style={[styles.centred, styles.title]}
      >
        {callTitle(view, cast)}
      </CallText>
      <CallText
        size="lead"
        isDim={!isActive}
        weight={isActive ? '700' : '400'}
        style={styles.centred}
      >
        {statusLine(view)}
      </CallText>
      {end?.detail !== undefined && (
        <CallText isDim role="alert" style={styles.centred}>
          {end.detail}
        </CallText>
      )}
      {phase === 'ended' && wasActive && seconds > 0 && (
        <CallText isDim>{t('shared.call.duration', { time: clockText(seconds) })}</CallText>
      )}
    </View>
  );
}

/**
 * From the kind of media error to the key of its text. A kind without an entry would show no
 * notice.
 */
const MEDIA_PROBLEMS = {
  noAccess: 'mob.call.noMediaAccess',
  noMic: 'shared.media.noMic',
  noCam: 'shared.media.noCam',
} as const;

/**
 * Shows one notice at most. Another call holding the microphone comes before a media problem, as
 * both may be true at once. After the end nothing is shown, since the portrait then gives the
 * reason.
 */
export function CallNotice({ view: { phase, isSilenced, media } }: { view: CallView }) {
  const t = useT();
  const problem = media.mediaErrorKind && MEDIA_PROBLEMS[media.mediaErrorKind];
  const key = isSilenced ? 'mob.call.otherCall' : problem;
  if (!key || phase === 'ended') return null;
  return (
    <View role="alert" style={styles.notice}>
      <AppText size="small" weight="500" style={[styles.centred, { color: night.bg }]}>
        {t(key)}
      </AppText>
    </View>
  );
}

/**
 * The caption's margin is built from the self view's own width, so the two stay apart when that
 * width changes.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  caption: { alignItems: 'center', paddingHorizontal: GUTTER, paddingBottom: space.sm },
  besideSelfView: { alignItems: 'flex-start', marginRight: SELF_VIEW_WIDTH + GUTTER },
  portrait: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.sm,
    paddingHorizontal: space.xl,
  },
  belowSelfView: { paddingTop: SELF_VIEW_WIDTH },
  title: { marginTop: space.md },
  centred: { textAlign: 'center' },
  notice: {
    alignSelf: 'center',
    marginHorizontal: GUTTER,
    marginTop: space.sm,
    paddingHorizontal: space.md,
    paddingVertical: space.sm,
    borderRadius: radius.md,
    backgroundColor: night.warn,
  },
});
