/** The menu of the contacts tab and its button. */
import { useState } from 'react';
import { t } from '#/i18n/t';
import { createActions } from '#/people/create/createActions';
import type { ContactDiscovery } from '#/people/discovery/contactDiscovery';
import { pickContactText, startMatching, stopMatching } from '#/people/discovery/discoveryDialogs';
import { hasAddressBook } from '#/people/discovery/phoneContacts';
import type { ContactsScreenProps } from '#/people/types';
import { IconButton } from '#/ui/controls/IconButton';
import { MessageSheet, type SheetAction } from '#/ui/overlays/MessageSheet';

export interface ContactsMenuProps extends ContactsScreenProps {
  /** Gets the number or address of the phone contact that the user picked. */
  onPicked(text: string): void;
}

/**
 * The actions are built on each render, so their labels follow the matching while the sheet is
 * open. Losing the connection disables the button, but doesn't by itself reset isOpen.
 */
export function ContactsMenu(props: ContactsMenuProps) {
  const { live, discovery, onPicked } = props;
  const [isOpen, setOpen] = useState(false);
  // The entries of this tab come first, in group 0, and the shared create entries follow in group
  // 1. An entry whose feature or handler is missing is left out, not disabled.
  const actions = [
    ...(hasAddressBook ? [pickAction(onPicked)] : []),
    ...(discovery ? matchActions(discovery) : []),
    ...createActions(props, 1),
  ];
  return (
    <>
      <IconButton
        icon="moreVertical"
        label={t('mob.contacts.menu')}
        disabled={!live}
        onPress={() => setOpen(true)}
      />
      <MessageSheet
        visible={isOpen}
        onClose={() => setOpen(false)}
        actions={actions}
        showReactions={false}
        title={t('mob.contacts.title')}
        closeLabel={t('mob.contacts.menuClose')}
      />
    </>
  );
}

const pickAction = (onPicked: (text: string) => void): SheetAction => ({
  label: t('mob.contacts.menuPick'),
  icon: 'contact',
  group: 0,
  async onPress() {
    // Without a text nothing is passed on, so the search field keeps what an earlier pick had put
    // there.
    const text = await pickContactText({ offerSettings: true });
    if (text) onPicked(text);
  },
});

/**
 * Stopping is offered as soon as a result exists, even one with no people in it, since matched is
 * then an object with an empty list and not undefined.
 */
function matchActions(discovery: ContactDiscovery): SheetAction[] {
  const { busy, matched } = discovery;
  // Being busy takes precedence in the label only. During a first matching the entry reads as
  // matching but keeps the personPlus icon; during a repeated one it has the refresh icon.
  const idleLabel = matched ? 'mob.contacts.menuSyncAgain' : 'mob.contacts.menuSync';
  const match: SheetAction = {
    label: t(busy ? 'mob.contacts.matching' : idleLabel),
    icon: matched ? 'refresh' : 'personPlus',
    group: 0,
    onPress: () => void startMatching(discovery),
  };
  const stop: SheetAction = {
    label: t('mob.contacts.menuSyncOff'),
    icon: 'trash',
    danger: true,
    group: 0,
    onPress: () => void stopMatching(discovery),
  };
  return matched ? [match, stop] : [match];
}
