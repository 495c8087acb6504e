/**
 * The three ways to reveal one winner. Each plans its run once, when it mounts, and calls
 * `onLanded` once; `Reveal` mounts a new one for the next winner.
 */
import { useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';
import { AppText } from '#/ui/controls/AppText';
import { nativeDriver as useNativeDriver } from '#/ui/theme/nativeDriver';
import { useTheme } from '#/ui/theme/theme';
import { alpha, radius, space } from '#/ui/theme/tokens';
import { planKnockout, planReel, planShuffle, REEL_WINNER_AT, SPIN_MS } from './plans';

/**
 * Each component makes its plan from `names` and `winner` in a state initializer, so re-renders
 * keep the plan and a new winner needs a new mount. `Roulette` slides a reel and lands when the
 * slide completes; `Shuffle` and `Knockout` advance by timers through `useTicks` and land after
 * the last wait. All of them then pass through `useLanding`, which starts the spring and reports
 * to the parent.
 */
export interface AnimationProps {
  names: readonly string[];
  winner: string;
  /** Must keep its identity. */
  onLanded(): void;
}

/**
 * The unit for the reel's travel, its frame and the stage, which is three rows or 168 high. These
 * have to change together, or the winner stops outside the frame.
 */
const ROW_HEIGHT = 56;
const STAGE_HEIGHT = 3 * ROW_HEIGHT;

/**
 * `toValue` is the scale at which the view comes to rest, not just a peak: a roulette window stays
 * 4% larger after landing.
 */
const LANDINGS = {
  roulette: { toValue: 1.04, friction: 4, tension: 140 },
  shuffle: { toValue: 1.08, friction: 3, tension: 150 },
  knockout: { toValue: 1.25, friction: 4, tension: 140 },
};

/** Reports the landing, and gives the style that makes a view spring up at that moment. */
function useLanding(hasLanded: boolean, kind: keyof typeof LANDINGS, onLanded: () => void) {
  const [scale] = useState(() => new Animated.Value(1));
  useEffect(() => {
    if (!hasLanded) return;
    const spring = Animated.spring(scale, { ...LANDINGS[kind], useNativeDriver });
    spring.start();
    // Reported as the spring starts, so confetti and bounce begin together. `onLanded` is a
    // dependency of this effect, so a new function after the landing would report a second time.
    onLanded();
    return () => spring.stop();
  }, [hasLanded, kind, scale, onLanded]);
  return { transform: [{ scale }] };
}

/** How many of the waits have passed. */
function useTicks(waitsMs: readonly number[]): number {
  const [ticks, setTicks] = useState(0);
  useEffect(() => {
    // Without waits this holds at once, and the animation lands on mount.
    if (ticks === waitsMs.length) return;
    // Each tick schedules the next: waits of 100 and 200 give tick 1 after 100 ms and tick 2 after
    // 300 ms. The array must stay the same between renders, since a new one restarts the current
    // wait.
    const timer = setTimeout(() => setTicks(ticks + 1), waitsMs[ticks]);
    return () => clearTimeout(timer);
  }, [ticks, waitsMs]);
  return ticks;
}

export function Roulette({ names, winner, onLanded }: AnimationProps) {
  const { c } = useTheme();
  const [reel] = useState(() => planReel(names, winner));
  const [translateY] = useState(() => new Animated.Value(0));
  const [hasLanded, setLanded] = useState(false);
  const landing = useLanding(hasLanded, 'roulette', onLanded);
  useEffect(() => {
    // The reel stops one row short of the winner's index, because the middle of the window lies
    // one row below its top. For an index of 10 it would move up 9 × 56 = 504, leaving that row at
    // 560 − 504 = 56, where the frame begins.
    const slide = Animated.timing(translateY, {
      toValue: -(REEL_WINNER_AT - 1) * ROW_HEIGHT,
      duration: SPIN_MS,
      easing: Easing.bezier(0.12, 0.7, 0.1, 1),
      useNativeDriver,
    });
    // Stopping the slide on unmount also calls back, but with `finished` false, so an interrupted
    // reel never lands.
    slide.start(({ finished }) => finished && setLanded(true));
    return () => slide.stop();
  }, [translateY]);
  // Partly transparent, so the names above and below the frame are dimmed but still visible as
  // they pass.
  const veil = [styles.veil, { backgroundColor: alpha(c.surface, 0.78) }];
  return (
    <Animated.View style={[styles.window, { borderColor: c.divider }, landing]}>
      <Animated.View style={{ transform: [{ translateY }] }}>
        {reel.map((name, position) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the reel never changes, and names repeat
          <View key={position} style={styles.reelRow}>
            <AppText size="heading" weight="700" numberOfLines={1} style={styles.centred}>
              {name}
            </AppText>
          </View>
        ))}
      </Animated.View>
      <View style={[veil, { top: 0 }]} />
      <View style={[veil, { bottom: 0 }]} />
      <View style={[styles.frame, { borderColor: c.accent }]} />
    </Animated.View>
  );
}

export function Shuffle({ names, winner, onLanded }: AnimationProps) {
  const { c } = useTheme();
  const [{ shown, waitsMs }] = useState(() => planShuffle(names, winner));
  const ticks = useTicks(waitsMs);
  // The text falls back to the winner once `ticks` runs past `shown`: with three names and three
  // waits, ticks 0 to 2 show the names and tick 3 the winner, just as the card springs.
  const landing = useLanding(ticks === waitsMs.length, 'shuffle', onLanded);
  return (
    <Animated.View style={[styles.card, { borderColor: c.accent }, landing]}>
      <AppText size={30} weight="800" numberOfLines={1} adjustsFontSizeToFit style={styles.centred}>
        {shown[ticks] ?? winner}
      </AppText>
    </Animated.View>
  );
}

export function Knockout({ names, winner, onLanded }: AnimationProps) {
  const { c } = useTheme();
  const [{ chips, losers, waitsMs }] = useState(() => planKnockout(names, winner));
  const ticks = useTicks(waitsMs);
  // Waits for the last tick, which may come later than the last knockout if the plan has more
  // waits than losers.
  const landing = useLanding(ticks === waitsMs.length, 'knockout', onLanded);
  // One loser goes out per tick, in the order of the plan; ticks beyond the end of the list change
  // nothing.
  const out = losers.slice(0, ticks);
  return (
    <View style={styles.chips}>
      {chips.map((name) => {
        // Chips are matched and keyed by name, so the plan's chips must be distinct; equal names
        // would go out together.
        const isOut = out.includes(name);
        // The colour changes once all losers are out, independently of the spring. With 5 losers
        // and 6 waits the winner lights up at tick 5 and springs at tick 6.
        const hasWon = name === winner && ticks >= losers.length;
        return (
          <Animated.View
            key={name}
            style={[
              styles.chip,
              { backgroundColor: c[hasWon ? 'accent' : 'control'] },
              isOut && styles.out,
              name === winner && landing,
            ]}
          >
            <AppText
              size="input"
              weight="600"
              tone={hasWon ? 'accent-fg' : 'fg'}
              cap="chrome"
              style={[styles.centred, isOut && styles.struck]}
            >
              {name}
            </AppText>
          </Animated.View>
        );
      })}
    </View>
  );
}

/**
 * The frame starts one row down and is one row high, which is the place the reel's travel aims at.
 * The minimum height of `chips` matches the roulette window, so a short list doesn't make the
 * stage lower.
 */
const styles = StyleSheet.create({
  centred: { textAlign: 'center' },
  window: { height: STAGE_HEIGHT, overflow: 'hidden', borderWidth: 1, borderRadius: radius.lg },
  reelRow: { height: ROW_HEIGHT, justifyContent: 'center', paddingHorizontal: space.xl },
  veil: { position: 'absolute', left: 0, right: 0, height: ROW_HEIGHT - 2 },
  frame: {
    position: 'absolute',
    top: ROW_HEIGHT,
    left: space.sm,
    right: space.sm,
    height: ROW_HEIGHT,
    borderWidth: 2,
    borderRadius: radius.md,
  },
  card: {
    height: 2 * ROW_HEIGHT,
    justifyContent: 'center',
    // Leaves room for the card to grow when it lands.
    margin: space.md,
    paddingHorizontal: space.lg,
    borderWidth: 2,
    borderRadius: radius.lg,
  },
  chips: {
    minHeight: STAGE_HEIGHT,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    justifyContent: 'center',
    gap: space.sm,
  },
  chip: {
    maxWidth: '48%',
    paddingHorizontal: space.lg,
    paddingVertical: space.sm,
    borderRadius: radius.pill,
  },
  out: { opacity: 0.14, transform: [{ scale: 0.85 }] },
  struck: { textDecorationLine: 'line-through' },
});
