/** The checklist of the open note. One line at a time shows its menu: labels, moving and deleting. */
import { memo, useCallback, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { LIMITS } from '#/spaces/core/ops/limits';
import { ItemLabels, LabelBadges } from '#/spaces/notes/ItemLabels';
import { struckThrough, TickBox } from '#/spaces/notes/TickBox';
import { IconButton } from '#/ui/controls/IconButton';
import { keepFocus } from '#/ui/controls/keepFocus';
import { TextButton } from '#/ui/controls/TextButton';
import { Card } from '#/ui/layout/Card';
import { Row } from '#/ui/layout/stacks';
import { confirmAsk } from '#/ui/overlays/dialogs';
import { useStableRows } from '#/ui/state/useStable';
import { useTheme } from '#/ui/theme/theme';
import { space, TOUCH } from '#/ui/theme/tokens';
import { NoteText } from './NoteText';
import type { Line, NoteEdits } from './noteEdits';

/**
 * Draws the lines of a note and hands each change to `edits`, which buffers typing and sends
 * operations; what was changed comes back through `lines` on a later render. Checklist holds the
 * two states that concern the whole list: which line gets the focus and which one has its menu
 * open. Its callbacks take or give a line id, so the memoized rows can share them. A row shows its
 * text and tick box, and below them either the menu or the label badges.
 */
export interface ChecklistProps {
  edits: NoteEdits;
  lines: readonly Line[];
  canWrite: boolean;
}

export function Checklist({ edits, lines, canWrite }: ChecklistProps) {
  const t = useT();
  // `edits.lines()` builds new objects on each call, while the memo of ChecklistLine compares by
  // identity, so the lines pass through this hook before they are drawn.
  const rows = useStableRows(lines);
  // The line added last from here. There is one id at most, so an earlier line gives up its claim
  // when the next one is added.
  const [focusId, setFocusId] = useState<string>();
  // One id for the whole list instead of a flag in each row, so opening one menu closes the other.
  const [openId, setOpenId] = useState<string>();
  // `remove` waits for an answer, and a plain `canWrite` in its closure would still have the value
  // from before the question. The ref gives the value of the latest render and also keeps
  // `canWrite` out of the dependencies.
  const mayWrite = useRef(canWrite);
  mayWrite.current = canWrite;
  // `edits.addLine` returns the id at once, so one press both starts the line and marks it for the
  // focus.
  const addLine = useCallback(() => setFocusId(edits.addLine()), [edits]);

  const remove = useCallback(
    async (id: string) => {
      const [title, body] = [
        t('shared.space.checklistDeleteTitle'),
        t('shared.space.checklistDeleteBody'),
      ];
      // Closing the menu first also keeps a second press from asking again.
      setOpenId(undefined);
      const isSure = await confirmAsk(title, body, t('mob.space.note.lineDelete'), {
        destructive: true,
      });
      // The right to write can be lost while the question is open. For a line that was never sent,
      // `removeLine` only drops what is held here and sends no operation.
      if (isSure && mayWrite.current) edits.removeLine(id);
    },
    [edits, t],
  );

  // Fresh lines come after the stored ones and can't be moved, so the last stored line counts as
  // the end. With A and B stored and C fresh this is 1, and B can't move down. With only fresh
  // lines it is -1.
  const lastItem = lines.findLastIndex(({ isFresh }) => !isFresh);
  return (
    <View style={styles.lines}>
      {rows.map((line, index) => {
        // Losing the right to write hides the menu without clearing `openId`.
        const isOpen = canWrite && line.id === openId;
        return (
          <ChecklistLine
            key={line.id}
            {...{ line, edits, canWrite, isOpen }}
            takesFocus={line.id === focusId}
            // Only the menu needs these, and other lines would render again when one is added.
            isFirst={isOpen && index === 0}
            isLast={isOpen && index === lastItem}
            onMenu={setOpenId}
            onNext={addLine}
            onDelete={remove}
          />
        );
      })}
      {canWrite && (
        <Row>
          {/* An empty line disappears when it loses the focus, and would move the button away. */}
          <TextButton
            {...keepFocus}
            icon="plus"
            label={t('mob.space.note.addLine')}
            onPress={addLine}
          />
        </Row>
      )}
    </View>
  );
}

interface LineProps {
  line: Line;
  edits: NoteEdits;
}

interface LineRowProps extends LineProps {
  canWrite: boolean;
  takesFocus: boolean;
  isOpen: boolean;
  /** Opens the menu of that line, or closes the one that is open. */
  onMenu(id: string | undefined): void;
  onNext(): void;
}

interface ChecklistLineProps extends LineRowProps, Omit<LineMenuProps, 'onDelete'> {
  /**
   * Takes the id, unlike the `onDelete` of the menu, so that one function serves all rows; the row
   * binds its own id.
   */
  onDelete(id: string): void;
}

/** Typing in one line must not render the others, so everything that it gets keeps its identity. */
const ChecklistLine = memo(function ChecklistLine(props: ChecklistLineProps) {
  const { line, isOpen, onDelete } = props;
  return (
    <View>
      <LineRow {...props} />
      {isOpen ? (
        <LineMenu {...props} onDelete={() => onDelete(line.id)} />
      ) : (
        <View style={styles.underText}>
          <LabelBadges labels={line.labels} />
        </View>
      )}
    </View>
  );
});

/**
 * Focusing the text closes whichever menu is open, be it of this line or of another.
 */
function LineRow({ line, edits, canWrite, takesFocus, isOpen, onMenu, onNext }: LineRowProps) {
  const { id, text, done, isFresh } = line;
  const t = useT();
  const { c } = useTheme();
  // A fresh line without text has no item that could be ticked, and `sendLine` wouldn't create one
  // for it. A stored line can be ticked even when its text is blank.
  const isBlank = text.trim() === '';
  const placeholder = t('mob.space.note.newLine');
  return (
    <View style={styles.row}>
      <TickBox
        label={text || placeholder}
        checked={done}
        disabled={!canWrite || (isFresh && isBlank)}
        onPress={() => edits.tickLine(line)}
      />
      <View style={styles.fill}>
        <NoteText
          aria-label={t('mob.space.note.lineLabel')}
          placeholder={placeholder}
          maxLength={LIMITS.itemText}
          editable={canWrite}
          autoFocus={takesFocus}
          returnKeyType="next"
          value={text}
          onChangeText={(typed) => edits.typeLine(id, typed)}
          onFocus={() => onMenu(undefined)}
          onBlur={() => edits.leaveLine(id)}
          onEnter={() => {
            // Sends the text now instead of after the pause, before the next line is started.
            edits.flushLine(id);
            // Return on a blank line starts no other, so empty lines don't pile up.
            if (!isBlank) onNext();
          }}
          style={done && [struckThrough, { color: c['fg-3'] }]}
        />
      </View>
      {canWrite && (
        <IconButton
          {...keepFocus}
          icon="more"
          size={20}
          label={t('mob.space.note.lineMore')}
          expanded={isOpen}
          onPress={() => onMenu(isOpen ? undefined : id)}
        />
      )}
    </View>
  );
}

interface LineMenuProps extends LineProps {
  isFirst: boolean;
  isLast: boolean;
  onDelete(): void;
}

/**
 * What is offered depends on how far the line has come. A fresh blank line can only be deleted;
 * with a text it can also get labels, and choosing one sends the line together with its waiting
 * text. Moving needs a stored item, because `moveLine` looks for its neighbours among those.
 */
function LineMenu({ line, edits, isFirst, isLast, onDelete }: LineMenuProps) {
  const { id, text, labels, isFresh } = line;
  const t = useT();
  return (
    <Card style={styles.menu}>
      {(!isFresh || text.trim() !== '') && (
        <ItemLabels
          heading={t('shared.space.itemLabels')}
          labels={labels}
          onChange={(next) => edits.labelLine(id, next)}
        />
      )}
      <Row gap="xs" wrap>
        {!isFresh && (
          <>
            <IconButton
              icon="arrowUp"
              label={t('mob.space.note.lineUp')}
              disabled={isFirst}
              onPress={() => edits.moveLine(id, -1)}
            />
            <IconButton
              icon="arrowDown"
              label={t('mob.space.note.lineDown')}
              disabled={isLast}
              onPress={() => edits.moveLine(id, 1)}
            />
          </>
        )}
        <TextButton
          tone="danger"
          icon="trash"
          label={t('mob.space.note.lineDelete')}
          onPress={onDelete}
          style={styles.atEnd}
        />
      </Row>
    </Card>
  );
}

/**
 * `menu` adds back the margin that `lines` takes away, so the card keeps to the edges of the
 * note's text.
 */
const styles = StyleSheet.create({
  // The boxes' touch areas reach into the gutter, so that the boxes line up with the text above.
  lines: { marginHorizontal: -space.md },
  row: { flexDirection: 'row', alignItems: 'flex-start' },
  fill: { flex: 1 },
  atEnd: { marginLeft: 'auto' },
  underText: { paddingHorizontal: TOUCH },
  menu: { marginHorizontal: space.md, marginBottom: space.sm, padding: space.md, gap: space.xs },
});
