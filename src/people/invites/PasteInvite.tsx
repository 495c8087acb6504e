/** The field for a received invite link. A link of another server is never sent to this one. */
import { useState } from 'react';
import { API_URL, BUILT_IN, DEFAULT_API_URL, readServers, SCOPE } from '#/base/serverList';
import { useT } from '#/i18n/t';
import { inviteElsewhere } from '#/net/servers/serverAddress';
import { Button } from '#/ui/controls/Button';
import { Field } from '#/ui/fields/Field';
import { RowGroup } from '#/ui/layout/RowGroup';
import { parseInvite } from './inviteLinks';

/**
 * The host of another server if the text points to one. The default server and the saved ones are
 * passed as known addresses.
 */
function otherServerOf(text: string) {
  const known = [DEFAULT_API_URL, ...readServers().servers.map(({ url }) => url)];
  return inviteElsewhere(text, API_URL, known, SCOPE === BUILT_IN);
}

export function PasteInvite({ onPaste }: { onPaste(token: string): void }) {
  const t = useT();
  const [text, setText] = useState('');
  const [error, setError] = useState<string>();

  // The keyboard's submit key also calls this, so blank text can arrive here although the button
  // is disabled for it.
  function open() {
    const host = otherServerOf(text);
    const token = parseInvite(text);
    // The host has to be tested before the token. parseInvite ignores the address in front of the
    // token, so a link of another server yields a token too and would be passed on.
    if (host) setError(t('shared.server.inviteElsewhere', { host }));
    else if (token) onPaste(token);
    else setError(t('shared.invite.notALink'));
  }

  return (
    <RowGroup bare title={t('shared.invite.haveLink')}>
      <Field
        hideLabel
        label={t('shared.invite.paste')}
        placeholder={t('shared.invite.paste')}
        autoCapitalize="none"
        autoCorrect={false}
        value={text}
        error={error}
        onSubmitEditing={open}
        onChangeText={(typed) => {
          // Typing clears the error, which was about the previous text.
          setText(typed);
          setError(undefined);
        }}
      />
      <Button
        variant="secondary"
        label={t('shared.invite.open')}
        disabled={!text.trim()}
        onPress={open}
      />
    </RowGroup>
  );
}
