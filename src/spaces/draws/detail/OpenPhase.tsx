/** A draw before its lock. The owner sets it up; everybody sees the names. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { excludable } from '#/spaces/core/draws/drawQueries';
import { updateDraw } from '#/spaces/core/ops/builders';
import { WinnersStepper } from '#/spaces/draws/WinnersStepper';
import { useSpaceHost } from '#/spaces/kit/spaceContexts';
import { Checkbox } from '#/ui/choices/Checkbox';
import { OptionList } from '#/ui/choices/OptionList';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Heading, Muted } from '#/ui/controls/texts';
import { Notice } from '#/ui/feedback/Notice';
import { Card } from '#/ui/layout/Card';
import { Stack } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useAskDiscard } from '#/ui/state/discardGuard';
import { AddNames, type AddNamesProps } from './AddNames';
import { EntrantLists } from './EntrantLists';
import { lockWithSeed } from './seeds';
import type { DrawView } from './types';

/**
 * Splits a draw with open names by `isOwner`: the owner gets the winner count, the exclusions, the
 * name entry and the lock controls, other members a waiting notice, and both get the entrant
 * lists. Edits go out as operations through `send`, and the blocks read the current values back
 * from `view` instead of keeping copies. The text in `typed` goes to `AddNames` and also to
 * `LockControls`, which must ask about it before a lock. Locking passes the discard question, then
 * the confirmation, and then runs `lockWithSeed` inside the shared `action`.
 */
export function OpenPhase(props: AddNamesProps) {
  const { view } = props;
  const { draw, send, isOwner } = view;
  const t = useT();
  return (
    <>
      {isOwner ? (
        <>
          <WinnersStepper
            value={draw.winners}
            onChange={(winners) => send(() => updateDraw(draw.id, { winners }))}
          />
          <Exclusions {...view} />
          <AddNames {...props} />
        </>
      ) : (
        <Notice icon="clock">{t('mob.draw.openWaiting', { name: view.creatorName })}</Notice>
      )}
      <EntrantLists {...view} />
      {isOwner && <LockControls view={view} typed={props.typed} />}
    </>
  );
}

function Exclusions({ state, draw, send }: DrawView) {
  const t = useT();
  const earlier = excludable(state, draw);
  const chosen = draw.excludes ?? [];
  const change = (id: string, isOn: boolean) => {
    // The operation carries the whole new list, not the difference: with a and b chosen, unticking
    // a sends only b. A draw without `excludes` counts as an empty list, so the first tick sends
    // one id.
    const excludes = isOn ? [...chosen, id] : chosen.filter((other) => other !== id);
    send(() => updateDraw(draw.id, { excludes }));
  };
  return (
    <Stack gap="xxs">
      <Heading size="small">{t('mob.draw.excludeTitle')}</Heading>
      {earlier.length === 0 && <Muted>{t('mob.draw.excludeNone')}</Muted>}
      {earlier.map(({ id, title }) => (
        <Checkbox
          key={id}
          label={title}
          checked={chosen.includes(id)}
          onChange={(isOn) => change(id, isOn)}
        />
      ))}
    </Stack>
  );
}

function LockControls({ view, typed }: Pick<AddNamesProps, 'view' | 'typed'>) {
  const { draw, names, pool, action } = view;
  const t = useT();
  const store = useSpaceHost()?.store;
  // The mode is local until the lock carries it, so leaving the screen resets it to waiting.
  const [solo, setSolo] = useState(false);
  const askDiscard = useAskDiscard();
  // Measured against `pool`, not `names`: 5 names of which 2 are excluded leave 3, so 3 winners
  // can be locked and 4 can't.
  const isTooFew = draw.winners > pool.length;
  // When exclusions have shrunk the pool, the message has to say so, because the name count alone
  // would look sufficient.
  const tooFewKey = pool.length < names.length ? 'mob.draw.tooFewPool' : 'mob.draw.tooFew';
  const modes = [
    { value: false, label: t('mob.draw.modeWait'), sub: t('mob.draw.modeWaitHelp') },
    { value: true, label: t('mob.draw.modeSolo'), sub: t('mob.draw.modeSoloHelp') },
  ];

  // A declined confirmation returns before anything is stored or sent. The text counts `names`,
  // since the full list is what gets locked, including people whom an exclusion keeps from
  // winning.
  async function askLock() {
    const mode = t(solo ? 'mob.draw.modeSolo' : 'mob.draw.modeWait');
    const body = t('mob.draw.lockConfirmBody', { n: names.length, w: draw.winners, mode });
    const title = t('mob.draw.lockConfirmTitle');
    if (!(await confirmAsk(title, body, t('mob.draw.lock'), { destructive: true }))) return;
    await action.run(() => lockWithSeed({ ...view, store }, names, solo), {
      errorText: () => t('mob.draw.failed'),
    });
  }

  // With no names the error stays hidden, but one winner against a pool of 0 still disables the
  // button.
  return (
    <Stack>
      {names.length > 0 && isTooFew && <ErrorText>{t(tooFewKey)}</ErrorText>}
      <Muted>{t('mob.draw.lockHelp')}</Muted>
      <Card flush>
        <OptionList options={modes} value={solo} onChange={setSolo} />
      </Card>
      <Button
        icon="lock"
        label={t('mob.draw.lock')}
        busy={action.busy}
        disabled={isTooFew}
        // Nobody can be added after the lock, so typed names would be lost.
        onPress={() => void askDiscard(typed.trim() !== '', () => void askLock())}
      />
    </Stack>
  );
}
