/** The rows of the contacts tab. Pressing a row opens the chat, and its picture the profile. */

import { memo, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import { hueOf } from '#/model/people/hue';
import { personName } from '#/model/people/people';
import { presenceLabel } from '#/model/people/presence';
import type { ChatRow } from '#/model/records';
import type { ContactsScreenProps } from '#/people/types';
import { AppText } from '#/ui/controls/AppText';
import { menuPress } from '#/ui/controls/menuPress';
import { Spinner } from '#/ui/controls/Spinner';
import { Tap } from '#/ui/controls/Tap';
import { AVATAR_SIZE, rowStyles, useRowHeight } from '#/ui/frame/listLayout';
import { Avatar, type AvatarProps } from '#/ui/pictures/Avatar';
import { space } from '#/ui/theme/tokens';
import type { MatchedPerson } from './contactSections';

export interface ContactRowProps extends Pick<ContactsScreenProps, 'onOpen' | 'onProfile'> {
  /** The direct chat with the person. */
  chat: ChatRow;
}

/**
 * The memo compares props by identity, so a changed parent skips this row only while chat, onOpen
 * and onProfile are the same objects as before. A callback created anew on each render of the list
 * would make it useless.
 */
export const ContactRow = memo(function ContactRow({ chat, onOpen, onProfile }: ContactRowProps) {
  const t = useT();
  // Being online wins over the text of presenceLabel. When neither gives any text, the label is
  // the bare name, since filter(Boolean) drops the empty part and with it the comma.
  const presence = chat.online ? t('mob.chat.online') : presenceLabel(chat);
  // The first member stands for the other person. With an empty member list the row gets no
  // onProfile, so its picture can't be pressed, but the chat still opens.
  const userId = chat.memberIds[0];
  return (
    <Row
      person={chat}
      line={presence}
      label={[chat.name, presence].filter(Boolean).join(', ')}
      onPress={() => onOpen(chat.id)}
      onProfile={onProfile && userId ? () => onProfile(userId) : undefined}
    />
  );
});

export interface MatchedRowProps
  extends Omit<MatchedPerson, 'id'>,
    Pick<ContactsScreenProps, 'onProfile'> {
  /** The person whose chat is being opened. All rows are disabled meanwhile. */
  openingId?: string;
  /**
   * Takes the person's id, not a chat id, because the chat is created only after the press.
   */
  onChat(userId: UserId): void;
}

/** Somebody from the address book who has an account, but no chat with the user yet. */
export function MatchedRow({ user, photo, openingId, onChat, onProfile }: MatchedRowProps) {
  const t = useT();
  // There is no chat row to take a hue from, so it is derived from the id and doesn't change with
  // the name.
  const { id, username } = user;
  const name = personName(user.name);
  const action = t('mob.contacts.chat');
  // While openingId is 'b', the rows of 'a' and 'b' are both disabled, but only 'b' shows the
  // spinner instead of the action text. Without a username the second line is left out.
  return (
    <Row
      person={{ name, hue: hueOf(id), photo }}
      line={username && `@${username}`}
      label={`${name}, ${action}`}
      disabled={openingId !== undefined}
      onPress={() => onChat(id)}
      onProfile={onProfile && (() => onProfile(id, user))}
    >
      {openingId === id ? (
        <Spinner size={18} />
      ) : (
        <AppText weight="600" tone="accent">
          {action}
        </AppText>
      )}
    </Row>
  );
}

interface RowProps {
  person: Pick<AvatarProps, 'name' | 'hue' | 'photo' | 'online'>;
  /**
   * Tested with !! before it is shown, because React Native doesn't accept a bare string, even an
   * empty one, outside a text element.
   */
  line?: string;
  label: string;
  disabled?: boolean;
  onPress(): void;
  /**
   * Also runs as the accessibility action, which passes an event. The callers wrap it in a
   * function without parameters, so that the event isn't taken for a user id. The action's name
   * isn't checked, as 'profile' is the only one offered; a second action would need that check.
   */
  onProfile?(): void;
  /** At the end of the row. */
  children?: ReactNode;
}

/**
 * The picture is a button within a button, so it is hidden from screen readers and the tab order,
 * and the profile is offered there as an action of the row instead. onPress stands after the
 * spread of menuPress, so that the row's own press wins.
 */
function Row({ person, line, label, disabled, onPress, onProfile, children }: RowProps) {
  // A contact passes its whole chat as the person, so its line turns to the success tone while
  // online. A matched person carries no online value and keeps the plain tone.
  const { name, hue, photo, online } = person;
  const t = useT();
  // A minimum and not a fixed height, so that the row can grow with its text.
  const minHeight = useRowHeight();
  const picture = <Avatar name={name} hue={hue} size={AVATAR_SIZE} photo={photo} online={online} />;
  return (
    <Tap
      role="button"
      aria-label={label}
      aria-disabled={disabled}
      disabled={disabled}
      accessibilityActions={onProfile && [{ name: 'profile', label: t('mob.profile.view') }]}
      onAccessibilityAction={onProfile}
      {...menuPress(onProfile)}
      onPress={onPress}
      style={[rowStyles.row, { minHeight, paddingVertical: space.sm }]}
    >
      {onProfile ? (
        <Tap accessible={false} tabIndex={-1} feedback="none" onPress={onProfile}>
          {picture}
        </Tap>
      ) : (
        picture
      )}
      <View style={rowStyles.texts}>
        <AppText size="lead" weight="600" style={styles.name}>
          {name}
        </AppText>
        {!!line && <AppText tone={online ? 'success' : 'fg-2'}>{line}</AppText>}
      </View>
      {children}
    </Tap>
  );
}

const styles = StyleSheet.create({
  // A right-to-left name lines up with the others.
  name: { textAlign: 'left' },
});
