/** The winners of a draw, and the names and hashes against which members can check them. */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { storedText, useT } from '#/i18n/t';
import type { DrawOutcome } from '#/spaces/core/draws/winners';
import { WinnerCard } from '#/spaces/draws/WinnerCard';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Section } from '#/ui/layout/Section';
import { Stack } from '#/ui/layout/stacks';
import { MONO } from '#/ui/theme/tokens';
import type { DrawView } from './types';

/**
 * Presents a finished draw without computing or checking anything itself: the winners and the
 * `verified` flag arrive in `result`, the hashes in `draw`. `Result` shows the winners with the
 * verdict and hands a text version to `onShare`. `Proof` shows the entrant list and the start of
 * both hashes, so that they can be compared by eye.
 */
const HASH_CHARACTERS = 16;

/**
 * Counts from 1, one name per line: Ana and Ben become "1. Ana" and "2. Ben".
 */
const numbered = (names: readonly string[]) =>
  names.map((name, index) => `${index + 1}. ${name}`).join('\n');

export interface ResultProps {
  view: DrawView;
  result: DrawOutcome;
  /** Missing while the system asks for reduced motion. */
  onReplay?(): void;
}

export function Result({ view, result: { winners, verified }, onReplay }: ResultProps) {
  const { draw, creatorName, onShare } = view;
  const t = useT();
  const share = () => {
    // The numbers come from the position in the array, not from `place`, so the shared text agrees
    // with the cards only while `winners` is in order of place.
    const lines = numbered(winners.map(({ name }) => name));
    onShare(storedText('mob.draw.shareText', { title: draw.title, lines }));
  };
  return (
    <Stack gap="sm">
      {winners.map(({ place, name }) => (
        <WinnerCard key={place} place={place} name={name} />
      ))}
      <Notice
        role="alert"
        tone={verified ? 'success' : 'danger'}
        icon={verified ? 'shieldCheck' : 'alert'}
      >
        {t(verified ? 'mob.draw.verified' : 'mob.draw.notVerified')}
      </Notice>
      {draw.solo && !draw.mix && <Muted>{t('mob.draw.soloDone', { name: creatorName })}</Muted>}
      <Button variant="secondary" icon="share" label={t('mob.draw.share')} onPress={share} />
      {onReplay && (
        <Button variant="secondary" icon="play" label={t('mob.draw.replay')} onPress={onReplay} />
      )}
    </Stack>
  );
}

/**
 * Uses `names` rather than `pool`, so the count and the list include people who could not win. The
 * text is built only while the section is open.
 */
export function Proof({ view: { draw, names } }: { view: DrawView }) {
  const t = useT();
  const [isOpen, setOpen] = useState(false);
  // Shortened for display only, to 16 characters. A hash that the draw doesn't have yet becomes an
  // empty string.
  const commit = draw.commit?.slice(0, HASH_CHARACTERS) ?? '';
  const list = draw.listHash?.slice(0, HASH_CHARACTERS) ?? '';
  return (
    <Stack>
      <Section
        title={t('mob.draw.listShown', { n: names.length })}
        open={isOpen}
        onToggle={setOpen}
      >
        {isOpen && (
          <AppText selectable cap="none">
            {numbered(names)}
          </AppText>
        )}
      </Section>
      <AppText selectable size="small" tone="fg-2" style={styles.hashes}>
        {t('mob.draw.hashes', { commit, list })}
      </AppText>
      <Muted>{t('mob.draw.honest')}</Muted>
    </Stack>
  );
}

const styles = StyleSheet.create({
  hashes: { fontFamily: MONO },
});
