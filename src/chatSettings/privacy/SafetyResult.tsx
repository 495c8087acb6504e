/** The outcome of a safety check: the number to compare, and a changed key to accept. */
import { useState } from 'react';
import { StyleSheet, useWindowDimensions } from 'react-native';
import { isAbortError } from '#/base/errors';
import type { ChangedKey, SafetyCheck } from '#/crypto/types';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { ErrorText, Muted } from '#/ui/controls/texts';
import { Card } from '#/ui/layout/Card';
import { Stack } from '#/ui/layout/stacks';
import { Alert } from '#/ui/overlays/dialogs';
import { MONO } from '#/ui/theme/tokens';

export interface SafetyResultProps {
  view: SafetyCheck;
  /** In a group's member list. */
  compact?: boolean;
  onAccept(changed: ChangedKey[]): Promise<void>;
}

/** The window width that a line of four groups needs at the normal text size. */
const FOUR_GROUPS_WIDTH = 310;

/** Lines of equal length are easier to compare than lines that wrap wherever they happen to. */
function inLines(number: string, groupsPerLine: number): string {
  let blanks = 0;
  return number.replace(/ /g, () => (++blanks % groupsPerLine === 0 ? '\n' : ' '));
}

export function SafetyResult({ view, compact, onAccept }: SafetyResultProps) {
  const t = useT();
  const { width, fontScale } = useWindowDimensions();
  if (view.state === 'unavailable') return <ErrorText>{t('mob.sheet.safetyUnverified')}</ErrorText>;
  const { ownDevices: own, peerDevices: peer } = view;
  return (
    <Stack gap="sm">
      {view.state === 'changed' && <ErrorText>{t('shared.safety.changed')}</ErrorText>}
      <Card nested>
        <AppText selectable size={compact ? 'small' : 'body'} weight="600" style={styles.number}>
          {inLines(view.number, width >= FOUR_GROUPS_WIDTH * fontScale ? 4 : 2)}
        </AppText>
      </Card>
      {view.state === 'changed' ? (
        <AcceptButton accept={() => onAccept(view.changed)} />
      ) : (
        <>
          {(own > 1 || peer > 1) && <Muted>{t('shared.safety.devices', { own, peer })}</Muted>}
          {!compact && <Muted>{t('mob.sheet.safetyHelp')}</Muted>}
        </>
      )}
    </Stack>
  );
}

function AcceptButton({ accept }: { accept(): Promise<void> }) {
  const t = useT();
  const [busy, setBusy] = useState(false);
  async function press() {
    setBusy(true);
    try {
      await accept();
    } catch (error) {
      if (isAbortError(error)) return;
      Alert.alert(t('shared.safety.acceptFailedTitle'), t('shared.safety.acceptFailed'));
    } finally {
      setBusy(false);
    }
  }
  const label = t(busy ? 'shared.safety.accepting' : 'shared.safety.accept');
  return <Button icon="key" label={label} busy={busy} onPress={press} />;
}

const styles = StyleSheet.create({
  number: { fontFamily: MONO, fontVariant: ['tabular-nums'], textAlign: 'center' },
});
