/** A sub-screen: a header with the way back, the content, and a footer that stays above the keyboard. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { RowInset } from '#/ui/layout/rowInset';
import { AppModal, overWindow } from '#/ui/overlays/AppModal';
import { useDiscardGuard } from '#/ui/state/discardGuard';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';
import { bodyColumn } from './Body';
import { KeyboardSafe } from './KeyboardSafe';
import type { SubHeaderProps } from './SubHeader';
import { SubHeader } from './SubHeader';
import { useWindowInsets } from './useWindowInsets';
import { WhileRoomy } from './WhileRoomy';

export interface PageProps extends SubHeaderProps {
  /** A `Body` or a list. */
  children?: ReactNode;
  footer?: ReactNode;
}

/** Fills its parent, which keeps clear of the system bars and handles the back button. */
export function Page({ children, footer, ...header }: PageProps) {
  const { c } = useTheme();
  return (
    <KeyboardSafe style={{ backgroundColor: c.surface }}>
      <SubHeader {...header} />
      <View style={styles.fill}>
        <RowInset value={undefined}>{children}</RowInset>
      </View>
      {!!footer && (
        <WhileRoomy style={[styles.rule, { borderTopColor: c.divider }]}>
          <View style={styles.footer}>{footer}</View>
        </WhileRoomy>
      )}
    </KeyboardSafe>
  );
}

/** A page over the whole window. With `dirty`, leaving it asks before input is discarded. */
export function PageModal({ dirty = false, onBack, ...page }: PageProps & { dirty?: boolean }) {
  const { c } = useTheme();
  const { top, right, bottom, left } = useWindowInsets();
  const { requestClose } = useDiscardGuard(dirty, onBack);
  const insets = { paddingTop: top, paddingRight: right, paddingBottom: bottom, paddingLeft: left };
  return (
    <AppModal {...overWindow} aria-label={page.title} onRequestClose={requestClose}>
      <View style={[styles.fill, insets, { backgroundColor: c.surface }]}>
        <Page {...page} onBack={requestClose} />
      </View>
    </AppModal>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  rule: { borderTopWidth: 1 },
  footer: { ...bodyColumn, gap: space.sm, paddingHorizontal: GUTTER, paddingVertical: space.md },
});
