/**
 * The full-screen, read-only preview of an attachment, a block of a message, a record or a drawing.
 * Saving, sharing and forwarding belong to the caller; `locked` closes every way out for content.
 */

import { useDeferredValue, useReducer } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { previewKind } from '#/model/files/previewText';
import type { PreviewSource } from '#/model/messages/messageBlocks';
import { KeyboardSafe } from '#/ui/frame/KeyboardSafe';
import { useWindowInsets } from '#/ui/frame/useWindowInsets';
import { coveredWhile } from '#/ui/keyboard/coveredWhile';
import { AppModal, overWindow } from '#/ui/overlays/AppModal';
import { useTheme } from '#/ui/theme/theme';
import { ActionsMenu } from './frame/ActionsMenu';
import { FindBar } from './frame/FindBar';
import { PreviewBody } from './frame/PreviewBody';
import { PreviewChips } from './frame/PreviewChips';
import { PreviewHeader } from './frame/PreviewHeader';
import { PreviewNotes } from './frame/PreviewNotes';
import { type FileActions, previewActions } from './frame/previewActions';
import { Opening } from './frame/statusViews';
import { usePreviewLoad } from './load/usePreviewLoad';
import { firstState, type PreviewState, withChoice } from './previewState';
import { type PreviewContent, usePreviewContent } from './usePreviewContent';

export interface FilePreviewProps extends FileActions {
  source: PreviewSource;
  locked?: boolean;
  onClose(): void;
}

/**
 * Both limits are exclusive: a text of exactly 100,000 characters, or a list of exactly 1000 rows,
 * changes without the loading state.
 */
const LONG_TEXT = 100_000;
const MANY_ROWS = 1000;

/** Whether the content lags behind a choice that takes long enough to need the loading state. */
const isCatchingUp = ({ state: shown, file, listed }: PreviewContent, chosen: PreviewState) =>
  (shown.view !== chosen.view && file.text.length > LONG_TEXT) ||
  (shown.sort !== chosen.sort && listed.length > MANY_ROWS);

/**
 * The choices exist twice during a change. The header, the find bar and the menu follow `state` at
 * once, while the content is built from a deferred copy that may lag a render behind.
 * `isCatchingUp` compares the two and covers the old content if the wait may be noticeable. A
 * source found inside the file opens in another `FilePreview` on top, which gets the same `locked`
 * but none of the offered actions.
 */
export function FilePreview({ source, locked = false, onClose, ...offered }: FilePreviewProps) {
  const { c } = useTheme();
  const { top, left, right, bottom } = useWindowInsets();
  // The window's width includes the side insets, which the frame pads away, so they are taken off
  // before the body is laid out.
  const width = useWindowDimensions().width - left - right;
  // A name without a known preview kind is shown as text.
  const kind = previewKind(source.name) ?? 'text';
  const { load, retry } = usePreviewLoad(source, kind);
  // `firstState` runs only on mounting. If a mounted preview gets another `source`, the choices
  // made so far stay.
  const [state, choose] = useReducer(withChoice, source, firstState);
  // The controls answer at once; the content follows in a later render.
  const content = usePreviewContent(source, kind, load, useDeferredValue(state));
  // Locking withholds the caller's actions here and `onOpen` further down; both are needed,
  // because the body gets `onOpen` directly.
  const actions = previewActions(content, choose, locked ? undefined : offered);

  // Each press undoes one layer, the topmost first. With the menu open during a search, the first
  // press closes the menu, the second ends the search and the third closes the preview. The
  // header's own close button calls `onClose` directly.
  function back() {
    if (state.isMenuOpen) choose({ isMenuOpen: false });
    else if (state.isSearching) choose({ isSearching: false });
    else onClose();
  }

  // The bottom inset is missing on purpose of layout: it goes to the body and the menu, which deal
  // with it themselves.
  const frame = { backgroundColor: c.surface, paddingTop: top, paddingLeft: left };
  return (
    <AppModal {...overWindow} animationType="slide" aria-label={source.name} onRequestClose={back}>
      <View {...coveredWhile(state.isMenuOpen)} style={styles.fill}>
        <KeyboardSafe style={[frame, { paddingRight: right }]}>
          <View style={[styles.bar, { borderBottomColor: c.divider }]}>
            {state.isSearching ? (
              <FindBar content={content} state={state} choose={choose} />
            ) : (
              <PreviewHeader
                content={content}
                size={source.size}
                hasMenu={actions.length > 0}
                choose={choose}
                onClose={onClose}
              />
            )}
          </View>
          <PreviewChips content={content} state={state} choose={choose} />
          <PreviewNotes content={content} />
          <View style={styles.body}>
            <PreviewBody
              {...{ content, choose, locked, width, bottom }}
              onRetry={retry}
              onOpen={locked ? undefined : offered.onOpen}
            />
            {isCatchingUp(content, state) && (
              <View style={[StyleSheet.absoluteFill, { backgroundColor: c.surface }]}>
                <Opening />
              </View>
            )}
          </View>
        </KeyboardSafe>
      </View>
      {state.isMenuOpen && (
        <ActionsMenu
          actions={actions}
          top={top + BAR_HEIGHT}
          {...{ right, bottom }}
          onClose={() => choose({ isMenuOpen: false })}
        />
      )}
      {state.nested && (
        <FilePreview
          source={state.nested}
          locked={locked}
          onClose={() => choose({ nested: undefined })}
        />
      )}
    </AppModal>
  );
}

/**
 * Also the menu's distance below the top inset, so the menu starts at the lower edge of a bar of
 * minimum height.
 */
const BAR_HEIGHT = 56;

const styles = StyleSheet.create({
  fill: { flex: 1 },
  bar: { minHeight: BAR_HEIGHT, flexDirection: 'row', alignItems: 'center', borderBottomWidth: 1 },
  body: { flex: 1, overflow: 'hidden' },
});
