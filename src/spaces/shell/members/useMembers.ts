/** The member list of a space and the changes to it. One change runs at a time. */
import { useEffect, useRef } from 'react';
import { ApiError } from '#/base/errors';
import type { UserId } from '#/base/ids';
import { t } from '#/i18n/t';
import type { ChatRow, SpaceRole } from '#/model/records';
import type { SpaceMember, SpaceRoster } from '#/net/records';
import { failureText } from '#/spaces/kit/failureText';
import { askToLeave } from '#/spaces/shell/confirmations';
import type { SpaceActions } from '#/spaces/shell/types';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useAction } from '#/ui/state/useAction';
import { useLoad } from '#/ui/state/useLoad';

/**
 * Loads the roster of a space and returns it with functions that change it. They all go through
 * one run from useAction, and so share one busy flag and one error. Changes to members reload the
 * roster when they succeed, while leaving does not. Removing, transferring and leaving ask first
 * and send nothing if the answer is no.
 */
const DESTRUCTIVE = { destructive: true };

export const shownName = ({ name }: { name: string }) => name || t('mob.contacts.fallbackName');

function addFailedText(error: unknown): string {
  // These two codes are taken to be about the person being added. A failure that is no ApiError,
  // or has another code, gets the general text.
  const isAboutPerson =
    error instanceof ApiError && ['blocked', 'invalid_request'].includes(error.code);
  return isAboutPerson ? t('shared.space.err.cannotAdd') : failureText(error);
}

function askToRemove(member: SpaceMember) {
  const body = member.groupRole
    ? 'mob.space.members.removeLinkedBody'
    : 'mob.space.members.removeBody';
  return confirmAsk(
    t('mob.space.members.removeTitle'),
    t(body, { name: shownName(member) }),
    t('mob.space.members.remove'),
    DESTRUCTIVE,
  );
}

function askToTransfer(member: SpaceMember, space: string) {
  const name = shownName(member);
  return confirmAsk(
    t('mob.space.members.transferTitle', { name }),
    t('mob.space.members.transferBody', { name, space }),
    t('mob.space.members.transfer'),
    DESTRUCTIVE,
  );
}

export type Members = ReturnType<typeof useMembers>;

export function useMembers(chat: ChatRow, actions: SpaceActions, read: () => Promise<SpaceRoster>) {
  const roster = useLoad(read, [chat.id]);
  // The ids are joined into text because effects compare arrays by identity. A new array with the
  // same ids in the same order gives the same key, such as "a,b", and causes no reload.
  const memberKey = chat.memberIds.join();
  const loadedKey = useRef(memberKey);
  useEffect(() => {
    // The ref starts at the first key, so mounting does not load a second time.
    if (loadedKey.current !== memberKey) void roster.reload();
    loadedKey.current = memberKey;
  }, [memberKey, roster.reload]);

  const { run, busy, error, setError } = useAction();
  /** Resolves to whether the change was made. */
  const change = (request: () => Promise<unknown>, errorText = failureText) =>
    run(request, { onDone: roster.reload, errorText });

  return {
    roster,
    busy,
    error,
    setError,
    add: (userIds: UserId[], role: SpaceRole) =>
      change(() => actions.addMembers(userIds, role), addFailedText),
    setRole: (userId: UserId, role: SpaceRole) => change(() => actions.setRole(userId, role)),
    followGroup: (userId: UserId) => change(() => actions.followGroup(userId)),
    remove: async (member: SpaceMember) =>
      (await askToRemove(member)) && change(() => actions.removeMember(member.userId)),
    // A transfer is the ordinary role request with the role of owner. Nothing is sent here about
    // the former owner's own role.
    transfer: async (member: SpaceMember) =>
      (await askToTransfer(member, chat.name)) &&
      change(() => actions.setRole(member.userId, 'owner')),
    /** When this succeeds, the space and this sheet close. */
    leave: async () => (await askToLeave(chat)) && run(actions.leave, { errorText: failureText }),
  };
}
