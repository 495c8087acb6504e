/** Adds a server by its address, after checking that a Quelmor server answers there. */

import { useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { SERVER_NAME_MAX, type ServerEntry } from '#/base/serverList';
import { useT } from '#/i18n/t';
import { serverErrorText } from '#/net/servers/serverAddress';
import { addPhoneServer } from '#/net/servers/serverSwitch';
import { AppText } from '#/ui/controls/AppText';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { FieldLabel } from '#/ui/fields/FieldLabel';
import { TextField } from '#/ui/fields/TextField';
import { useKeptState } from '#/ui/overlays/keptState';
import { space } from '#/ui/theme/tokens';

export interface AddFormProps {
  onAdded(server: ServerEntry): void;
  onCancel(): void;
}

export function AddForm({ onAdded, onCancel }: AddFormProps) {
  const t = useT();
  // Both texts go through useKeptState, each under its own key, whereas the busy flag and the
  // error are plain state and start afresh with each mount.
  const [address, setAddress] = useKeptState('server address', () => '');
  const [name, setName] = useKeptState('server name', () => '');
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  // A ref, not state: submit goes on after an await, and a state value would still be the one from
  // the render in which it started.
  const isClosed = useRef(false);
  useEffect(() => {
    // React's Strict Mode runs an effect, its cleanup and the effect again in development. Without
    // this reset the ref would stay true, and each result would be dropped.
    isClosed.current = false;
    return () => {
      isClosed.current = true;
    };
  }, []);

  async function submit() {
    // The keyboard can submit from either field, so a second run and a blank address are stopped
    // here as well. An empty name is allowed through.
    if (isBusy || !address.trim()) return;
    setBusy(true);
    setError(undefined);
    // The address is passed on as typed, since the trim above only tests for blanks. The callback
    // lets the running check find out that the form has gone.
    const added = await addPhoneServer(name, address, () => isClosed.current);
    // Once the form is closed, a late result must not call onAdded, which would go on to ask about
    // switching servers.
    if (isClosed.current || !added) return;
    setBusy(false);
    // A string is an error code, and an object is the new server. Busy has already been cleared,
    // so the address can be corrected after an error.
    if (typeof added === 'string') setError(serverErrorText(added));
    else onAdded(added);
  }

  return (
    <View>
      <FieldLabel>{t('shared.server.urlLabel')}</FieldLabel>
      <TextField
        autoFocus
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="off"
        keyboardType="url"
        returnKeyType="done"
        blurOnSubmit={false}
        editable={!isBusy}
        aria-label={t('shared.server.urlLabel')}
        placeholder={t('shared.server.urlPlaceholder')}
        value={address}
        invalid={!!error}
        onChangeText={(text) => {
          setAddress(text);
          // Editing the address also removes its invalid mark. Editing the name leaves the error
          // up, as it doesn't touch this state.
          setError(undefined);
        }}
        onSubmitEditing={submit}
      />
      <FieldLabel n={name.length} max={SERVER_NAME_MAX}>
        {t('shared.server.nameLabel')}
      </FieldLabel>
      <TextField
        autoComplete="off"
        returnKeyType="done"
        blurOnSubmit={false}
        maxLength={SERVER_NAME_MAX}
        editable={!isBusy}
        aria-label={t('shared.server.nameLabel')}
        value={name}
        onChangeText={setName}
        onSubmitEditing={submit}
      />
      <AppText
        size="small"
        tone={error ? 'danger' : 'fg-3'}
        role={error ? 'alert' : undefined}
        aria-live="polite"
        style={styles.message}
      >
        {error ?? (isBusy ? t('shared.server.checking') : '')}
      </AppText>
      <ButtonRow>
        <Button variant="secondary" label={t('shared.server.cancel')} onPress={onCancel} />
        <Button
          label={t('shared.server.submit')}
          busy={isBusy}
          disabled={!address.trim()}
          onPress={submit}
        />
      </ButtonRow>
    </View>
  );
}

const styles = StyleSheet.create({
  message: { minHeight: 36, marginVertical: space.sm },
});
