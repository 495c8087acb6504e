/**
 * The settings of a direct chat, a group or a channel. The sheet shows the chat's row and changes
 * nothing by itself: a saved change appears when the next sync brings the new row.
 */
import { useLayoutEffect, useState } from 'react';
import { useStore } from '#/base/store';
import { useT } from '#/i18n/t';
import type { ChatRow } from '#/model/records';
import { RevealBody, useReveal } from '#/ui/frame/reveal';
import { afterSheet } from '#/ui/overlays/MessageSheet';
import { Sheet } from '#/ui/overlays/Sheet';
import { AddMember, MemberList } from './members/MemberList';
import { MainPage } from './sheet/MainPage';
import { createSettingsState, type SettingsView } from './sheet/settingsState';
import type { ChatSettingsHandlers } from './types';

export interface ChatSettingsSheetProps {
  chat: ChatRow;
  settings: ChatSettingsHandlers;
  visible: boolean;
  onClose(): void;
  startAtMembers?: boolean;
}

export function ChatSettingsSheet(props: ChatSettingsSheetProps) {
  const { chat, settings, visible, onClose, startAtMembers } = props;
  const t = useT();
  // The initializer runs once, so the store and its operations stay the same for as long as the
  // sheet is mounted. The effects below rely on that: a new update on each render would set the
  // page back every time.
  const [{ store, mount, ...operations }] = useState(createSettingsState);
  const { update } = operations;
  const state = useStore(store);
  const reveal = useReveal();
  useLayoutEffect(mount, [mount]);
  // Each opening starts at its first page, whatever page was left before. A layout effect does
  // this before the screen is painted, so the old page doesn't flash up.
  useLayoutEffect(() => {
    if (visible) update({ page: startAtMembers ? 'members' : 'main' });
  }, [visible, startAtMembers, update]);

  // Returns a handler. It closes the sheet first and leaves the step to afterSheet.
  const closeThen = (step: () => void) => () => {
    onClose();
    afterSheet(step);
  };
  const busy = state.running > 0;
  const view: SettingsView = { chat, settings, state, busy, reveal, closeThen, ...operations };
  // Without member settings the main page shows, whatever page the state names.
  const members = state.page === 'main' ? undefined : settings.members;
  // Someone who stops being an admin while adding falls back to the member list.
  const isAdding = !!members && state.page === 'addMember' && settings.isAdmin;
  // A sheet opened at the members has no way back from the list, but "add" still leads back to it.
  const canGoBack = isAdding || (!!members && !startAtMembers);
  const title = isAdding
    ? 'mob.group.add'
    : members
      ? 'mob.group.membersSettings'
      : 'mob.sheet.title';
  return (
    <Sheet
      list
      visible={visible}
      title={t(title)}
      closeLabel={t('mob.sheet.closeLabel')}
      height={isAdding ? '80%' : undefined}
      onClose={onClose}
      onBack={canGoBack ? () => update({ page: isAdding ? 'members' : 'main' }) : undefined}
    >
      {!members ? (
        <RevealBody reveal={reveal}>
          <MainPage view={view} />
        </RevealBody>
      ) : isAdding ? (
        <AddMember view={view} members={members} />
      ) : (
        <MemberList view={view} />
      )}
    </Sheet>
  );
}
