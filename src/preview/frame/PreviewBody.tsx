/** Chooses the body of the preview by the load's status and the chosen view. */
import { useCallback } from 'react';
import type { TextKey } from '#/i18n/textKeys';
import type { PreviewKind } from '#/model/files/previewText';
import type { PreviewSource } from '#/model/messages/messageBlocks';
import { DocView } from '#/preview/document/DocView';
import { LineGrid } from '#/preview/lines/LineGrid';
import { type Choose, isDrawingView } from '#/preview/previewState';
import { hasVisibleBlock } from '#/preview/readers/word/hasVisibleBlock';
import { TableView } from '#/preview/table/TableView';
import type { PreviewContent } from '#/preview/usePreviewContent';
import { DrawingView } from '#/preview/views/DrawingView';
import { MarkdownView } from '#/preview/views/MarkdownView';
import { PdfPages } from '#/preview/views/PdfPages';
import { ZipView } from '#/preview/views/ZipView';
import { NotShown, Opening } from './statusViews';

/**
 * Picks one component for the whole area under the header. The load's status decides first, and
 * each status but 'ready' leads straight to a view or a message. For 'ready', `ReadyBody` goes on
 * by what the file holds and by the chosen view. Choices made within a body, such as a sort order
 * or a nested source, go back through `choose`.
 */
interface PreviewBodyProps {
  content: PreviewContent;
  choose: Choose;
  locked: boolean;
  /** The window's width between its insets. */
  width: number;
  /** The window's bottom inset. */
  bottom: number;
  onRetry(): void;
  onOpen?(): void;
}

/**
 * Messages for the status 'binary' where the kind promised something readable. Kinds without an
 * entry get the general message.
 */
const UNREADABLE: Partial<Record<PreviewKind, TextKey>> = {
  xlsx: 'shared.preview.officeBad',
  docx: 'shared.preview.officeBad',
  zip: 'shared.preview.zipBad',
  pdf: 'shared.preview.pdfBad',
};

export function PreviewBody(props: PreviewBodyProps) {
  const { content, width, bottom, onRetry, onOpen } = props;
  const { load, kind, state } = content;
  switch (load.status) {
    case 'loading':
      return <Opening />;
    case 'toobig':
      return <NotShown reasonKey="shared.preview.tooBig" onOpen={onOpen} />;
    case 'failed':
      return <NotShown reasonKey="shared.preview.failed" onRetry={onRetry} onOpen={onOpen} />;
    case 'binary':
      return <NotShown reasonKey={UNREADABLE[kind] ?? 'shared.preview.binary'} onOpen={onOpen} />;
    case 'zip':
      return <ZipView entries={content.entries} bottom={bottom} />;
    case 'pdf':
      // Zooming works through the width alone: 400 at a zoom of 1.5 gives pages 600 wide.
      return <PdfPages pdf={load.pdf} width={width * state.zoom} bottom={bottom} />;
    case 'ready':
      return <ReadyBody {...props} />;
  }
}

/**
 * The checks run from the most specific to the most general: workbook, table, drawing, lines,
 * document and last Markdown. Each relies on the ones before it having returned.
 */
function ReadyBody({ content, choose, locked, width, bottom, onOpen }: PreviewBodyProps) {
  const { file, table, sheetTable, listed, state } = content;
  const { view } = state;
  // Keeps the same function between renders for as long as `choose` stays the same.
  const onNested = useCallback((nested: PreviewSource) => choose({ nested }), [choose]);
  const frame = { locked, width, bottom };
  if (file.book) {
    // Undefined and other empty values differ here: undefined means that the sheet is still to
    // come, while null means that it can't be shown. The two checks must stay in this order.
    if (sheetTable === undefined) return <Opening />;
    if (!sheetTable) return <NotShown reasonKey="shared.preview.officeBad" onOpen={onOpen} />;
    // A sheet without rows still counts as filled if it has a figure or notes.
    const isEmpty = !(sheetTable.rows.length || sheetTable.figures?.length || sheetTable.notes);
    if (isEmpty) return <NotShown reasonKey="shared.preview.emptySheet" />;
  }
  // A table wins over the chosen view. Its key changes with the sheet and the list, so another one
  // mounts a new `TableView` instead of taking over the old one's state.
  if (table) {
    return (
      <TableView
        key={`${state.sheet}:${state.list}`}
        {...{ table, listed, onNested, ...frame }}
        query={state.query}
        sort={state.sort}
        onSort={(sort) => choose({ sort })}
      />
    );
  }
  if (isDrawingView(view)) return <DrawingView key={view} kind={view} text={file.text} />;
  // From here on the view is 'formatted'.
  if (view !== 'formatted') return <LineGrid key={view} content={content} {...frame} />;
  if (file.doc) {
    // A document can have blocks and still nothing to see, which would leave a blank page without
    // this check.
    if (hasVisibleBlock(file.doc.blocks)) return <DocView blocks={file.doc.blocks} {...frame} />;
    return <NotShown reasonKey="shared.preview.nothingShown" onOpen={onOpen} />;
  }
  return <MarkdownView text={file.text} locked={locked} bottom={bottom} onNested={onNested} />;
}
