/** A person's profile: who they are, and what the user can do about them. */

import { StyleSheet, View } from 'react-native';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import { type PersonProfile, profileOf, roleIn } from '#/model/chats/directChats';
import { usePresenceLabel } from '#/model/people/presence';
import type { ChatRow } from '#/model/records';
import { useSaveToPhone } from '#/people/discovery/useSaveToPhone';
import { AppText } from '#/ui/controls/AppText';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { ListRow } from '#/ui/layout/ListRow';
import { RowGroup } from '#/ui/layout/RowGroup';
import { copyWithToast } from '#/ui/overlays/copying';
import { space } from '#/ui/theme/tokens';
import { Bio, RoleChip, RoundButton, Top } from './profileParts';
import type { ProfileSheetProps } from './types';
import { type PersonActions, usePersonActions } from './usePersonActions';

/**
 * Gets the whole sheet's props, since `usePersonActions` and the parts below draw on them.
 */
export interface PersonBodyProps extends ProfileSheetProps {
  userId: UserId;
  /** The group or channel from which the profile was opened. */
  group?: ChatRow;
}

/**
 * Looks the person up by id, builds the actions once and hands both to `Buttons` and `Rows`, which
 * therefore share one running state and one error. Without `canAct` both are left out, but the bio
 * and the role in the group still show.
 */
export function PersonBody(props: PersonBodyProps) {
  const { userId, chats, group, onZoom } = props;
  const t = useT();
  const person = profileOf(userId, chats);
  const actions = usePersonActions(person, props);
  // Decides over the dot on the picture and the line of text together, so the two cannot disagree
  // about a blocked person or someone who is not a contact.
  const showsPresence = person.isContact && !actions.isBlocked;
  return (
    <>
      <Top subject={person} online={showsPresence && person.online} onZoom={onZoom}>
        {showsPresence && <Presence person={person} />}
        {!!person.username && <Username username={person.username} />}
      </Top>
      {actions.canAct && <Buttons {...props} person={person} actions={actions} />}
      <Bio text={person.bio} />
      {group && (
        <Card flush>
          <ListRow
            title={t('mob.profile.roleIn', { name: group.name })}
            right={<RoleChip role={roleIn(group, userId)} />}
          />
        </Card>
      )}
      {actions.canAct && <Rows {...props} person={person} actions={actions} />}
    </>
  );
}

/**
 * Shows nothing when the person is offline and there is no label for when they were last seen.
 */
function Presence({ person }: { person: PersonProfile }) {
  const t = useT();
  // Called even for someone online, because a hook may not depend on a condition.
  const lastSeen = usePresenceLabel(person);
  const text = person.online ? t('mob.chat.online') : lastSeen;
  return text ? <AppText tone={person.online ? 'success' : 'fg-2'}>{text}</AppText> : null;
}

function Username({ username }: { username: string }) {
  const t = useT();
  // The copied text includes the @, while the messages get the bare username.
  const copy = () => copyWithToast(`@${username}`, t('mob.profile.usernameCopied', { username }));
  return (
    <TextButton
      label={`@${username}`}
      accessibilityLabel={t('mob.profile.usernameCopy', { username })}
      onPress={copy}
    />
  );
}

/**
 * What `Buttons` and `Rows` receive: the props of the body plus what it worked out from them.
 */
type PartProps = PersonBodyProps & { person: PersonProfile; actions: PersonActions };

/**
 * `as const` keeps the literal types. `mode` serves as React key, as the name asked of `isRunning`
 * and as the argument of `call`.
 */
const CALLS = [
  { mode: 'voice', icon: 'phone', label: 'mob.profile.voice' },
  { mode: 'video', icon: 'video', label: 'mob.profile.video' },
] as const;

/**
 * Call buttons need `onCall`, and the mute button needs an existing direct chat. For a blocked
 * person the call buttons are dimmed but still run `actions.call`, and a note below explains the
 * state. The error of the actions is shown here and not in `Rows`, so it appears under the
 * buttons.
 */
function Buttons({ person: { chatId, muted }, actions, onCall }: PartProps) {
  // `isRunning` takes the name of an action, so the spinner appears on the button concerned and
  // the rest stay usable.
  const { isRunning, isBlocked } = actions;
  const t = useT();
  return (
    <>
      <View style={styles.buttons}>
        <RoundButton
          icon="chat"
          label={t('mob.profile.message')}
          busy={isRunning('message')}
          onPress={actions.message}
        />
        {onCall &&
          CALLS.map(({ mode, icon, label }) => (
            <RoundButton
              key={mode}
              icon={icon}
              label={t(label)}
              dim={isBlocked}
              busy={isRunning(mode)}
              onPress={() => actions.call(mode)}
            />
          ))}
        {!!chatId && (
          <RoundButton
            icon={muted ? 'bell' : 'bellOff'}
            label={t(muted ? 'mob.profile.unmute' : 'mob.profile.mute')}
            busy={isRunning('mute')}
            onPress={actions.toggleMute}
          />
        )}
      </View>
      {isBlocked && (
        <ErrorText role="status" style={styles.note}>
          {t('mob.profile.blockedNote')}
        </ErrorText>
      )}
      <ErrorText style={styles.note}>{actions.error}</ErrorText>
    </>
  );
}

/**
 * Lists the slower decisions: contact, phone, block and report. Once the person is a contact, the
 * add row turns into a plain statement without a press handler.
 */
function Rows({ person: { id, name, chatId }, actions, group, knownFor, onReport }: PartProps) {
  const { isRunning, isBlocked } = actions;
  const t = useT();
  // The row for saving appears only if the hook returns a handler.
  const save = useSaveToPhone(knownFor, id, name);
  // The conversation a report refers to. The direct chat comes first; without one, a profile
  // opened from group "g" reports with "g". With neither there is no id to send, so the report row
  // is left out.
  const conversationId = chatId ?? group?.id;
  return (
    <RowGroup>
      {actions.isInContacts ? (
        <ListRow icon="check" title={t('mob.profile.isContact')} />
      ) : (
        <ListRow
          icon="personPlus"
          tone="accent"
          title={t('mob.profile.addContact')}
          busy={isRunning('add')}
          onPress={actions.add}
        />
      )}
      {save && (
        <ListRow icon="contact" tone="accent" title={t('mob.profile.saveToPhone')} onPress={save} />
      )}
      <ListRow
        icon="block"
        tone={isBlocked ? 'accent' : 'danger'}
        title={t(isBlocked ? 'shared.block.undo' : 'shared.block.action')}
        busy={isRunning('block')}
        onPress={actions.toggleBlock}
      />
      {onReport && !!conversationId && (
        <ListRow
          icon="alert"
          tone="danger"
          title={t('shared.report.action')}
          onPress={() => onReport({ userId: id, name, conversationId })}
        />
      )}
    </RowGroup>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center' },
  note: { textAlign: 'center', paddingHorizontal: space.md },
});
