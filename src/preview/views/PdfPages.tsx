/** The pages of a PDF as a strip. A page is drawn only when it comes near the screen. */
import { useEffect, useMemo, useState } from 'react';
import { FlatList, PixelRatio, ScrollView, StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import type { PdfDocument } from '#/platform/documents/pdfNative.types';
import { AppText } from '#/ui/controls/AppText';
import { Button } from '#/ui/controls/Button';
import { Spinner } from '#/ui/controls/Spinner';
import { useTheme } from '#/ui/theme/theme';
import { space } from '#/ui/theme/tokens';

/**
 * A vertical list of page sheets sits inside a horizontal scroll view, so a sheet wider than the
 * window can be moved sideways. Each sheet asks the document for the ratio of its page, keeps the
 * A4 shape until the answer comes, and then mounts `pdf.Page`, which reports through `onResult`.
 * If either step fails, the sheet shows a retry button, which sets the status back to `drawing`
 * and so starts the work again.
 */
const MAX_PIXEL_WIDTH = 2000;
/**
 * Height divided by width for an upright A4 page.
 */
const A4_RATIO = Math.SQRT2;
/** A page that is still taller is fitted into this shape, which bounds its memory. */
const MAX_RATIO = 4;

interface PdfPagesProps {
  pdf: PdfDocument;
  /** The width of a page; more than the window's while zoomed. */
  width: number;
  bottom: number;
}

export function PdfPages({ pdf, width, bottom }: PdfPagesProps) {
  const { c } = useTheme();
  // Page indexes start at 0, so three pages give `[0, 1, 2]`. Texts and labels show the index plus
  // 1.
  const pages = useMemo(() => Array.from({ length: pdf.pages }, (_, index) => index), [pdf]);
  return (
    <ScrollView horizontal tabIndex={0} style={{ backgroundColor: c.control }}>
      <View style={{ width }}>
        <FlatList
          tabIndex={0}
          data={pages}
          keyExtractor={String}
          initialNumToRender={2}
          maxToRenderPerBatch={2}
          windowSize={5}
          contentContainerStyle={{ paddingBottom: bottom }}
          renderItem={({ item }) => <PdfSheet pdf={pdf} index={item} width={width} />}
        />
      </View>
    </ScrollView>
  );
}

function PdfSheet({ pdf, index, width }: { pdf: PdfDocument; index: number; width: number }) {
  const t = useT();
  const { c } = useTheme();
  const [ratio, setRatio] = useState<number>();
  const [status, setStatus] = useState<'drawing' | 'drawn' | 'failed'>('drawing');
  const hasFailed = status === 'failed';
  // `hasFailed` is a dependency so that a retry, which turns it false, asks for the ratio again.
  // Zero, a negative number and NaN all fail the `found > 0` test and count as a failure. A ratio
  // of 6 is stored as 4.
  useEffect(() => {
    if (hasFailed) return;
    pdf.ratioOf(index).then(
      (found) => (found > 0 ? setRatio(Math.min(found, MAX_RATIO)) : setStatus('failed')),
      () => setStatus('failed'),
    );
  }, [pdf, index, hasFailed]);
  // Beyond the pixel limit, the page is drawn smaller and then enlarged.
  const drawnWidth = Math.min(width, MAX_PIXEL_WIDTH / PixelRatio.get());
  // The height follows the full width, not the drawn one. At a pixel ratio of 2 the drawing limit
  // is 1000, so a sheet 1500 wide is drawn at 1000 and scaled by 1.5 from its top left corner.
  const height = width * (ratio ?? A4_RATIO);
  // A failed page is unmounted, so a retry mounts a new one. The key is the drawn width: a zoom
  // below the limit remounts the page, while a zoom beyond it changes only the scale.
  return (
    <View style={[styles.sheet, { width, height, backgroundColor: c.surface }]}>
      {status === 'drawing' && <Spinner />}
      {hasFailed && (
        <>
          <AppText tone="fg-2" aria-live="polite">
            {t('shared.preview.pdfPageBad', { page: index + 1 })}
          </AppText>
          <Button label={t('shared.historySend.retry')} onPress={() => setStatus('drawing')} />
        </>
      )}
      {!hasFailed && ratio !== undefined && (
        <View
          accessible
          role="img"
          aria-label={String(index + 1)}
          style={[styles.page, { transform: [{ scale: width / drawnWidth }] }]}
        >
          <pdf.Page
            key={drawnWidth}
            index={index}
            width={drawnWidth}
            height={drawnWidth * ratio}
            onResult={setStatus}
          />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  sheet: { alignItems: 'center', justifyContent: 'center', gap: space.md, marginBottom: space.sm },
  page: { position: 'absolute', top: 0, left: 0, transformOrigin: 'top left' },
});
