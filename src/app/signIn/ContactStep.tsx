/** The first step: where the code should go. */

import { StyleSheet } from 'react-native';
import { useT } from '#/i18n/t';
import { Checkbox } from '#/ui/choices/Checkbox';
import { AppText } from '#/ui/controls/AppText';
import { TextField, type TextFieldProps } from '#/ui/fields/TextField';
import { fontSize, space } from '#/ui/theme/tokens';
import { ChannelChoice } from './ChannelChoice';
import { ConsentLine } from './ConsentLine';
import { ContactTabs } from './ContactTabs';
import { channelOf, channelsOf, lacksChannel } from './signInState';
import { FieldArea, MainButton, type StepProps } from './stepParts';

/**
 * What differs between the two tabs: text keys, and in `input` the props spread into the field.
 * `satisfies` checks `input` against the field's props, while `as const` keeps each key a literal
 * type.
 */
const KINDS = {
  phone: {
    placeholder: 'shared.link.placeholderPhone',
    label: 'mob.auth.phoneLabel',
    unavailable: 'mob.auth.noChannel',
    input: { keyboardType: 'phone-pad', autoComplete: 'tel' },
  },
  email: {
    placeholder: 'shared.link.placeholderEmail',
    label: 'mob.auth.emailLabel',
    unavailable: 'mob.auth.noEmail',
    input: { keyboardType: 'email-address', autoComplete: 'email' },
  },
} as const satisfies Record<string, { input: TextFieldProps } & Record<string, unknown>>;

/**
 * The field is controlled: each change goes through `typeContact`, which also clears an old
 * message, and leaving the field runs `tidyContact`. The send key and the button both call
 * `sendCode`, which ignores calls while busy. The button stays enabled for a bad contact, because
 * `sendCode` then marks the field instead of sending. `key={tab}` builds a new field per tab, so
 * `autoFocus` applies again after a switch.
 */
export function ContactStep({ signIn, state, inView }: StepProps) {
  const t = useT();
  const { tab, contact, message, isBusy } = state;
  const kind = KINDS[tab];
  // A choice is drawn only from two channels up: with `sms` and `telegram` the user picks, with
  // `sms` alone there is nothing to ask.
  const channels = channelsOf(state);
  return (
    <>
      <ContactTabs state={state} onChoose={signIn.chooseTab} />
      <FieldArea inView={inView} message={message}>
        <TextField
          key={tab}
          {...kind.input}
          autoFocus
          autoCapitalize="none"
          autoCorrect={false}
          blurOnSubmit={false}
          enterKeyHint="send"
          aria-label={t(kind.label)}
          placeholder={t(kind.placeholder)}
          value={contact}
          invalid={message?.isFieldError}
          onChangeText={signIn.typeContact}
          onBlur={signIn.tidyContact}
          onSubmitEditing={signIn.sendCode}
          inputStyle={styles.input}
        />
      </FieldArea>
      {channels.length > 1 && (
        <ChannelChoice
          channels={channels}
          chosen={channelOf(state)}
          onChoose={signIn.chooseChannel}
        />
      )}
      <Checkbox
        label={t('shared.remember.label')}
        help={t(state.isRemembered ? 'shared.remember.hintOn' : 'shared.remember.hintOffApp')}
        checked={state.isRemembered}
        disabled={state.isRememberBusy}
        onChange={() => signIn.toggleRemembered()}
      />
      {lacksChannel(state) && (
        <AppText size="small" tone="danger" cap="none" style={styles.unavailable}>
          {t(kind.unavailable)}
        </AppText>
      )}
      <MainButton
        inView={inView}
        label={t('mob.auth.sendCode')}
        busy={isBusy}
        onPress={signIn.sendCode}
      />
      <ConsentLine />
    </>
  );
}

const styles = StyleSheet.create({
  input: { fontSize: fontSize.title },
  unavailable: { marginTop: space.sm },
});
