/** One draw in its three phases: collecting names, locked, and drawn. */
import { useMemo, useState } from 'react';
import { useT } from '#/i18n/t';
import { type DrawStatus, drawStatus, namesOf } from '#/spaces/core/draws/drawQueries';
import { drawResult, poolOf } from '#/spaces/core/draws/winners';
import { deleteEntity } from '#/spaces/core/ops/builders';
import { useDrawAnim } from '#/spaces/draws/reveal/drawAnim';
import { Reveal } from '#/spaces/draws/reveal/Reveal';
import { ItemPage, ItemTitle } from '#/spaces/kit/ItemPage';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { RevealBody, useReveal as useScroller } from '#/ui/frame/reveal';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useAction } from '#/ui/state/useAction';
import { useReducedMotion } from '#/ui/theme/theme';
import { LockedPhase } from './LockedPhase';
import { OpenPhase } from './OpenPhase';
import { Proof, Result } from './Result';
import type { DrawDetailProps, DrawView } from './types';

/**
 * Gathers what the phases share. They all use the same `action`, so an error set deep inside a
 * phase appears in the footer of the page.
 */
function useDrawView(props: DrawDetailProps): DrawView {
  const { state, draw, meId, canWrite, nameOf } = props;
  const lists = useMemo(() => {
    const names = namesOf(state, draw.id);
    // The pool holds positions in `names`, so it must be built from this very list. With names A,
    // B, C and positions 0 and 2 it becomes A, C.
    return { names, pool: poolOf(state, draw, names).map((index) => names[index]!) };
  }, [state, draw]);
  // A creator who may no longer write isn't treated as owner and loses the buttons for running and
  // deleting.
  const isOwner = draw.createdBy === meId && canWrite;
  return { ...props, ...lists, isOwner, creatorName: nameOf(draw.createdBy), action: useAction() };
}

/** The reveal starts by itself only for someone who watches the draw happen. */
function useRevealing(status: DrawStatus) {
  // With reduced motion nothing starts by itself and there is no replay either, so the result
  // shows at once.
  const isMotionReduced = useReducedMotion();
  const [isRevealing, setRevealing] = useState(false);
  // Starts with the current status, so a draw that was already done when it was opened shows its
  // result without a reveal.
  const [lastStatus, setLastStatus] = useState(status);
  // Set while rendering, because an effect would show the winners for one frame first.
  if (status !== lastStatus) {
    // Has to be set along with the reveal: it makes the condition false on the next pass, and
    // without it rendering would never end.
    setLastStatus(status);
    // Only the step from locked to done counts. A draw that goes from open to done in one update
    // shows its result directly.
    setRevealing(lastStatus === 'locked' && status === 'done' && !isMotionReduced);
  }
  return {
    isRevealing,
    replay: isMotionReduced ? undefined : () => setRevealing(true),
    stop: () => setRevealing(false),
  };
}

export function DrawDetail(props: DrawDetailProps) {
  const { draw, state, confirmed, meId, canWrite, onBack } = props;
  const t = useT();
  const status = drawStatus(draw, confirmed);
  const view = useDrawView(props);
  // Null until the draw is done, which also keeps the reveal and the result off the page in the
  // earlier phases.
  const result = useMemo(
    () => (status === 'done' ? drawResult(state, draw.id) : null),
    [status, state, draw.id],
  );
  // Kept here because the key of the body changes with status and reveal, for example from
  // 'locked:false' to 'done:true' to 'done:false'. Each change mounts the phases anew and drops
  // their own state. The text counts as unsaved only while the draw is open.
  const [typed, setTyped] = useState('');
  // Held above the phases, so the animation chosen while the draw is locked is the one that the
  // reveal plays.
  const [anim, chooseAnim] = useDrawAnim();
  const { isRevealing, replay, stop } = useRevealing(status);
  const scroller = useScroller();
  const facts = [
    t(`mob.draw.status.${status}`),
    t('mob.draw.winnersCount', { n: draw.winners }),
    t('mob.draw.by', {
      name: draw.createdBy === meId ? t('mob.space.members.you') : view.creatorName,
    }),
  ];
  return (
    <ItemPage
      title={t('mob.space.new.type.draw')}
      backLabel={t('mob.draw.back')}
      dirty={status === 'open' && typed.trim() !== ''}
      onBack={onBack}
      // The screen is long, so an error at its end would be out of sight.
      footer={
        (view.action.error || props.error) && (
          <ErrorText>{view.action.error || props.error}</ErrorText>
        )
      }
    >
      {/* Each phase starts at the top. */}
      <RevealBody reveal={scroller} key={`${status}:${isRevealing}`}>
        <ItemTitle title={draw.title} facts={facts} />
        {status === 'open' && <OpenPhase view={view} typed={typed} onTyped={setTyped} />}
        {status === 'locked' && <LockedPhase view={view} anim={anim} onAnim={chooseAnim} />}
        {result && isRevealing && (
          <Reveal
            names={view.pool}
            winners={result.winners.map(({ name }) => name)}
            anim={anim}
            onAnim={chooseAnim}
            onDone={stop}
            scroller={scroller}
          />
        )}
        {result && !isRevealing && <Result view={view} result={result} onReplay={replay} />}
        {status !== 'open' && <Proof view={view} />}
        {!canWrite && <Muted>{t('mob.draw.readOnly')}</Muted>}
        {view.isOwner && <DeleteButton {...props} />}
      </RevealBody>
    </ItemPage>
  );
}

/**
 * Shown to the owner in every phase, also after the draw is done.
 */
function DeleteButton({ draw, send, onBack }: DrawDetailProps) {
  const t = useT();
  const label = t('mob.draw.delete');
  async function remove() {
    const title = t('mob.draw.deleteTitle', { name: draw.title });
    if (!(await confirmAsk(title, t('mob.draw.deleteBody'), label, { destructive: true }))) return;
    // Leaves the page only when `send` reports success. Otherwise the page stays, with its footer
    // to show the error.
    if (send(() => deleteEntity('draw', draw.id))) onBack();
  }
  return <Button variant="danger-ghost" icon="trash" label={label} onPress={remove} />;
}
