/** A locked draw: other members add their random mixes, then the owner reveals the seed. */
import { isolate } from '#/i18n/isolate';
import { useT } from '#/i18n/t';
import { newMix } from '#/spaces/core/draws/commitment';
import { mixesOf } from '#/spaces/core/draws/drawQueries';
import { addMix } from '#/spaces/core/ops/builders';
import { AnimPicker } from '#/spaces/draws/reveal/AnimPicker';
import type { DrawAnim } from '#/spaces/draws/reveal/drawAnim';
import { useSpaceHost } from '#/spaces/kit/spaceContexts';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { revealSeed } from './seeds';
import type { DrawView } from './types';

export interface LockedPhaseProps {
  view: DrawView;
  anim: DrawAnim;
  onAnim(anim: DrawAnim): void;
}

/**
 * Two views of the mixes meet here. The count and the run button rely on confirmed mixes, while
 * the names of those who mixed come from `state`.
 */
export function LockedPhase({ view, anim, onAnim }: LockedPhaseProps) {
  const { draw, confirmed, isOwner, creatorName: name } = view;
  const t = useT();
  // May be lower than the number of names listed below, as long as a mix isn't confirmed.
  const mixCount = mixesOf(confirmed, draw.id).length;
  // These texts are for the owner. Other members get one that names the creator.
  const ownerKey = draw.solo ? 'mob.draw.lockedSolo' : 'mob.draw.lockedMine';
  const noMixKey = draw.solo ? 'mob.draw.mixNoneSolo' : 'mob.draw.mixNone';
  // Unconfirmed operations don't count: a seed sent too early would be public, yet draw nothing.
  const isLockConfirmed = !!confirmed.draws.get(draw.id)?.commit;
  // The button needs a confirmed lock and, unless the draw is solo, at least one confirmed mix.
  // With no mixes a solo draw can run, while any other has to wait.
  return (
    <>
      <Notice icon="lock">{t(isOwner ? ownerKey : 'mob.draw.lockedBy', { name })}</Notice>
      {draw.solo && <Muted>{t('mob.draw.soloNote', { name })}</Muted>}
      <AnimPicker value={anim} onChange={onAnim} />
      {isOwner && (
        <AppText cap="none" aria-live="polite">
          {t(mixCount > 0 ? 'mob.draw.mixCount' : noMixKey, { n: mixCount })}
        </AppText>
      )}
      <Mixes {...view} />
      {isOwner && (
        <RunButton view={view} isReady={isLockConfirmed && (mixCount > 0 || !!draw.solo)} />
      )}
    </>
  );
}

/** Members who may only read the space can add a mix too. */
function Mixes({ state, draw, meId, nameOf, creatorName, send }: DrawView) {
  const t = useT();
  // Read from `state`, so a member's own mix shows up here without waiting for the confirmation
  // that the owner's count needs.
  const authors = mixesOf(state, draw.id).map(({ createdBy }) => createdBy);
  const names = authors.map((id) => (id === meId ? t('mob.group.you') : isolate(nameOf(id))));
  // Replaces the button with the notice, so that a member isn't offered a second mix.
  const hasMixed = authors.includes(meId);
  // The creator isn't offered a mix, since the creator's own part is the seed. `newMix` is called
  // inside the callback, so a mix is made for the press and not on each render.
  return (
    <>
      {names.length > 0 && <Muted>{t('mob.draw.mixWho', { names: names.join(', ') })}</Muted>}
      {hasMixed && (
        <Notice tone="success" icon="checkCircle">
          {t('mob.draw.mixDone')}
        </Notice>
      )}
      {!hasMixed && draw.createdBy !== meId && (
        <>
          <AppText cap="none">{t('mob.draw.mixWhy', { name: creatorName })}</AppText>
          <Button
            icon="shuffle"
            label={t('mob.draw.mixAdd')}
            onPress={() => send(() => addMix(draw.id, newMix()))}
          />
        </>
      )}
    </>
  );
}

/**
 * Asks first, then reveals the seed. It stays busy while the action runs and from then on while
 * the draw has a seed, until the status changes and the locked phase goes away. This keeps the
 * owner from starting a second run in between.
 */
function RunButton({ view, isReady }: { view: DrawView; isReady: boolean }) {
  const { draw, action } = view;
  const t = useT();
  // Undefined without a host. It is handed on as it is, so `revealSeed` has to cope with that.
  const store = useSpaceHost()?.store;
  const label = t('mob.draw.run');
  async function askRun() {
    const body = t('mob.draw.runConfirmBody', { w: draw.winners });
    if (!(await confirmAsk(t('mob.draw.runConfirmTitle'), body, label, { destructive: false })))
      return;
    // Two bad ends are told apart: a run that finishes without a seed gets its own message through
    // `onDone`, while a run that fails gets the general one. A successful run clears the error.
    await action.run(() => revealSeed({ ...view, store }), {
      onDone: (hasSeed) => action.setError(hasSeed ? undefined : t('mob.draw.noSeed')),
      errorText: () => t('mob.draw.failed'),
    });
  }
  // With a seed, the draw waits for the server and for the last mixes.
  const isBusy = action.busy || !!draw.seed;
  return <Button icon="gift" label={label} busy={isBusy} disabled={!isReady} onPress={askRun} />;
}
