/** Creates a channel from a name and a description. Mounted only while open, so it starts empty. */
import { useState } from 'react';
import { useT } from '#/i18n/t';
import { channelErrorKey } from '#/model/chats/channels';
import { codePointCount } from '#/model/chats/limits';
import { useDelayedFocus } from '#/people/useDelayedFocus';
import { hasKeyboard } from '#/platform/hasKeyboard';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Field } from '#/ui/fields/Field';
import { Sheet } from '#/ui/overlays/Sheet';
import { useAction } from '#/ui/state/useAction';

export interface NewChannelSheetProps {
  /** Resolves when the new channel is listed and open. */
  onCreate(name: string, about: string): Promise<unknown>;
  /**
   * Called by the cancel button, by the sheet and after a successful creation. The parent must
   * unmount the component then, as nothing here resets the two texts.
   */
  onClose(): void;
}

/**
 * Applies to the trimmed name: ' a ' has one character left and isn't enough, while 'ab' is.
 */
const MIN_NAME = 2;
const MAX_NAME = 60;
const MAX_ABOUT = 160;

export function NewChannelSheet({ onCreate, onClose }: NewChannelSheetProps) {
  const t = useT();
  const [name, setName] = useState('');
  const [about, setAbout] = useState('');
  // One useAction covers the whole sheet: busy goes to the create button and error to the footer.
  const { run, busy, error, setError } = useAction();
  const nameField = useDelayedFocus(hasKeyboard());
  const isReady = name.trim().length >= MIN_NAME;
  // Both texts are trimmed only here, so the fields keep the spaces while the user types. Closing
  // is left to onDone instead of the press itself, so that the sheet is still there to show a
  // failure.
  const create = () =>
    run(() => onCreate(name.trim(), about.trim()), {
      onDone: onClose,
      // A function, because the text depends on what went wrong.
      errorText: (failure) => t(channelErrorKey(failure)),
    });
  // The error and the hint about the minimum length share one place, and the error wins. The hint
  // is there from the start, since an empty name is too short.
  const footer = (
    <>
      <ErrorText>{error}</ErrorText>
      {!error && !isReady && <Muted>{t('mob.channel.nameMin')}</Muted>}
      <ButtonRow>
        <Button variant="secondary" label={t('mob.common.cancel')} onPress={onClose} />
        <Button
          label={t('web.onb.new.createChannel')}
          disabled={!isReady}
          busy={busy}
          onPress={create}
        />
      </ButtonRow>
    </>
  );
  return (
    <Sheet sticky title={t('web.onb.new.channel')} onClose={onClose} footer={footer}>
      <Field
        ref={nameField}
        label={t('web.onb.new.channelName')}
        placeholder={t('web.onb.new.channelName')}
        value={name}
        onChangeText={(text) => {
          setName(text);
          // Clears the error of the last attempt, because it may be about the name that is now
          // being changed. Editing the description leaves the error in place.
          setError();
        }}
        maxLength={MAX_NAME}
        count={codePointCount(name)}
      />
      <Field
        multiline
        label={t('shared.channel.aboutPlaceholder')}
        placeholder={t('shared.channel.aboutPlaceholder')}
        value={about}
        onChangeText={setAbout}
        maxLength={MAX_ABOUT}
        count={codePointCount(about)}
      />
      <Muted>{t('shared.channel.about')}</Muted>
    </Sheet>
  );
}
