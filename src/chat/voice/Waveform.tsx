/** The seek bar of a voice message. Its bars are decoration, derived from the message's id. */

import { useMemo, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { clamp } from '#/base/clamp';
import { useT } from '#/i18n/t';
import { HOLD_MS } from '#/ui/controls/hold';
import { Tap } from '#/ui/controls/Tap';
import { arrowKeys } from '#/ui/keyboard/arrowKeys';
import { radius, space } from '#/ui/theme/tokens';

const BARS = 26;
const HEIGHT = 26;
const STEP = 0.1;
const ACTIONS = [{ name: 'increment' }, { name: 'decrement' }];

export interface WaveformProps {
  id: string;
  /** From 0 to 1, as is the position of `onSeek`. */
  progress: number;
  color: string;
  onSeek?(position: number): void;
  onLongPress?(): void;
}

function barsOf(id: string) {
  const seed = [...id].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 997, 7);
  return Array.from({ length: BARS }, (_, i) => {
    const wave = Math.sin(1.7 * i + 2.3 * seed) * 0.6 + Math.cos(0.9 * i + seed) * 0.4;
    return { at: i / BARS, height: HEIGHT * (0.22 + Math.abs(wave) * 0.78) };
  });
}

export function Waveform({ id, progress, color, onSeek, onLongPress }: WaveformProps) {
  const t = useT();
  const bars = useMemo(() => barsOf(id), [id]);
  const width = useRef(0);
  const touchX = useRef(Number.NaN);
  function seek(position: number) {
    // Without a width, or for a press from a keyboard, there is no position.
    if (Number.isFinite(position)) onSeek?.(clamp(position, 0, 1));
  }
  return (
    <Tap
      feedback="none"
      role="slider"
      aria-label={t('shared.voice.seek')}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(progress * 100)}
      aria-disabled={!onSeek}
      disabled={!onSeek}
      {...(onSeek && arrowKeys((step) => seek(progress + step * STEP)))}
      accessibilityActions={ACTIONS}
      onAccessibilityAction={({ nativeEvent }) =>
        seek(progress + (nativeEvent.actionName === 'increment' ? STEP : -STEP))
      }
      onLayout={({ nativeEvent }) => {
        width.current = nativeEvent.layout.width;
      }}
      // The browser's press event carries no position.
      onPressIn={({ nativeEvent }) => {
        touchX.current = nativeEvent.locationX;
      }}
      onPress={() => seek(touchX.current / width.current)}
      onLongPress={onLongPress}
      delayLongPress={HOLD_MS}
      hitSlop={{ top: space.sm, bottom: space.sm }}
    >
      <View style={styles.bars}>
        {bars.map(({ at, height }) => (
          <View
            key={at}
            style={[styles.bar, { height, backgroundColor: color }, at >= progress && styles.ahead]}
          />
        ))}
      </View>
    </Tap>
  );
}

const styles = StyleSheet.create({
  // A touch on a bar would report its position within that bar.
  bars: {
    height: HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    pointerEvents: 'none',
  },
  bar: { width: 2.5, borderRadius: radius.pill },
  ahead: { opacity: 0.4 },
});
