/** Turns end-to-end encryption on, for good. After that it offers the safety numbers. */
import { StyleSheet } from 'react-native';
import type { UserId } from '#/base/ids';
import type { SettingsView } from '#/chatSettings/sheet/settingsState';
import type { EncryptionHandlers } from '#/chatSettings/types';
import type { ChangedKey } from '#/crypto/types';
import { useT } from '#/i18n/t';
import { nameOf } from '#/model/people/people';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { TextButton } from '#/ui/controls/TextButton';
import { Muted } from '#/ui/controls/texts';
import { RevealBlock } from '#/ui/frame/reveal';
import { Row } from '#/ui/layout/stacks';
import { space } from '#/ui/theme/tokens';
import { enableEncryption } from './privacyChanges';
import { SafetyResult } from './SafetyResult';
import { Topic } from './Topic';

/**
 * Stands in for a member id in a direct chat, both as the key of the stored safety result and as
 * the id of the block to reveal.
 */
const PEER = 'peer';
/**
 * Id of the explanation below the group's list. It shares the reveal ids with the members, so it
 * must differ from every member id.
 */
const HINT = '#hint';

interface Props {
  view: SettingsView;
  e2ee: EncryptionHandlers;
}

/**
 * Shows one of three things: the safety check once encryption is on, an explanation alone for a
 * group member who isn't an admin, or otherwise the button that turns encryption on. No branch
 * offers to turn it off again.
 */
export function Encryption({ view, e2ee }: Props) {
  const t = useT();
  const { chat, settings, busy } = view;
  const title = t('mob.sheet.e2ee');
  const isGroup = chat.type === 'group';
  if (chat.e2ee) {
    // Both components take the same props, so only the choice between them depends on the chat
    // type.
    const Safety = isGroup ? GroupSafety : PeerSafety;
    return (
      <Topic title={title} help={t(isGroup ? 'shared.groupE2ee.onBody' : 'shared.e2ee.onBody')}>
        <Safety view={view} e2ee={e2ee} />
      </Topic>
    );
  }
  if (isGroup && !settings.isAdmin)
    return <Topic title={title} help={t('shared.groupE2ee.offBodyMember')} />;
  // Reached by direct chats and group admins. Where encryption isn't available the button stays
  // visible but disabled, and its label says why.
  return (
    <Topic title={title} help={t(isGroup ? 'shared.groupE2ee.offBody' : 'mob.sheet.e2eeOffHelp')}>
      <Button
        icon="lock"
        label={t(e2ee.available ? 'mob.sheet.enable' : 'mob.sheet.e2eeUnavailable')}
        disabled={busy || !e2ee.available}
        onPress={() => enableEncryption(view, e2ee)}
      />
    </Topic>
  );
}

/** The safety check of one group member, or without `memberId` of a direct chat's other person. */
function safetyOf({ view, e2ee }: Props, memberId?: UserId) {
  // The key files the result, while e2ee.safety below gets memberId itself, which is undefined for
  // a direct chat.
  const key = memberId ?? PEER;
  async function check() {
    await view.checkSafety(key, () => e2ee.safety(memberId));
    // Asked for only once the check has succeeded, since the result has no place on the page
    // before that. For a group member the hint below the list is passed along too; a direct chat
    // has no such hint.
    view.reveal.ask(key, memberId && HINT);
  }
  // Checks again after accepting, so that the stored "changed" result is replaced by a fresh one.
  // If either step throws, the error travels on to the accept button in SafetyResult, which
  // reports it and ends its busy state.
  async function accept(changed: ChangedKey[]) {
    await e2ee.accept(changed);
    await check();
  }
  // Before the first check there is no entry for the key, and spreading undefined adds nothing:
  // result and isChecking are then simply undefined.
  return { ...view.state.safety.get(key), check, accept };
}

/**
 * The check goes through run and the button follows the view's busy flag. In a group, each
 * member's row follows its own isChecking instead.
 */
function PeerSafety(props: Props) {
  const t = useT();
  const { busy, run, reveal } = props.view;
  const { result, check, accept } = safetyOf(props);
  return (
    <>
      <Button
        variant="secondary"
        icon="shieldCheck"
        label={t(busy ? 'mob.sheet.checking' : 'mob.sheet.viewSafety')}
        disabled={busy}
        onPress={() => run(check)}
      />
      {result && (
        <RevealBlock reveal={reveal} id={PEER}>
          <SafetyResult view={result} onAccept={accept} />
        </RevealBlock>
      )}
    </>
  );
}

/**
 * Folds out one row per member, with a shared hint below them. Rows exist only while the list is
 * open, so the results are read from the view's state and not held in the rows.
 */
function GroupSafety(props: Props) {
  const t = useT();
  const { chat, state, reveal, update } = props.view;
  return (
    <>
      <Button
        variant="secondary"
        icon={state.isSafetyListOpen ? 'chevronUp' : 'shieldCheck'}
        label={t('shared.groupE2ee.safetyAll')}
        onPress={() => update({ isSafetyListOpen: !state.isSafetyListOpen })}
      />
      {state.isSafetyListOpen && (
        <>
          {chat.memberIds.map((id) => (
            <MemberSafety key={id} {...props} memberId={id} />
          ))}
          <RevealBlock reveal={reveal} id={HINT}>
            <Muted>{t('shared.groupE2ee.safetyHint')}</Muted>
          </RevealBlock>
        </>
      )}
    </>
  );
}

/**
 * Only this member's button is disabled during the check; the other rows remain usable. The spoken
 * label adds the name, because the visible one is the same in every row.
 */
function MemberSafety({ memberId, ...props }: Props & { memberId: UserId }) {
  const t = useT();
  const { result, isChecking, check, accept } = safetyOf(props, memberId);
  const name = nameOf(memberId);
  const label = t(isChecking ? 'mob.sheet.checking' : 'mob.sheet.viewSafety');
  return (
    <RevealBlock reveal={props.view.reveal} id={memberId}>
      <Row wrap gap="xxs">
        <AppText weight="600" numberOfLines={1} style={styles.name}>
          {name}
        </AppText>
        <TextButton
          size="small"
          label={label}
          accessibilityLabel={`${label}: ${name}`}
          busy={isChecking}
          disabled={isChecking}
          onPress={check}
          style={styles.link}
        />
      </Row>
      {result && <SafetyResult compact view={result} onAccept={accept} />}
    </RevealBlock>
  );
}

const styles = StyleSheet.create({
  // The button moves below a long name: the user must be able to read whose number this is.
  name: { flexGrow: 1, maxWidth: '100%' },
  link: { marginLeft: 'auto', marginRight: -space.md, maxWidth: '100%' },
});
