/** The scrolling content of a screen, page or sheet: gutters at the sides, a gap between children. */
import { ScrollView, type ScrollViewProps, StyleSheet } from 'react-native';
import { RowInset } from '#/ui/layout/rowInset';
import { GUTTER, space } from '#/ui/theme/tokens';

/** Forms and settings get hard to read when they span a tablet's width. */
const MAX_WIDTH = 720;

/** The centred column of a body, also for the content of a list that stands in its place. */
export const bodyColumn = { width: '100%', maxWidth: MAX_WIDTH, alignSelf: 'center' } as const;

export interface BodyProps extends ScrollViewProps {
  gap?: keyof typeof space;
  /** No gutters and no gaps, for rows that reach the edges. */
  flush?: boolean;
  ref?: React.Ref<ScrollView>;
}

export function Body({ gap = 'lg', flush, contentContainerStyle, children, ...rest }: BodyProps) {
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      {...rest}
      contentContainerStyle={[
        styles.content,
        !flush && { padding: GUTTER, gap: space[gap] },
        contentContainerStyle,
      ]}
    >
      <RowInset value={flush ? GUTTER : 0}>{children}</RowInset>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  content: { flexGrow: 1, ...bodyColumn },
});
