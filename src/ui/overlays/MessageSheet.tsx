/**
 * The action sheet of a message, a chat row or a menu. Every way out goes through `onClose`; an
 * action that opens another sheet hands that step to `afterSheet`.
 */

import { StyleSheet, Text, View } from 'react-native';
import { useT } from '#/i18n/t';
import { AppText } from '#/ui/controls/AppText';
import { Icon, type IconName } from '#/ui/controls/Icon';
import { Tap } from '#/ui/controls/Tap';
import { WhileSeen } from '#/ui/frame/TabPane';
import { useWindowInsets } from '#/ui/frame/useWindowInsets';
import { FadingScroll } from '#/ui/layout/FadingScroll';
import { useTheme } from '#/ui/theme/theme';
import { GUTTER, radius, space } from '#/ui/theme/tokens';
import { AppModal, overWindow } from './AppModal';
import { SheetBackdrop, SheetPanel, SheetTitle, sheetPanelStyle } from './SheetPanel';

/**
 * The label is the row's text, its accessible name and its React key at once, which is why two
 * equal labels would clash.
 */
export interface SheetAction {
  /** Unique within its sheet. */
  label: string;
  /**
   * Called right after the sheet's `onClose`, within the same press.
   */
  onPress(): void;
  icon?: IconName;
  danger?: boolean;
  /** A divider separates neighbouring actions of different groups. */
  group: number;
}

/**
 * The owner keeps the sheet mounted and switches `visible`; the sheet never hides itself, it only
 * calls `onClose`.
 */
export interface MessageSheetProps {
  visible: boolean;
  onClose(): void;
  onReact?(emoji: string): void;
  actions: readonly SheetAction[];
  /**
   * True unless set, so a menu without reactions must pass false; leaving out `onReact` doesn't
   * remove the emoji row.
   */
  showReactions?: boolean;
  /**
   * Without a title, or with an empty one, there is no heading, and screen readers get the general
   * menu name.
   */
  title?: string;
  closeLabel?: string;
}

/**
 * The heart needs its variation selector, U+FE0F; without it some systems draw a plain text glyph.
 * Each entry is also a React key, so they must differ.
 */
const QUICK_REACTIONS = ['👍', '\u2764\uFE0F', '😂', '😮', '🙏', '🔥'] as const;

/** Runs a step when the press that closes a sheet has been handled and drawn. */
export function afterSheet(step: () => void): void {
  // Even at zero delay the step waits until the current handler has returned. Nothing cancels it,
  // so it runs even if the caller has unmounted by then.
  setTimeout(step, 0);
}

/**
 * The backdrop, the panel's close button, its swipe and the back button all call `onClose`
 * directly; there is no unsaved input to ask about, unlike in `Sheet`.
 */
export function MessageSheet(props: MessageSheetProps) {
  const { visible, onClose, onReact, actions, showReactions = true, title, closeLabel } = props;
  const t = useT();
  const { c } = useTheme();
  const { bottom } = useWindowInsets();
  const close = closeLabel ?? t('mob.sheet.closeMenu');
  return (
    <AppModal
      {...overWindow}
      aria-label={title || t('mob.chat.menu')}
      visible={visible}
      onRequestClose={onClose}
    >
      {/* Callers drop the actions as they close it; the sheet keeps them while it fades. */}
      <WhileSeen seen={visible}>
        <SheetBackdrop onDismiss={onClose} label={close}>
          <SheetPanel
            onClose={onClose}
            closeLabel={close}
            headerInset={space.xs}
            heading={title ? <SheetTitle inset={GUTTER - space.xs}>{title}</SheetTitle> : undefined}
            style={sheetPanelStyle(c, bottom)}
          >
            {showReactions && (
              <Reactions
                onPick={(emoji) => {
                  // The sheet is told to close first, so whatever `onReact` does to the owner's
                  // state comes after the closing.
                  onClose();
                  onReact?.(emoji);
                }}
              />
            )}
            <FadingScroll>
              <Actions actions={actions} onClose={onClose} />
            </FadingScroll>
          </SheetPanel>
        </SheetBackdrop>
      </WhileSeen>
    </AppModal>
  );
}

/**
 * The emoji ignore the system's text size because their round buttons are fixed at 48; scaled
 * glyphs would be clipped.
 */
function Reactions({ onPick }: { onPick(emoji: string): void }) {
  const t = useT();
  const { c } = useTheme();
  return (
    <View style={[styles.reactions, { borderBottomColor: c.divider }]}>
      {QUICK_REACTIONS.map((emoji) => (
        <Tap
          key={emoji}
          role="button"
          aria-label={t('mob.sheet.reaction', { emoji })}
          onPress={() => onPick(emoji)}
          style={styles.reaction}
        >
          <Text allowFontScaling={false} style={styles.emoji}>
            {emoji}
          </Text>
        </Tap>
      ))}
    </View>
  );
}

/**
 * Rows are compared only with the one before, so actions of a group must stand together: groups 1,
 * 1, 2 give one divider, 1, 2, 1 give two.
 */
function Actions({ actions, onClose }: Pick<MessageSheetProps, 'actions' | 'onClose'>) {
  const { c } = useTheme();
  // One icon is enough to reserve the column in all rows, so labels line up even where an action
  // has none.
  const withIcons = actions.some((action) => action.icon);
  return actions.map((action, index) => {
    // Undefined for the first row, which therefore gets no divider.
    const before = actions[index - 1];
    const divided = before !== undefined && before.group !== action.group;
    return (
      <Tap
        key={action.label}
        role="button"
        aria-label={action.label}
        onPress={() => {
          // Closing may make the owner drop its actions, but this handler still holds its own
          // `action`. An action that opens another sheet should wrap that step in `afterSheet`.
          onClose();
          action.onPress();
        }}
        style={[styles.action, divided && { borderTopWidth: 1, borderTopColor: c.divider }]}
      >
        {withIcons && (
          <View style={styles.icon}>
            {action.icon && (
              <Icon name={action.icon} size={20} color={action.danger ? c.danger : c['fg-2']} />
            )}
          </View>
        )}
        <AppText size="lead" tone={action.danger ? 'danger' : 'fg'} style={styles.label}>
          {action.label}
        </AppText>
      </Tap>
    );
  });
}

/**
 * `icon` is as wide as the icon's size of 20, so an empty slot takes the same room as a filled
 * one.
 */
const styles = StyleSheet.create({
  reactions: {
    flexDirection: 'row',
    justifyContent: 'space-evenly',
    paddingHorizontal: space.sm,
    paddingBottom: space.md,
    marginBottom: space.xs,
    borderBottomWidth: 1,
  },
  reaction: {
    width: 48,
    height: 48,
    borderRadius: radius.pill,
    overflow: 'hidden',
    alignItems: 'center',
    justifyContent: 'center',
  },
  emoji: { fontSize: 26, lineHeight: 34 },
  action: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    paddingHorizontal: GUTTER,
    paddingVertical: space.sm,
  },
  icon: { width: 20 },
  label: { flex: 1 },
});
