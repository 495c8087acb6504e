/**
 * The header menu of a space and the sheets that it leads to, one at a time. A sheet is mounted
 * only while it is open, so each opening starts afresh and a late answer can't close a newer one.
 */
import type { ChatId } from '#/base/ids';
import { useT } from '#/i18n/t';
import { canManageSpaceMembers } from '#/spaces/core/members/roles';
import { linkErrorText } from '#/spaces/core/spaceTexts';
import type { SpaceMenuItem } from '#/spaces/kit/types';
import type { IconName } from '#/ui/controls/Icon';
import { afterSheet, MessageSheet, type SheetAction } from '#/ui/overlays/MessageSheet';
import { alertFailure, askToUnlink, exitAction } from './confirmations';
import { LinkToGroupSheet } from './links/LinkToGroupSheet';
import { MembersSheet } from './members/MembersSheet';
import { hasWebhook, LedgerWebhookSheet, modulesKey, SpaceModulesSheet } from './moduleSheets';
import { RenameSheet } from './RenameSheet';
import { SpaceInfoSheet } from './SpaceInfoSheet';
import type { SpaceScreenProps } from './types';
import type { Roster } from './useRoster';

/**
 * Mounts the sheet that the current name selects and turns its choices into calls on the space's
 * actions and roster. To lead from one sheet to another, the name is first cleared and the next
 * one is set through afterSheet, so two are never asked for together. The menu differs from the
 * rest: it stays in the tree and is shown or hidden by a flag. Until the roster has members, the
 * sheets that need them get an empty list.
 */
export type SheetName = 'menu' | 'info' | 'members' | 'rename' | 'link' | 'modules' | 'webhook';

/** The time for the info sheet to fade out; a dialog that opens sooner can end up below it. */
const AFTER_FADE_MS = 320;

export interface SpaceSheetsProps extends SpaceScreenProps {
  roster: Roster;
  bodyItems?: readonly SpaceMenuItem[];
  sheet?: SheetName;
  onSheet(name: SheetName | undefined): void;
}

export function SpaceSheets(props: SpaceSheetsProps) {
  const { chat, meId, actions, roster, sheet, onSheet } = props;
  const onClose = () => onSheet(undefined);

  // Lives here and not in the info sheet, because that sheet is already closed when the question
  // appears. The link leaves the roster only after the request has succeeded, so a refusal or a
  // failure leaves the list as it was. The second argument of then handles a failed request only,
  // not an error thrown by dropLink.
  async function unlink(groupId: ChatId, title: string) {
    if (!(await askToUnlink(title))) return;
    await actions.unlink(groupId).then(
      () => roster.dropLink(groupId),
      (error) => alertFailure(error, linkErrorText(error)),
    );
  }

  return (
    <>
      <SpaceMenu {...props} />
      {sheet === 'info' && (
        <SpaceInfoSheet
          chat={chat}
          links={roster.links}
          onClose={onClose}
          onOpen={(name) => {
            // This order is needed: onClose sets the name to undefined, so calling it after
            // onSheet(name) would close the new sheet again.
            onClose();
            afterSheet(() => onSheet(name));
          }}
          onUnlink={(groupId, title) => {
            // The question is a dialog and no sheet of this component, so it waits for a fixed
            // time instead of going through afterSheet.
            onClose();
            setTimeout(() => void unlink(groupId, title), AFTER_FADE_MS);
          }}
        />
      )}
      {sheet === 'members' && (
        <MembersSheet
          {...props}
          readRoster={roster.readAll}
          latest={roster.members ?? []}
          onClose={onClose}
        />
      )}
      {sheet === 'link' && (
        <LinkToGroupSheet
          space={chat}
          chats={props.chats}
          links={roster.links}
          onLink={(groupId, role) => actions.link(groupId, role).then(roster.reloadLinks)}
          onClose={onClose}
        />
      )}
      {sheet === 'modules' && (
        <SpaceModulesSheet {...{ chat, meId, onClose }} members={roster.members ?? []} />
      )}
      {sheet === 'webhook' && hasWebhook(chat) && (
        <LedgerWebhookSheet spaceId={chat.id} {...{ meId, onClose }} />
      )}
      {sheet === 'rename' && (
        <RenameSheet name={chat.name} onSave={actions.rename} onClose={onClose} />
      )}
    </>
  );
}

function SpaceMenu({ chat, actions, bodyItems = [], sheet, onSheet }: SpaceSheetsProps) {
  const t = useT();
  // Group 0 keeps these entries apart from the exit entry, which has group 1. The action runs
  // through afterSheet, because most of them open another sheet while the menu is still closing.
  const entry = (label: string, icon: IconName | undefined, run: () => void): SheetAction => ({
    label,
    icon,
    group: 0,
    onPress: () => afterSheet(run),
  });
  // Entries that don't apply are false and are filtered out below. Those of the body keep their
  // own order and stand after the members entry.
  const entries = [
    canManageSpaceMembers(chat.role) &&
      entry(t('mob.space.rename'), 'edit', () => onSheet('rename')),
    entry(t('mob.space.members.title'), 'people', () => onSheet('members')),
    ...bodyItems.map(({ label, icon, onPress }) => entry(label, icon, onPress)),
    hasWebhook(chat) && entry(t('shared.ledgerWebhook.title'), 'code', () => onSheet('webhook')),
    entry(t(modulesKey(chat)), 'grid', () => onSheet('modules')),
    exitAction(chat, actions),
  ];
  return (
    <MessageSheet
      visible={sheet === 'menu'}
      title={chat.name}
      closeLabel={t('mob.space.menu')}
      showReactions={false}
      actions={entries.filter((action) => action !== false)}
      onClose={() => onSheet(undefined)}
    />
  );
}
