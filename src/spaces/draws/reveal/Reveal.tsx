/** Plays the winners one by one, last place first. It only shows a result that is already fixed. */
import { useCallback, useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { WinnerCard } from '#/spaces/draws/WinnerCard';
import { AppText } from '#/ui/controls/AppText';
import { TextButton } from '#/ui/controls/TextButton';
import { Heading } from '#/ui/controls/texts';
import { RevealBlock, type Reveal as Scroller } from '#/ui/frame/reveal';
import { Stack } from '#/ui/layout/stacks';
import { space } from '#/ui/theme/tokens';
import { AnimPicker } from './AnimPicker';
import { Knockout, Roulette, Shuffle } from './animations';
import { Confetti } from './Confetti';
import type { DrawAnim } from './drawAnim';

/**
 * Walks through the winners with a single counter, `step`. The mounted animation reports its
 * landing, `useSteps` raises `landings` for the confetti at once, and after a pause it raises
 * `step`, which turns the winner into a card and mounts the next animation. Once `step` reaches
 * the number of winners, a last pause leads to `onDone`; the skip button calls it directly.
 * Another style replays the current winner and leaves the earlier cards alone.
 */
const PAUSE_AFTER_LANDING_MS = 1500;
const PAUSE_AT_END_MS = 900;

const ANIMATIONS = { roulette: Roulette, shuffle: Shuffle, eliminate: Knockout };

export interface RevealProps {
  /** The names that could win; the animations use them as filler. */
  names: readonly string[];
  /** First place first. */
  winners: readonly string[];
  anim: DrawAnim;
  onAnim(anim: DrawAnim): void;
  onDone(): void;
  /** Keeps the animation in view while the cards of earlier winners push it down. */
  scroller: Scroller;
}

function useSteps({ winners, anim, onDone }: RevealProps) {
  const [step, setStep] = useState(0);
  // Separate from `step`, which follows 1500 ms later. A replay of the same winner raises it
  // again, so the confetti fires again too.
  const [landings, setLandings] = useState(0);
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);
  const finish = useRef(onDone);
  // Holding the latest callback in a ref keeps a new `onDone` from restarting the final pause.
  finish.current = onDone;

  // The empty dependency list keeps this function identical between renders; the landing effect in
  // the animations would otherwise run again.
  const onLanded = useCallback(() => {
    setLandings((count) => count + 1);
    // Leaves at most one step pending, so two landings in quick succession can't skip a winner.
    clearTimeout(pause.current);
    pause.current = setTimeout(() => setStep((now) => now + 1), PAUSE_AFTER_LANDING_MS);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new style replays the same winner
  useEffect(() => () => clearTimeout(pause.current), [anim]);

  // With no winners this holds from the start, and `onDone` follows after 900 ms.
  const isOver = step >= winners.length;
  useEffect(() => {
    if (!isOver) return;
    const timer = setTimeout(() => finish.current(), PAUSE_AT_END_MS);
    return () => clearTimeout(timer);
  }, [isOver]);

  return { step, landings, onLanded };
}

export function Reveal(props: RevealProps) {
  const { names, winners, anim, onAnim, onDone, scroller } = props;
  const t = useT();
  const { step, landings, onLanded } = useSteps(props);
  // Ana, Ben and Cy come out as Cy with place 3, then Ben, then Ana with place 1. `map` has made a
  // new array, so `reverse` leaves the prop untouched.
  const order = winners.map((name, index) => ({ name, place: index + 1 })).reverse();
  // Undefined after the last winner, which removes the stage during the final pause.
  const current = order[step];
  useEffect(() => {
    // Not needed for the first winner, when no cards have pushed the stage down yet.
    if (step > 0) scroller.ask('stage', 'skip');
  }, [step, scroller]);
  // The element's key joins `step` and `anim`, so a change of either mounts a new instance. A
  // reused one would keep the plan of the previous winner.
  const Animation = ANIMATIONS[anim];
  return (
    <Stack>
      <Heading size="small">{t('mob.draw.revealing')}</Heading>
      <View aria-live="polite" style={styles.landed}>
        {order.slice(0, step).map((winner) => (
          <WinnerCard key={winner.place} {...winner} />
        ))}
      </View>
      {current && (
        <RevealBlock reveal={scroller} id="stage">
          <AppText size="input" weight="600" tone="accent" style={styles.place}>
            {t('mob.draw.winnerN', { n: current.place })}
          </AppText>
          <View aria-hidden>
            <Animation
              key={`${step}:${anim}`}
              names={names}
              winner={current.name}
              onLanded={onLanded}
            />
            <Confetti fire={landings} />
          </View>
        </RevealBlock>
      )}
      <AnimPicker value={anim} onChange={onAnim} />
      <RevealBlock reveal={scroller} id="skip">
        <TextButton label={t('mob.draw.skip')} onPress={onDone} style={styles.skip} />
      </RevealBlock>
    </Stack>
  );
}

const styles = StyleSheet.create({
  landed: { gap: space.sm },
  place: { textAlign: 'center', marginBottom: space.md },
  skip: { alignSelf: 'center' },
});
