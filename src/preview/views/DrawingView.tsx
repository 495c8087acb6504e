/** An SVG picture, a formula or a diagram, drawn from its text in a page without any access. */
import { useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '#/i18n/t';
import { MAX_FORMULA_LENGTH, safeDiagramSource, svgDataUri } from '#/model/files/drawingSources';
import { NotShown, Opening } from '#/preview/frame/statusViews';
import type { DrawingKind } from '#/preview/previewState';
import { lazyScreen } from '#/ui/frame/lazyScreen';
import { useTheme } from '#/ui/theme/theme';

const DiagramView = lazyScreen(
  async () => (await import('#/platform/documents/DiagramView')).DiagramView,
);

const KINDS = {
  image: {
    sourceOf: svgDataUri,
    label: 'shared.preview.image',
    failed: 'shared.preview.imageBad',
  },
  formula: {
    // A formula of exactly the maximum length still passes. A longer one gives no source and so
    // ends in the failure notice.
    sourceOf: (text: string) => (text.length <= MAX_FORMULA_LENGTH ? text : undefined),
    label: 'shared.preview.formula',
    failed: 'shared.preview.formulaBad',
  },
  diagram: {
    sourceOf: safeDiagramSource,
    label: 'shared.md.diagram',
    failed: 'shared.preview.diagramBad',
  },
} as const;

/**
 * Turns the text into a source for its kind and hands it to `DiagramView`, which reports back
 * through `setStatus`. Without a source, nothing is mounted and the notice for this kind appears
 * at once.
 */
export function DrawingView({ kind, text }: { kind: DrawingKind; text: string }) {
  const t = useT();
  const { c, name: scheme } = useTheme();
  const [status, setStatus] = useState<'drawing' | 'drawn' | 'failed'>('drawing');
  const { sourceOf, label, failed } = KINDS[kind];
  // Keeps its identity when only the status changes, so the report of a result doesn't pass on a
  // new drawing. The colours belong to it, so a change of theme does.
  const diagram = useMemo(() => {
    const source = sourceOf(text);
    return source && { kind, source, scheme, ink: c.fg, ground: c.surface };
  }, [kind, text, sourceOf, scheme, c]);
  if (!diagram || status === 'failed') return <NotShown reasonKey={failed} />;
  // The view must be mounted while it still draws, since the result comes from it. Until then the
  // cover lies on top and lets touches through.
  return (
    <>
      <DiagramView diagram={diagram} label={t(label)} onResult={setStatus} />
      {status === 'drawing' && (
        <View style={styles.cover}>
          <Opening />
        </View>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  cover: { position: 'absolute', inset: 0, pointerEvents: 'none' },
});
