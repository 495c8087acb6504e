/** The checklist of the open note. One line at a time shows its menu: labels, moving and deleting. */
import { useRef, useState } from 'react';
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
import { useTheme } from '#/ui/theme/theme';
import { space, TOUCH } from '#/ui/theme/tokens';
import { NoteText } from './NoteText';
import type { Line, NoteEdits } from './noteEdits';

export interface ChecklistProps {
  edits: NoteEdits;
  lines: readonly Line[];
  canWrite: boolean;
}

export function Checklist({ edits, lines, canWrite }: ChecklistProps) {
  const t = useT();
  const [focusId, setFocusId] = useState<string>();
  const [openId, setOpenId] = useState<string>();
  const mayWrite = useRef(canWrite);
  mayWrite.current = canWrite;
  const addLine = () => setFocusId(edits.addLine());

  async function remove(id: string) {
    const [title, body] = [
      t('shared.space.checklistDeleteTitle'),
      t('shared.space.checklistDeleteBody'),
    ];
    // Closing the menu first also keeps a second press from asking again.
    setOpenId(undefined);
    const isSure = await confirmAsk(title, body, t('mob.space.note.lineDelete'), {
      destructive: true,
    });
    if (isSure && mayWrite.current) edits.removeLine(id);
  }

  const lastItem = lines.findLastIndex(({ isFresh }) => !isFresh);
  return (
    <View style={styles.lines}>
      {lines.map((line, index) => {
        const isOpen = canWrite && line.id === openId;
        return (
          <View key={line.id}>
            <LineRow
              {...{ line, edits, canWrite, isOpen }}
              takesFocus={line.id === focusId}
              onMenu={(opens) => setOpenId(opens ? line.id : undefined)}
              onNext={addLine}
            />
            {isOpen ? (
              <LineMenu
                {...{ line, edits }}
                isFirst={index === 0}
                isLast={index === lastItem}
                onDelete={() => remove(line.id)}
              />
            ) : (
              <View style={styles.underText}>
                <LabelBadges labels={line.labels} />
              </View>
            )}
          </View>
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
  onMenu(opens: boolean): void;
  onNext(): void;
}

function LineRow({ line, edits, canWrite, takesFocus, isOpen, onMenu, onNext }: LineRowProps) {
  const { id, text, done, isFresh } = line;
  const t = useT();
  const { c } = useTheme();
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
          onFocus={() => onMenu(false)}
          onBlur={() => edits.leaveLine(id)}
          onEnter={() => {
            edits.flushLine(id);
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
          onPress={() => onMenu(!isOpen)}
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

const styles = StyleSheet.create({
  // The boxes' touch areas reach into the gutter, so that the boxes line up with the text above.
  lines: { marginHorizontal: -space.md },
  row: { flexDirection: 'row', alignItems: 'flex-start' },
  fill: { flex: 1 },
  atEnd: { marginLeft: 'auto' },
  underText: { paddingHorizontal: TOUCH },
  menu: { marginHorizontal: space.md, marginBottom: space.sm, padding: space.md, gap: space.xs },
});
