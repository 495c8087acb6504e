/** The buttons at the bottom of the call screen, for each phase of the call. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { speakerToggleable } from '#/calls/rules/devices';
import type { CallView } from '#/calls/running/callView';
import type { RunningCall } from '#/calls/running/runningCall';
import { useT } from '#/i18n/t';
import { space } from '#/ui/theme/tokens';
import { RoundButton } from './RoundButton';

/** "Call again" appears where "End call" was, and a double tap must not press it. */
const DOUBLE_TAP_MS = 500;

/**
 * One set of props for all phases; each row of buttons picks what it needs.
 */
export interface CallControlsProps {
  call: RunningCall;
  view: CallView;
  /** Missing when the sheet would be empty. */
  more?: { isOpen: boolean; open(): void };
  onClose(): void;
  /**
   * Runs only for a press that comes late enough after the end, unlike `onClose`, which runs at
   * once.
   */
  onRedial(): void;
}

/**
 * Each phase has its own component, so a change of phase mounts a fresh row. `AfterEnd` relies on
 * that to measure its time. Whatever is not active, incoming or ended counts as calling.
 */
export function CallControls(props: CallControlsProps) {
  const { phase } = props.view;
  if (phase === 'active') return <WhileActive {...props} />;
  if (phase === 'incoming') return <WhileIncoming {...props} />;
  return phase === 'ended' ? <AfterEnd {...props} /> : <WhileCalling {...props} />;
}

/**
 * Declining has a method of its own, apart from the `hangUp` that the other rows use.
 */
function WhileIncoming({ call, view }: CallControlsProps) {
  const t = useT();
  return (
    <View style={[styles.row, styles.pair]}>
      <RoundButton
        isBig
        look="end"
        icon="hangUp"
        label={t('shared.call.decline')}
        caption={t('shared.call.declineShort')}
        onPress={call.decline}
      />
      <RoundButton
        isBig
        look="accept"
        icon={view.isVideo ? 'video' : 'phone'}
        label={t('shared.call.accept')}
        caption={t('shared.call.acceptShort')}
        onPress={call.accept}
      />
    </View>
  );
}

/**
 * Uses the same `hangUp` as an active call; only the texts speak of cancelling.
 */
function WhileCalling({ call }: CallControlsProps) {
  const t = useT();
  return (
    <View style={styles.row}>
      <RoundButton
        isBig
        look="end"
        icon="hangUp"
        label={t('shared.call.cancel')}
        caption={t('shared.call.cancelShort')}
        onPress={call.hangUp}
      />
    </View>
  );
}

/**
 * Up to five buttons. The camera is missing in a voice group, the speaker where the outputs leave
 * nothing to switch, and "more" when its sheet has no content.
 */
function WhileActive({ call, view, more }: CallControlsProps) {
  const t = useT();
  const { isMuted, isSpeakerOn } = view;
  // In the voice layout this is false even if the camera counts as on. The button then offers to
  // turn the camera on and stays plain; only in a video layout is a camera that is off
  // highlighted, like a muted microphone.
  const isFilming = view.layout !== 'voice' && view.isCameraOn;
  return (
    <View style={styles.row}>
      <RoundButton
        icon={isMuted ? 'micOff' : 'mic'}
        look={isMuted ? 'on' : 'plain'}
        label={t(isMuted ? 'shared.call.unmute' : 'shared.call.mute')}
        caption={t(isMuted ? 'shared.call.muted' : 'shared.call.mic')}
        onPress={call.toggleMic}
      />
      {!view.isVoiceGroup && (
        <RoundButton
          icon={isFilming ? 'video' : 'videoOff'}
          look={view.layout !== 'voice' && !isFilming ? 'on' : 'plain'}
          label={t(isFilming ? 'shared.call.camOff' : 'shared.call.camOn')}
          caption={t('shared.call.camera')}
          onPress={call.toggleCam}
        />
      )}
      {speakerToggleable(view.outputs, view.isVideo) && (
        <RoundButton
          icon="speaker"
          look={isSpeakerOn ? 'on' : 'plain'}
          label={t(isSpeakerOn ? 'mob.call.speakerOffLabel' : 'mob.call.speakerOnLabel')}
          caption={t('shared.call.speaker')}
          onPress={call.toggleSpeaker}
        />
      )}
      {more && (
        <RoundButton
          icon="more"
          label={t('shared.call.moreLabel')}
          caption={t('shared.call.more')}
          expanded={more.isOpen}
          onPress={more.open}
        />
      )}
      <RoundButton
        look="end"
        icon="hangUp"
        label={t('shared.call.hangUp')}
        caption={t('shared.call.hangUpShort')}
        onPress={call.hangUp}
      />
    </View>
  );
}

/**
 * Offers to call again after an outgoing call or one that was active. An incoming call that was
 * not answered leaves only the close button.
 */
function AfterEnd({ view, onClose, onRedial }: CallControlsProps) {
  const t = useT();
  // The initialiser runs once, when the row appears, so later renders do not move the moment. A
  // press 300 ms after it is ignored, one at 500 ms calls again.
  const [shownAt] = useState(() => performance.now());
  // Only an explicit `false` forbids it; an end that says nothing about a retry allows one.
  const mayRetry = view.end?.retry !== false;
  return (
    <View style={[styles.row, styles.pair]}>
      <RoundButton isBig icon="close" label={t('mob.call.close')} onPress={onClose} />
      {mayRetry && (view.call.dir === 'out' || view.wasActive) && (
        <RoundButton
          isBig
          look="accept"
          icon="phone"
          label={t('shared.call.redial')}
          onPress={() => performance.now() - shownAt >= DOUBLE_TAP_MS && onRedial()}
        />
      )}
    </View>
  );
}

/**
 * A pair of big buttons is spread over at most 320 points, so they stay within reach of each other
 * on a wide window. The other rows are centred.
 */
const styles = StyleSheet.create({
  row: {
    width: '100%',
    flexDirection: 'row',
    alignSelf: 'center',
    justifyContent: 'center',
    paddingHorizontal: space.sm,
  },
  pair: { maxWidth: 320, justifyContent: 'space-around' },
});
