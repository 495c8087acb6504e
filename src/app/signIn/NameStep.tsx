/** The last step of a new account: the name that others see. */
import { useT } from '#/i18n/t';
import { TextField } from '#/ui/fields/TextField';
import { canSaveName, NAME_MAX } from './signInState';
import { FieldArea, MainButton, type StepProps, TextLink } from './stepParts';

/**
 * The keyboard can submit while the button is disabled, so `submitName` checks `canSaveName`
 * itself. During a save the button shows `busy` rather than `disabled`. The user is already signed
 * in at this step and `back` returns false here, so the way out is `leaveAccount`, which logs out.
 * That link is disabled during a save, so that the two requests don't overlap.
 */
export function NameStep({ signIn, state, inView }: StepProps) {
  const t = useT();
  const { name, message, isBusy } = state;
  return (
    <>
      <FieldArea inView={inView} message={message} hint={t('mob.auth.nameRule')}>
        <TextField
          autoFocus
          autoCapitalize="words"
          autoComplete="name"
          blurOnSubmit={false}
          maxLength={NAME_MAX}
          aria-label={t('mob.auth.fullName')}
          placeholder={t('mob.auth.fullName')}
          value={name}
          invalid={message?.isFieldError}
          onChangeText={signIn.typeName}
          onSubmitEditing={signIn.submitName}
        />
      </FieldArea>
      <MainButton
        inView={inView}
        label={t('mob.auth.start')}
        busy={isBusy}
        disabled={!isBusy && !canSaveName(state)}
        onPress={signIn.submitName}
      />
      <TextLink
        label={t('mob.auth.otherAccount')}
        disabled={isBusy}
        onPress={signIn.leaveAccount}
      />
    </>
  );
}
