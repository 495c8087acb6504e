/** Offers to send the picture that is on the clipboard. */
import { useEffect, useState } from 'react';
import { Keyboard, StyleSheet, View } from 'react-native';
import { createStore, useStore } from '#/base/store';
import { useChatView } from '#/chat/chatContext';
import { useT } from '#/i18n/t';
import { clipboardHasImage } from '#/media/attach/pickActions';
import { appLife } from '#/platform/appLife';
import { clipboard } from '#/platform/clipboard';
import { IconButton } from '#/ui/controls/IconButton';
import { TextButton } from '#/ui/controls/TextButton';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { useCanAttach } from './attachControls';

/** The last answer outlives the screen, so that the next chat shows its chip at once. */
const holdsImage = createStore(false);

/** `onNew` is called when the clipboard may hold something that the user hasn't dismissed yet. */
function watchClipboard(onNew: () => void): () => void {
  const ask = () => void clipboardHasImage().then(holdsImage.set);
  function askAnew() {
    onNew();
    ask();
  }
  ask();
  const keyboard = Keyboard.addListener('keyboardDidShow', ask);
  const offState = appLife.onState((state) => state === 'active' && askAnew());
  const offChange = clipboard.onChange(askAnew);
  return () => {
    keyboard.remove();
    offState();
    offChange();
  };
}

/** It watches the clipboard while it is mounted, and stays dismissed while it is `hidden`. */
export function ClipboardChip({ hidden }: { hidden: boolean }) {
  const t = useT();
  const { c } = useTheme();
  const { position, props } = useChatView();
  const canAttach = useCanAttach();
  const hasImage = useStore(holdsImage);
  const [isDismissed, setDismissed] = useState(false);
  useEffect(() => watchClipboard(() => setDismissed(false)), []);
  if (hidden || !canAttach || !hasImage || isDismissed) return null;
  function paste() {
    position.toBottom();
    setDismissed(true);
    props().onAttach('clipboard');
  }
  return (
    <View style={[styles.chip, { backgroundColor: c.surface, borderColor: c['line-strong'] }]}>
      <View style={styles.main}>
        <TextButton
          icon="image"
          size="small"
          label={t('mob.attach.clipboardChip')}
          onPress={paste}
        />
      </View>
      <IconButton
        icon="close"
        size={16}
        label={t('mob.attach.clipboardDismiss')}
        onPress={() => setDismissed(true)}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  chip: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    marginBottom: space.sm,
    paddingLeft: space.xs,
    borderWidth: 1,
    borderRadius: radius.xl,
  },
  main: { flexShrink: 1 },
});
