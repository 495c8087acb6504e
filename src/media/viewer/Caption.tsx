/** A caption under the stage. A long one is folded, and opens over the lower part of the viewer. */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { ON_MEDIA } from '#/media/onMedia';
import { AppText, type AppTextProps } from '#/ui/controls/AppText';
import { Tap } from '#/ui/controls/Tap';
import { TextButton } from '#/ui/controls/TextButton';
import { GUTTER, space } from '#/ui/theme/tokens';

/**
 * Sets the fold. A caption of up to this many lines shows whole and gets no button.
 */
const FOLDED_LINES = 3;
const MIN_HEIGHT = 64;

/**
 * The hidden measuring copy, the folded copy and the opened copy share this style. If they
 * differed, comparing the first two heights would say nothing about the number of lines.
 */
const Words = (props: AppTextProps) => <AppText size="input" cap="none" {...props} />;

export function Caption({ text }: { text: string }) {
  const t = useT();
  const [wholeHeight, setWholeHeight] = useState(0);
  const [foldedHeight, setFoldedHeight] = useState(Number.POSITIVE_INFINITY);
  const [isOpen, setOpen] = useState(false);
  const folded = (
    <Words
      numberOfLines={FOLDED_LINES}
      onLayout={({ nativeEvent }) => setFoldedHeight(nativeEvent.layout.height)}
    >
      {text}
    </Words>
  );
  // The folded block stays mounted while the overlay is open, so the stage above keeps its height.
  // It is then hidden from screen readers, which would otherwise read the text twice.
  return (
    <>
      <View aria-hidden={isOpen} style={[styles.column, styles.block]}>
        <View aria-hidden style={styles.measure}>
          <Words onLayout={({ nativeEvent }) => setWholeHeight(nativeEvent.layout.height)}>
            {text}
          </Words>
        </View>
        {wholeHeight > foldedHeight + 1 ? (
          <Tap
            feedback="none"
            role="button"
            accessibilityHint={t('shared.preview.readMore')}
            disabled={isOpen}
            onPress={() => setOpen(true)}
          >
            {folded}
            <AppText weight="600" tone="accent">
              {t('shared.preview.readMore')}
            </AppText>
          </Tap>
        ) : (
          folded
        )}
      </View>
      {isOpen && (
        <View style={styles.overlay}>
          <ScrollView tabIndex={0} contentContainerStyle={styles.column}>
            <Words selectable>{text}</Words>
          </ScrollView>
          <View style={styles.less}>
            <TextButton label={t('shared.preview.readLess')} onPress={() => setOpen(false)} />
          </View>
        </View>
      )}
    </>
  );
}

/**
 * `measure` is inset by the same GUTTER that pads `column`, so the hidden copy wraps exactly like
 * the folded one. `block` clips it, as it can be much taller.
 */
const styles = StyleSheet.create({
  column: {
    width: '100%',
    maxWidth: 720,
    alignSelf: 'center',
    paddingHorizontal: GUTTER,
    paddingVertical: space.md,
  },
  block: { minHeight: MIN_HEIGHT, justifyContent: 'center', overflow: 'hidden' },
  measure: {
    position: 'absolute',
    top: 0,
    left: GUTTER,
    right: GUTTER,
    opacity: 0,
    pointerEvents: 'none',
  },
  overlay: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    maxHeight: '70%',
    backgroundColor: ON_MEDIA.backdrop,
  },
  less: { alignSelf: 'center' },
});
