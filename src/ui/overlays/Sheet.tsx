/**
 * The app's sheet. It rises from the bottom, stays above the keyboard, and asks before unsaved
 * input is discarded. The caller owns whether it is shown.
 */
import type { ReactNode } from 'react';
import { type DimensionValue, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { IconButton } from '#/ui/controls/IconButton';
import type { BodyProps } from '#/ui/frame/Body';
import { Body } from '#/ui/frame/Body';
import { KeyboardSafe } from '#/ui/frame/KeyboardSafe';
import { WhileSeen } from '#/ui/frame/TabPane';
import { useWindowInsets } from '#/ui/frame/useWindowInsets';
import { WhileRoomy } from '#/ui/frame/WhileRoomy';
import { RowInset } from '#/ui/layout/rowInset';
import { useDiscardGuard } from '#/ui/state/discardGuard';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, space } from '#/ui/theme/tokens';
import { AppModal, overWindow } from './AppModal';
import { SheetBackdrop, SheetPanel, SheetTitle, sheetPanelStyle } from './SheetPanel';

export interface SheetProps {
  title: string;
  onClose(): void;
  /** For a sheet whose owner stays mounted while it is closed. */
  visible?: boolean;
  /** Holds unsaved input: it is sticky, and closing it asks first. */
  dirty?: boolean;
  /** Ignores swipes and taps beside it. The close button and the back button still work. */
  sticky?: boolean;
  /** False hides the close button and ignores the back button. Combine it with `sticky`. */
  closable?: boolean;
  /** On a sub-page: shows a back arrow, and the back button calls this instead of closing. */
  onBack?(): void;
  backLabel?: string;
  /** A fixed height, so that a search field doesn't move as results change. Default: as needed. */
  height?: DimensionValue;
  /** The children scroll by themselves (a `FlatList`) and get no gutters. */
  list?: boolean;
  /** No gutters and no gaps, for rows that reach the edges. */
  flush?: boolean;
  /** Fixed above the body: a search field, tabs. */
  toolbar?: ReactNode;
  /** Fixed below the body: the error text and the buttons. */
  footer?: ReactNode;
  /** In the header, before the close button. */
  right?: ReactNode;
  closeLabel?: string;
  /** For the scroll view: its `ref`, `onScroll`, another `gap`. */
  bodyProps?: BodyProps;
  children?: ReactNode;
}

const MAX_HEIGHT = '92%';

export function Sheet(props: SheetProps) {
  const { title, onClose, visible = true, dirty = false, sticky, onBack, height } = props;
  const { closable = true } = props;
  const t = useT();
  const { c } = useTheme();
  const { bottom } = useWindowInsets();
  const { requestClose, backdrop } = useDiscardGuard(dirty, onClose);
  const closeLabel = props.closeLabel ?? t('shared.invite.close');
  return (
    <AppModal
      {...overWindow}
      aria-label={title}
      visible={visible}
      onRequestClose={closable ? (onBack ?? requestClose) : undefined}
    >
      {/* Callers reset their state as they close the sheet; it keeps its content while it fades. */}
      <WhileSeen seen={visible}>
        <KeyboardSafe coverable={Math.max(0, bottom - space.sm)}>
          <SheetBackdrop onDismiss={sticky ? undefined : backdrop} label={closeLabel}>
            <SheetPanel
              onClose={requestClose}
              closeLabel={closeLabel}
              closable={closable}
              swipe={!sticky && !dirty}
              headerInset={space.xs}
              heading={<Header {...props} />}
              style={[sheetPanelStyle(c, bottom, MAX_HEIGHT), { height }]}
            >
              <Content {...props} />
            </SheetPanel>
          </SheetBackdrop>
        </KeyboardSafe>
      </WhileSeen>
    </AppModal>
  );
}

function Header({ title, onBack, backLabel, right }: SheetProps) {
  const t = useT();
  return (
    <View style={styles.header}>
      {onBack && (
        <IconButton icon="back" label={backLabel ?? t('mob.chat.back')} onPress={onBack} />
      )}
      <View style={styles.title}>
        <SheetTitle inset={onBack ? space.xs : GUTTER - space.xs}>{title}</SheetTitle>
      </View>
      {right}
    </View>
  );
}

function Content({ list, flush, toolbar, footer, bodyProps, children }: SheetProps) {
  return (
    <RowInset value={0}>
      {!!toolbar && <View style={styles.toolbar}>{toolbar}</View>}
      {list ? (
        <View style={styles.body}>
          <RowInset value={GUTTER}>{children}</RowInset>
        </View>
      ) : (
        <Body
          gap="md"
          flush={flush}
          style={styles.body}
          contentContainerStyle={styles.bodyContent}
          {...bodyProps}
        >
          {children}
        </Body>
      )}
      {!!footer && <WhileRoomy style={styles.footer}>{footer}</WhileRoomy>}
    </RowInset>
  );
}

const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center' },
  title: { flex: 1 },
  toolbar: {
    gap: space.sm,
    paddingHorizontal: GUTTER,
    paddingTop: space.xs,
    paddingBottom: space.sm,
  },
  body: { flexGrow: 1, flexShrink: 1, minHeight: 0 },
  bodyContent: { paddingTop: space.xs, paddingBottom: space.xs },
  footer: { gap: space.sm, paddingHorizontal: GUTTER, paddingTop: space.md },
});
