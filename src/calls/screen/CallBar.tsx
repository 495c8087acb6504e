/** The strip above every screen while the call screen is minimised. */
import { StatusBar, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from '#/base/store';
import { statusLine } from '#/calls/running/callView';
import type { RunningCall } from '#/calls/running/runningCall';
import { useT } from '#/i18n/t';
import { Icon } from '#/ui/controls/Icon';
import { IconButton } from '#/ui/controls/IconButton';
import { Tap } from '#/ui/controls/Tap';
import { GUTTER, space } from '#/ui/theme/tokens';
import { CallText, FAINT, night, WHITE } from './callLook';

/**
 * Needs a running call, from which the bar takes its state and its actions; the owner supplies
 * only the name, the inset and the way back.
 */
export interface CallBarProps {
  call: RunningCall;
  name: string;
  /** The inset to keep clear. The bar's colour reaches behind the status bar. */
  top: number;
  onPress(): void;
}

/**
 * Draws again whenever the call publishes a new view. The side insets are read here, but the top
 * one comes from the owner. The row has two parts: a wide tap area that leads back to the call,
 * and the buttons beside it, which act without opening the call screen.
 */
export function CallBar({ call, name, top, onPress }: CallBarProps) {
  const t = useT();
  const { left, right } = useSafeAreaInsets();
  const view = useStore(call.view);
  // `isUnderWay` decides between two endings of the row: the hang-up button, or a short hint to
  // return. The mute button depends on the phase instead and appears only in an active call.
  // Muted, it swaps its colours to a dark icon on white.
  const { isMuted, isUnderWay } = view;
  // Used twice, as visible text and within the label, since the label replaces the texts inside
  // the tap area for a screen reader.
  const status = statusLine(view);
  return (
    <View
      style={[styles.bar, { paddingTop: top, paddingLeft: left, paddingRight: right + space.sm }]}
    >
      <StatusBar barStyle="light-content" />
      <Tap
        role="button"
        feedback="onFill"
        aria-label={`${t('shared.call.backToCall')}: ${name}, ${status}`}
        onPress={onPress}
        style={styles.return}
      >
        <Icon name="phone" size={18} color={WHITE} />
        <CallText size="bodyLg" weight="600" cap="chrome" numberOfLines={1} style={styles.shrink}>
          {name}
        </CallText>
        <CallText cap="chrome" numberOfLines={1} style={[styles.whole, styles.status]}>
          {status}
        </CallText>
        {!isUnderWay && (
          <CallText size="ui" weight="600" cap="chrome" style={styles.whole}>
            {t('mob.call.returnShort')}
          </CallText>
        )}
      </Tap>
      {view.phase === 'active' && (
        <IconButton
          icon={isMuted ? 'micOff' : 'mic'}
          label={t(isMuted ? 'shared.call.unmute' : 'shared.call.mute')}
          color={isMuted ? night.bg : WHITE}
          onPress={call.toggleMic}
          style={{ backgroundColor: isMuted ? WHITE : FAINT }}
        />
      )}
      {isUnderWay && (
        <IconButton
          icon="hangUp"
          label={t('shared.call.hangUp')}
          color={WHITE}
          onPress={() => call.hangUp({ isFromBar: true })}
          style={{ backgroundColor: night['call-end'] }}
        />
      )}
    </View>
  );
}

/**
 * Only the name gives way when space is short. The status takes up the spare width, which pushes
 * the hint to the far end, but stops at 60% so that some room is left for the name.
 */
const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    backgroundColor: night['call-accept'],
  },
  return: {
    flex: 1,
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    paddingLeft: GUTTER,
  },
  shrink: { flexShrink: 1 },
  // In the browser texts shrink by default, and a long name would cut the time.
  whole: { flexShrink: 0 },
  status: { flexGrow: 1, maxWidth: '60%' },
});
