/**
 * The standard bottom sheet. A `sticky` one closes only by its close button and the back button:
 * for work under way and for steps whose loss would hurt.
 */
import type { ReactNode } from 'react';
import { KeyboardAvoidingView, ScrollView, StyleSheet } from 'react-native';
import { useT } from '#/i18n/t';
import { useWindowInsets } from '#/ui/frame/WindowInsets';
import { useTheme } from '#/ui/theme/theme';
import { AppModal, overWindow } from './AppModal';
import { SheetBackdrop, SheetPanel, SheetTitle, sheetPanelStyle } from './SheetPanel';

export interface SheetProps {
  title: string;
  onClose(): void;
  sticky?: boolean;
  children?: ReactNode;
}

export function Sheet({ title, onClose, sticky = false, children }: SheetProps) {
  const t = useT();
  const { c } = useTheme();
  const { bottom } = useWindowInsets();
  const close = t('shared.invite.close');
  return (
    <AppModal {...overWindow} aria-label={title} onRequestClose={onClose}>
      <KeyboardAvoidingView behavior="padding" style={styles.fill}>
        <SheetBackdrop onDismiss={sticky ? nothing : onClose} label={close}>
          <SheetPanel
            onClose={onClose}
            closeLabel={close}
            swipe={!sticky}
            headerInset={8}
            heading={<SheetTitle inset={10}>{title}</SheetTitle>}
            style={sheetPanelStyle(c, bottom, '90%')}
          >
            <ScrollView keyboardShouldPersistTaps="handled" style={styles.body}>
              {children}
            </ScrollView>
          </SheetPanel>
        </SheetBackdrop>
      </KeyboardAvoidingView>
    </AppModal>
  );
}

const nothing = () => {};

const styles = StyleSheet.create({
  fill: { flex: 1 },
  body: { flexGrow: 0, flexShrink: 1 },
});
