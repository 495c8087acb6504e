/** Draws the oldest waiting dialog. The app's frame mounts it once. */

import { useSyncExternalStore } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { useIsTextLarge } from '#/ui/theme/largeText';
import { useTheme } from '#/ui/theme/theme';
import { radius, space } from '#/ui/theme/tokens';
import { AppModal, overWindow } from './AppModal';
import { CallLayer } from './callCovering';
import { dialogLayout, isCancelable, lookColors } from './dialogLayout';
import { dialogs, type QueuedDialog } from './dialogs';

/**
 * Closing a dialog changes what `dialogs.first` returns, and the next one is drawn. The key
 * remounts `Dialog` for each id, so no scroll position or other state carries over. The
 * `CallLayer` value lets `AppModal` show dialogs while the call screen covers other overlays; the
 * app lock still hides them.
 */
export function DialogHost() {
  // `dialogs.first` serves as the snapshot, so it must return the same object until the queue
  // changes; a new object per call would make React render without end.
  const dialog = useSyncExternalStore(dialogs.watch, dialogs.first, dialogs.first);
  if (!dialog) return null;
  return (
    <CallLayer.Provider value={true}>
      <Dialog key={dialog.id} dialog={dialog} />
    </CallLayer.Provider>
  );
}

/**
 * There is no `visible` prop here: the dialog is shown for as long as it is mounted, and closing
 * it in the queue unmounts it.
 */
function Dialog({ dialog }: { dialog: QueuedDialog }) {
  const { c } = useTheme();
  // Shared by the back button and a tap beside the card. For a dialog that can't be cancelled both
  // do nothing, and one of its buttons has to be pressed.
  const dismiss = () => {
    if (!isCancelable(dialog)) return;
    dialogs.close(dialog.id);
    dialog.options?.onDismiss?.();
  };
  return (
    <AppModal {...overWindow} aria-label={dialog.title} onRequestClose={dismiss}>
      <View style={styles.window}>
        <View
          role="alert"
          accessibilityViewIsModal
          style={[styles.card, { backgroundColor: c.surface, borderColor: c.divider }]}
        >
          <ScrollView
            persistentScrollbar
            style={styles.texts}
            contentContainerStyle={styles.textsInside}
          >
            <AppText heading={2} size={17.5} weight="700">
              {dialog.title}
            </AppText>
            {!!dialog.message && (
              <AppText size="bodyLg" tone="fg-2" cap="none" style={styles.message}>
                {dialog.message}
              </AppText>
            )}
          </ScrollView>
          <DialogButtons dialog={dialog} />
        </View>
        {/* Last in the tree, though drawn behind the card, so that the focus starts on a button. */}
        <Pressable
          accessible={false}
          aria-hidden
          tabIndex={-1}
          onPress={dismiss}
          style={styles.beside}
        />
      </View>
    </AppModal>
  );
}

/**
 * `dialogLayout` decides between row and column and gives each button its look, from which
 * `lookColors` takes the fill and the text colour.
 */
function DialogButtons({ dialog }: { dialog: QueuedDialog }) {
  const t = useT();
  const { c } = useTheme();
  const { stacked, buttons } = dialogLayout(dialog.buttons);
  // Enlarged buttons may wrap, and then line up only if each fills its line.
  const flexGrow = useIsTextLarge() ? 1 : 0;
  // The focus starts on the first button; in a column that should be Cancel, at the bottom.
  const inFocusOrder = stacked ? [...buttons].reverse() : buttons;
  return (
    <View style={[styles.buttons, stacked ? styles.column : styles.row]}>
      {inFocusOrder.map(({ button, look }, index) => (
        <Pressable
          // biome-ignore lint/suspicious/noArrayIndexKey: a dialog's buttons never change
          key={index}
          role="button"
          onPress={() => {
            // The dialog leaves the queue before the button's step runs, so a dialog opened by
            // that step doesn't wait behind this one. A button without `onPress` just closes.
            dialogs.close(dialog.id);
            button.onPress?.();
          }}
          style={({ pressed }) => [
            styles.button,
            !stacked && [styles.rowButton, { flexGrow }],
            { backgroundColor: c[lookColors[look].fill], opacity: pressed ? 0.75 : 1 },
          ]}
        >
          <AppText size="bodyLg" weight="600" tone={lookColors[look].ink} style={styles.label}>
            {button.text ?? t('mob.common.ok')}
          </AppText>
        </Pressable>
      ))}
    </View>
  );
}

/**
 * `column-reverse` draws the first child at the bottom, which undoes the reversal in
 * `DialogButtons`: A, B, Cancel is rendered as Cancel, B, A and still reads A, B, Cancel from the
 * top. `texts` may shrink while the buttons keep their height, so a long message scrolls inside
 * the card's 85%. The card's `zIndex` keeps it above `beside`, which comes later in the tree and
 * would otherwise take its taps.
 */
const styles = StyleSheet.create({
  window: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: space.xl,
    backgroundColor: 'rgba(8,10,20,0.55)',
  },
  beside: StyleSheet.absoluteFill,
  card: {
    width: '100%',
    maxWidth: 380,
    maxHeight: '85%',
    zIndex: 1,
    borderWidth: 1,
    borderRadius: radius.xl,
    overflow: 'hidden',
    boxShadow: '0 16px 48px rgba(8,10,20,0.28)',
  },
  texts: { flexGrow: 0, flexShrink: 1 },
  textsInside: { paddingHorizontal: space.xl, paddingTop: space.xl, paddingBottom: space.xs },
  message: { marginTop: space.sm, lineHeight: 21 },
  buttons: { padding: space.lg, paddingTop: space.lg, gap: space.sm },
  row: { flexDirection: 'row', justifyContent: 'flex-end', flexWrap: 'wrap' },
  column: { flexDirection: 'column-reverse' },
  button: {
    minHeight: 44,
    paddingHorizontal: space.lg,
    paddingVertical: space.sm,
    borderRadius: radius.md,
    alignItems: 'center',
    justifyContent: 'center',
  },
  rowButton: { minWidth: 96 },
  label: { textAlign: 'center' },
});
