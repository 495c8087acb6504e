/** The three ways to add names to a draw: typed, all members, or from a file. */
import { useRef, useState } from 'react';
import { useT } from '#/i18n/t';
import { parseNames } from '#/spaces/core/draws/entrantNames';
import type { EntrantSource } from '#/spaces/core/types';
import { useSpaceHost } from '#/spaces/kit/spaceContexts';
import { Checkbox } from '#/ui/choices/Checkbox';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Stack } from '#/ui/layout/stacks';
import { addNames } from './entrants';
import { pickNames } from './pickNames';
import type { DrawView } from './types';

export interface AddNamesProps {
  view: DrawView;
  /** The screen owns the text, because leaving it asks before the text is lost. */
  typed: string;
  /**
   * Called with each change of the text, and with an empty text once typed names were added.
   */
  onTyped(text: string): void;
}

/**
 * Gives the three ways one common end, `add`, so that limit, masking and error are handled alike
 * for each source.
 */
function useAdding({ view, onTyped }: AddNamesProps, isMasked: boolean) {
  const t = useT();
  const members = useSpaceHost()?.members;
  const { setError } = view.action;
  // The draw can change while the file picker is open.
  const latest = useRef(view);
  // Set on each render, so that `add` sees the names present when the picker closes and not those
  // from when it opened. Otherwise `count` could be too low for the limit. `isMasked` isn't in the
  // ref: an import uses the checkbox as it was when the button was pressed.
  latest.current = view;

  function add(names: string[], source: EntrantSource) {
    const { send, draw, names: present } = latest.current;
    const count = present.length;
    const outcome = addNames(send, { drawId: draw.id, count, names, source, isMasked });
    // Any outcome but 'tooMany' also clears an older message.
    setError(outcome === 'tooMany' ? t('mob.draw.tooMany') : undefined);
    // Only typed names empty the field. Adding members or a file leaves a half-written list alone,
    // and so does a failed attempt.
    if (outcome === 'added' && source === 'typed') onTyped('');
  }

  function addMembers() {
    const names = (members ?? []).map(({ name }) => name);
    // Covers both a missing host and an empty member list, so that the press isn't left without an
    // answer.
    if (names.length > 0) add(names, 'members');
    else setError(t('mob.draw.addMembersNone'));
  }

  // The second handler catches only a failure of the picking itself, not an error thrown by `add`.
  const importFile = () =>
    pickNames().then(
      (names) => add(names, 'csv'),
      () => setError(t('mob.draw.importFailed')),
    );

  return { add, addMembers, importFile };
}

export function AddNames(props: AddNamesProps) {
  const { view, typed, onTyped } = props;
  const t = useT();
  const [isMasked, setMasked] = useState(false);
  const { add, addMembers, importFile } = useAdding(props, isMasked);
  // Parsed on each render, so the button is enabled only when the text yields at least one name,
  // not merely when it isn't empty.
  const names = parseNames(typed);
  // An edit also removes the last error, which was about the earlier text.
  const type = (text: string) => {
    onTyped(text);
    view.action.setError(undefined);
  };
  return (
    <Stack gap="sm">
      <Field
        multiline
        tall
        label={t('mob.draw.addPlaceholder')}
        value={typed}
        onChangeText={type}
      />
      <Checkbox label={t('mob.draw.mask')} checked={isMasked} onChange={setMasked} />
      {isMasked && <Muted>{t('mob.draw.maskHelp')}</Muted>}
      <Button
        label={t('mob.draw.add')}
        disabled={names.length === 0}
        onPress={() => add(names, 'typed')}
      />
      <ButtonRow>
        <Button variant="secondary" label={t('mob.draw.addMembers')} onPress={addMembers} />
        <Button variant="secondary" label={t('mob.draw.importFile')} onPress={importFile} />
      </ButtonRow>
    </Stack>
  );
}
