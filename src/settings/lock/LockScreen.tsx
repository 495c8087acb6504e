/** Covers the locked app, and opens it with the PIN, biometrics or the phone's screen lock. */
import { useEffect, useState } from 'react';
import { BackHandler, Keyboard, StyleSheet } from 'react-native';
import { useStore } from '#/base/store';
import { useT } from '#/i18n/t';
import { choosePin, openApp, setAppLock } from '#/lock/appLock';
import { links } from '#/platform/links';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Icon } from '#/ui/controls/Icon';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText } from '#/ui/controls/texts';
import { Row, Stack } from '#/ui/layout/stacks';
import { openAppSettings } from '#/ui/links/phoneSettings';
import { Logo } from '#/ui/pictures/Logo';
import { NewPin } from './NewPin';
import { PinCheck } from './PinCheck';
import { PinFrame } from './PinFrame';
import { createUnlocking } from './unlocking';

/** Android gives the focus back to a field shortly after the app returns. */
const REFOCUS_MS = 400;
const LOGO_SIZE = 64;

/**
 * Runs as an effect. The returned function cancels the second dismissal if the lock screen goes
 * away within the 400 ms.
 */
function dropKeyboard() {
  Keyboard.dismiss();
  const timer = setTimeout(Keyboard.dismiss, REFOCUS_MS);
  return () => clearTimeout(timer);
}

/**
 * Offered only on the page for choosing a PIN, which follows a passed device check. If the setting
 * can't be stored, the app stays covered.
 */
async function turnOff() {
  if (await setAppLock(null)) openApp();
}

export function LockScreen() {
  const t = useT();
  // The function is passed, not called, so React runs it once per mount. A new object at each
  // render would lose the mode and the pending prompt, and would change start, which would run the
  // effect below again.
  const [{ state, start, withBiometrics, withDevice }] = useState(createUnlocking);
  const { mode, hasBiometrics, needsScreenLock } = useStore(state);
  // Begins reading the lock state and arms one automatic prompt. The function that start returns
  // becomes the cleanup, which disarms the prompt and stops listening to the app's state.
  useEffect(start, [start]);
  useEffect(dropKeyboard, []);
  // Goes to both the system page and the PIN page, because the device check can be started from
  // either: with the unlock button or with the link for a forgotten PIN.
  const notice = needsScreenLock ? t('mob.pin.deviceNeeded') : undefined;
  return (
    <PinFrame
      isLockScreen
      aria-label={t('mob.lock.title')}
      animationType="none"
      onRequestClose={() => BackHandler.exitApp()}
    >
      {mode === 'reading' && <Logo size={LOGO_SIZE} />}
      {mode === 'system' && <ScreenLockPage notice={notice} onUnlock={withDevice} />}
      {mode === 'pin' && (
        <PinCheck
          title={t('mob.pin.enter')}
          intro={t('mob.lock.title')}
          notice={notice}
          onRight={openApp}
          onForgot={withDevice}
          onBiometric={hasBiometrics ? withBiometrics : undefined}
        />
      )}
      {mode === 'choose' && (
        <NewPin
          help={t('mob.pin.upgrade')}
          onChosen={(pin) => choosePin(pin).then(openApp)}
          footer={<TextButton label={t('mob.pin.turnOff')} onPress={turnOff} />}
        />
      )}
    </PinFrame>
  );
}

/**
 * Stands in for the PIN pad when no PIN is stored or the store can't be read. The link to the
 * settings appears only after a device check failed for want of a screen lock, and only where the
 * platform can open them.
 */
function ScreenLockPage({ notice, onUnlock }: { notice?: string; onUnlock(): void }) {
  const t = useT();
  return (
    <Stack gap="lg" style={styles.page}>
      <Logo size={LOGO_SIZE} />
      <Row>
        <Icon name="lock" />
        <AppText heading={1} size="heading" weight="700">
          {t('mob.lock.title')}
        </AppText>
      </Row>
      <AppText tone="fg-2" cap="none" style={styles.centred}>
        {t('mob.lock.systemBody')}
      </AppText>
      <Button label={t('mob.lock.unlock')} onPress={onUnlock} style={styles.button} />
      <ErrorText style={styles.centred}>{notice}</ErrorText>
      {notice && links.openSettings && (
        <TextButton label={t('mob.attach.openSettings')} onPress={openAppSettings} />
      )}
    </Stack>
  );
}

const styles = StyleSheet.create({
  page: { width: '100%', maxWidth: 320, alignItems: 'center' },
  centred: { textAlign: 'center' },
  button: { alignSelf: 'stretch' },
});
