/** The state of a group's spaces sheet: the linked spaces, the current step, linking and unlinking. */
import { useEffect, useRef, useState } from 'react';
import type { ChatId } from '#/base/ids';
import { t } from '#/i18n/t';
import type { ChatRow, SpaceType } from '#/model/records';
import type { GroupSpace } from '#/net/records';
import { defaultMemberRole } from '#/spaces/core/members/groupLinks';
import { linkErrorText } from '#/spaces/core/spaceTexts';
import { askToUnlink } from '#/spaces/shell/confirmations';
import { createFailedText } from '#/spaces/shell/create/NewSpaceSheet';
import type { GroupSpacesActions, MemberRole } from '#/spaces/shell/types';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';

/** A space to link. Without `spaceId` it has to be created first. */
export interface LinkTarget {
  title: string;
  type: SpaceType;
  spaceId?: ChatId;
}

/**
 * Only the confirm step carries a target, so the target can be read only after the name has been
 * checked.
 */
type Step = { name: 'list' | 'pick' | 'new' } | { name: 'confirm'; target: LinkTarget };

export type GroupLinks = ReturnType<typeof useGroupLinks>;

export function useGroupLinks(group: ChatRow, actions: GroupSpacesActions) {
  const linked = useLoad(() => actions.list(group.id), [group.id]);
  // Starts at the current revision, because useLoad already does the first load.
  const loadedRev = useRef(group.rev);
  useEffect(() => {
    // The effect also runs when only the reload function changes, and this comparison keeps that
    // from loading again. The ref must be set after it, or the two would always be equal.
    if (loadedRev.current !== group.rev) void linked.reload();
    loadedRev.current = group.rev;
  }, [group.rev, linked.reload]);

  const [step, setStep] = useState<Step>({ name: 'list' });
  const [name, setName] = useState('');
  const [type, setType] = useState<SpaceType>('notes');
  const [role, setRole] = useState<MemberRole>('editor');
  const { run, busy, error, setError } = useAction();

  function goTo(next: Step) {
    // The role is set anew for each target, so a choice made for an earlier space is not carried
    // over.
    if (next.name === 'confirm') setRole(defaultMemberRole(next.target.type));
    setError();
    setStep(next);
  }

  function finish(target: LinkTarget) {
    // This copy changes when creating succeeds, and errorText reads it afterwards to tell which of
    // the two requests failed.
    let { spaceId } = target;
    async function createAndLink() {
      if (!spaceId) {
        spaceId = await actions.create(target.title, target.type);
        // From now on a second press only links, and never creates another space.
        const created: Step = { name: 'confirm', target: { ...target, spaceId } };
        // The step is replaced only if this same target is still shown. Somebody who went back or
        // chose another space in the meantime is not pulled here again.
        setStep((now) => (now.name === 'confirm' && now.target === target ? created : now));
      }
      await actions.link(spaceId, group.id, role);
    }
    function errorText(reason: unknown) {
      // No id means that creating failed. An id that was in the target from the start means that
      // only linking was tried. Otherwise the space now exists without its link, and the text says
      // both.
      if (!spaceId) return createFailedText(reason);
      const why = linkErrorText(reason);
      if (target.spaceId) return why;
      return t('shared.space.link.createdNotLinked', { name: target.title, why });
    }
    function onDone() {
      // The typed name is cleared only after success, so a failed attempt keeps it.
      setStep({ name: 'list' });
      setName('');
      void linked.reload();
    }
    return run(createAndLink, { onDone, errorText });
  }

  async function unlink({ id, title }: GroupSpace) {
    if (!(await askToUnlink(title))) return;
    await run(() => actions.unlink(id, group.id), {
      onDone: linked.reload,
      errorText: linkErrorText,
    });
  }

  const draft = { name, setName, type, setType, role, setRole };
  return { ...draft, linked, step, goTo, finish, unlink, busy, error };
}
