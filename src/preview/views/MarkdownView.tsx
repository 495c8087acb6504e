/** A markdown file as formatted text. Its formulas, diagrams and SVG blocks open on their own. */
import { memo } from 'react';
import { ScrollView } from 'react-native';
import { blockSource, type PreviewSource } from '#/model/messages/messageBlocks';
import { parseMarkdown } from '#/model/text/markdown';
import { AppText } from '#/ui/controls/AppText';
import { MessageText } from '#/ui/richText/MessageText';
import { GUTTER } from '#/ui/theme/tokens';

interface MarkdownViewProps {
  text: string;
  locked: boolean;
  bottom: number;
  onNested(source: PreviewSource): void;
}

const MAX_FORMATTED = 200_000;
const TEXT_SIZE = 15;

export const MarkdownView = memo(({ text, locked, bottom, onNested }: MarkdownViewProps) => {
  const blocks =
    text.length <= MAX_FORMATTED && parseMarkdown(text, { headings: true, max: MAX_FORMATTED });
  return (
    <ScrollView
      tabIndex={0}
      contentContainerStyle={{ padding: GUTTER, paddingBottom: GUTTER + bottom }}
    >
      {blocks ? (
        <MessageText
          isDocument
          blocks={blocks}
          size={TEXT_SIZE}
          locked={locked}
          onDraw={(index) => onNested(blockSource(blocks[index])!)}
        />
      ) : (
        <AppText size={TEXT_SIZE} cap="none" selectable={!locked}>
          {text}
        </AppText>
      )}
    </ScrollView>
  );
});
