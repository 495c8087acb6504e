/** Edits one note. The header always says whether the edits have reached the space. */
import { type ReactNode, useCallback, useState } from 'react';
import { Keyboard, StyleSheet, View } from 'react-native';
import type { UserId } from '#/base/ids';
import { useT } from '#/i18n/t';
import type { TextKey } from '#/i18n/textKeys';
import { noteShareText } from '#/spaces/core/notes/shareTexts';
import { LIMITS } from '#/spaces/core/ops/limits';
import type { SpaceHandle } from '#/spaces/core/sync/useSpace';
import type { NotesState } from '#/spaces/core/types';
import { useSpaceBack } from '#/spaces/kit/spaceContexts';
import { ItemLabels, LabelBadges } from '#/spaces/notes/ItemLabels';
import { AppText } from '#/ui/controls/AppText';
import { TextButton } from '#/ui/controls/TextButton';
import { ErrorText } from '#/ui/controls/texts';
import { EmptyState } from '#/ui/feedback/EmptyState';
import { Notice } from '#/ui/feedback/Notice';
import { Body } from '#/ui/frame/Body';
import { SubHeader } from '#/ui/frame/SubHeader';
import { CappedScroll } from '#/ui/layout/CappedScroll';
import { Row, Stack } from '#/ui/layout/stacks';
import { fontSize, GUTTER, space as spacing } from '#/ui/theme/tokens';
import { Checklist } from './Checklist';
import { ColorChoice } from './ColorChoice';
import { NoteButtons } from './NoteButtons';
import { NoteText } from './NoteText';
import type { NoteEdits } from './noteEdits';
import { useConflict, useNoteEdits } from './useNoteEdits';

/**
 * Joins the stored note with what is typed but not yet sent, and lays out its texts, checklist,
 * labels and colour. `useNoteEdits` supplies the `edits` object that the parts write to, and each
 * render reads the lines and the save state back from it. A deleted note gives way to an empty
 * state with a way back. Members who only read see the same layout, without the controls for
 * writing and without empty checklist or label sections.
 */
export interface NoteEditorProps {
  /** The note need not exist yet. */
  noteId: string;
  meId: UserId;
  space: SpaceHandle<NotesState>;
  onShare(text: string): void;
  /** Whatever is typed is sent when the editor unmounts. */
  onClose(): void;
}

export function NoteEditor(props: NoteEditorProps) {
  const { noteId, space, onShare, onClose } = props;
  const { state, canWrite } = space;
  const t = useT();
  const { edits, error, setError } = useNoteEdits(noteId, space);
  // Keeps its identity between renders, so that typing doesn't draw the memoized ColorChoice
  // again.
  const setColor = useCallback((color: string | null) => edits.change({ color }), [edits]);
  // Stands above the early return because hooks must run in every render, so going back also works
  // from the screen of a deleted note.
  useSpaceBack(() => {
    onClose();
    return true;
  });
  const backLabel = t('mob.space.note.backToList');
  // The tombstone decides, not the absence from `state.notes`, since a note that was never created
  // is absent there too.
  if (state.tombstones.has(noteId)) {
    return (
      <EmptyState
        icon="trash"
        title={t('mob.space.note.gone')}
        action={{ label: backLabel, onPress: onClose }}
      />
    );
  }

  const note = state.notes.get(noteId);
  // Typed fields win over stored ones, each for itself. A stored title "Trip" and body "Pack" with
  // a waiting title "Trip 2" show "Trip 2" and "Pack". A new note without typed text gets two
  // empty strings.
  const { title = '', body = '' } = { ...note, ...edits.unsent() };
  const labels = note?.labels ?? [];
  // A line that the server refused stays, to be written again. Somebody who only reads can't do that.
  const lines = edits.lines().filter(({ isFresh }) => canWrite || !isFresh);
  // Read after `edits.lines()`, which tells the save state the ids of the lines that belong to
  // this note.
  const saveState = edits.saveState(space.pending);
  // Shares what is on screen, words not yet sent included, but leaves out blank lines.
  const share = () =>
    onShare(
      noteShareText(
        { title, body },
        lines.filter(({ text }) => text.trim()),
      ),
    );
  // An error that is still shown goes away as soon as the title or body is typed in again.
  function type(field: 'title' | 'body', text: string) {
    setError(undefined);
    edits.type(field, text);
  }
  return (
    <>
      <SubHeader
        live
        title={t(canWrite ? `mob.space.save.${saveState}` : 'mob.space.readOnlyShort')}
        danger={saveState === 'rejected'}
        backLabel={backLabel}
        onBack={onClose}
        right={
          <NoteButtons
            editable={canWrite ? note : undefined}
            edits={edits}
            onShare={share}
            onClose={onClose}
          />
        }
      />
      <ConflictBanner {...props} edits={edits} />
      <ErrorText style={styles.above}>{error}</ErrorText>
      <Body>
        <Texts {...{ title, body, canWrite }} isNew={!note} onType={type} />
        <Part heading={t('mob.space.note.checklist')} isShown={canWrite || lines.length > 0}>
          <Checklist {...{ edits, lines, canWrite }} />
        </Part>
        <Part heading={t('mob.space.note.labels')} isShown={canWrite || labels.length > 0}>
          {canWrite ? (
            <ItemLabels labels={labels} onChange={(next) => edits.change({ labels: next })} />
          ) : (
            <LabelBadges labels={labels} />
          )}
        </Part>
        <Part heading={t('mob.space.note.color')} isShown>
          <ColorChoice value={note?.color} disabled={!canWrite} onChange={setColor} />
        </Part>
      </Body>
    </>
  );
}

interface TextsProps {
  title: string;
  body: string;
  canWrite: boolean;
  isNew: boolean;
  onType(field: 'title' | 'body', text: string): void;
}

function Texts({ title, body, canWrite, isNew, onType }: TextsProps) {
  const t = useT();
  // Decided once, at the first render. The first words create the note and turn `isNew` false,
  // which must not change the focus setting of a field in use.
  const [takesFocus] = useState(isNew && canWrite);
  // The fields have no visible label, so the placeholder text also names them for screen readers.
  const named = (key: TextKey) => ({
    'aria-label': t(key),
    placeholder: t(key),
    editable: canWrite,
  });
  return (
    <View>
      <NoteText
        {...named('mob.space.note.titlePlaceholder')}
        maxLength={LIMITS.title}
        autoFocus={takesFocus}
        returnKeyType="done"
        value={title}
        onChangeText={(text) => onType('title', text)}
        onEnter={Keyboard.dismiss}
        style={styles.title}
      />
      <NoteText
        {...named('mob.space.note.bodyPlaceholder')}
        maxLength={LIMITS.body}
        minHeight={120}
        value={body}
        onChangeText={(text) => onType('body', text)}
      />
    </View>
  );
}

function Part({
  heading,
  isShown,
  children,
}: {
  heading: string;
  isShown: boolean;
  children: ReactNode;
}) {
  // The children are never mounted while hidden, so their hooks don't run and they keep no state.
  if (!isShown) return null;
  return (
    <Stack gap="xs">
      <AppText heading={2} size="meta" weight="600" tone="fg-3" style={styles.capitals}>
        {heading}
      </AppText>
      {children}
    </Stack>
  );
}

function ConflictBanner({ noteId, meId, space, edits }: NoteEditorProps & { edits: NoteEdits }) {
  const t = useT();
  // Gets the confirmed note and not `space.state`, because that one also contains this member's
  // pending operations.
  const { fields, dismiss } = useConflict(space.confirmed.notes.get(noteId), meId);
  if (fields.length === 0) return null;
  // Nothing waiting gives undefined, on which the `in` check below would throw.
  const unsent = edits.unsent() ?? {};
  // Can only drop words that are still waiting. If the title is in conflict and typed, the button
  // shows; once the pause of 700 ms has sent the title, only the other button is left. Waiting
  // title and body go together, while typed lines have their own buffer keys and stay.
  const takeTheirs = () => {
    edits.discardTyped();
    dismiss();
  };
  return (
    <View style={styles.above}>
      <CappedScroll share={0.22} tabIndex={0}>
        <Notice role="alert" tone="warn" icon="people">
          {t('mob.space.note.changedByOther')}
        </Notice>
      </CappedScroll>
      {/* One row, so that the text doesn't jump when the first button comes and goes with typing. */}
      <Row wrap style={styles.answers}>
        {fields.some((field) => field in unsent) && (
          <TextButton label={t('mob.space.note.useTheirs')} onPress={takeTheirs} />
        )}
        <TextButton label={t('mob.space.ok')} onPress={dismiss} />
      </Row>
    </View>
  );
}

/**
 * NoteText applies the style it is given after its own, so the line height of 28 replaces its 24
 * for the title.
 */
const styles = StyleSheet.create({
  above: { marginHorizontal: GUTTER, marginTop: spacing.sm },
  answers: { justifyContent: 'flex-end' },
  title: { fontSize: fontSize.heading, lineHeight: 28, fontWeight: '700' },
  capitals: { textTransform: 'uppercase', letterSpacing: 0.4 },
});
