/** A new invite link as a QR code and as text, with the buttons that pass it on. */
import { StyleSheet } from 'react-native';
import { useT } from '#/i18n/t';
import { clipboard } from '#/platform/clipboard';
import { AppText } from '#/ui/controls/AppText';
import { Button, ButtonRow } from '#/ui/controls/Button';
import { Muted } from '#/ui/controls/texts';
import { Stack } from '#/ui/layout/stacks';
import { shareOrCopy } from '#/ui/links/shareOrCopy';
import { toast } from '#/ui/overlays/toast';
import { MONO } from '#/ui/theme/tokens';
import { QrCode } from './QrCode';

/**
 * Keeps no error state of its own: failures go to onError, and the parent shows them.
 */
export function ShownLink({ link, onError }: { link: string; onError(text?: string): void }) {
  const t = useT();

  // The toast comes after the awaited copy, so a failed copy shows the error and no success
  // message.
  async function copy() {
    // Clears the parent's error first, so that an old message does not stand beside a successful
    // copy.
    onError(undefined);
    try {
      await clipboard.copyText(link);
      toast(t('shared.invite.copied'));
    } catch {
      onError(t('shared.invite.copyFailed'));
    }
  }

  // Passes copy along, so that if the link is copied instead of shared, the user gets the same
  // toast or error as from the copy button.
  const share = () => shareOrCopy(link, copy);

  return (
    <Stack>
      <QrCode text={link} label={t('shared.invite.qr')} />
      <AppText selectable size="small" cap="none" style={styles.link}>
        {link}
      </AppText>
      <Muted style={styles.note}>{t('shared.invite.once')}</Muted>
      <ButtonRow>
        <Button icon="share" label={t('shared.invite.share')} onPress={share} />
        <Button icon="copy" variant="secondary" label={t('shared.invite.copy')} onPress={copy} />
      </ButtonRow>
    </Stack>
  );
}

const styles = StyleSheet.create({
  link: { fontFamily: MONO, textAlign: 'center' },
  note: { textAlign: 'center' },
});
