/** PDF pages by pdf.js, on canvases. Scripts and links in a file stay inert. */
import { GlobalWorkerOptions, getDocument, type PDFDocumentProxy } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { useEffect, useRef } from 'react';
import { localAddresses } from '#/platform/localAddresses';
import type { PdfPageProps, PdfRenderer } from './pdfNative.types';

// Must be set before the first `getDocument` starts a worker.
GlobalWorkerOptions.workerSrc = workerUrl;

/** Character maps, standard fonts and picture decoders; each is fetched when a file needs it. */
const DATA_URLS = import.meta.glob<string>(
  '/node_modules/pdfjs-dist/{cmaps,standard_fonts,wasm}/*.{bcmap,pfb,ttf,wasm}',
  { query: '?url&no-inline', import: 'default', eager: true, exhaustive: true },
);

/**
 * pdf.js creates this itself and asks it for data files by bare name.
 */
class BundledData {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    // The slash makes the whole name match: `b.ttf` must not find `/ab.ttf`.
    const path = Object.keys(DATA_URLS).find((known) => known.endsWith(`/${filename}`));
    if (!path) throw new Error(`The PDF renderer has no file "${filename}".`);
    return new Uint8Array(await (await fetch(DATA_URLS[path]!)).arrayBuffer());
  }
}

export const pdfNative: PdfRenderer = {
  async open(uri) {
    const task = getDocument({
      data: await localAddresses.read(uri),
      isEvalSupported: false,
      useWorkerFetch: false,
      BinaryDataFactory: BundledData,
    });
    const close = () => void task.destroy();
    // After a failed opening the caller has no document to close, so the task is destroyed here.
    const pdf = await task.promise.catch((error) => {
      close();
      throw error;
    });
    return {
      pages: pdf.numPages,
      async ratioOf(index) {
        // pdf.js counts pages from 1.
        const { width, height } = (await pdf.getPage(index + 1)).getViewport({ scale: 1 });
        return height / width;
      },
      Page: (props) => <PageCanvas pdf={pdf} {...props} />,
      close,
    };
  },
};

function PageCanvas({
  pdf,
  index,
  width,
  height,
  onResult,
}: PdfPageProps & { pdf: PDFDocumentProxy }) {
  const ref = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const canvas = ref.current!;
    // Each run of the effect has its own controller, so a late step can tell that its page or size
    // is outdated.
    const shown = new AbortController();
    async function draw() {
      const page = await pdf.getPage(index + 1);
      if (shown.signal.aborted) return;
      const size = page.getViewport({ scale: 1 });
      // The tighter side decides. A page of 600 by 800 in a box of 300 by 300 at density 2 gets
      // min(0.5, 0.375) * 2 = 0.75, so a canvas of 450 by 600.
      const scale = Math.min(width / size.width, height / size.height) * devicePixelRatio;
      const viewport = page.getViewport({ scale });
      canvas.width = Math.round(viewport.width);
      canvas.height = Math.round(viewport.height);
      const rendering = page.render({ canvas, viewport });
      // Two renderings must not share the canvas, so the old one is cancelled before the next
      // begins.
      shown.signal.addEventListener('abort', () => rendering.cancel());
      await rendering.promise;
      page.cleanup();
    }
    // Cancelling rejects the rendering, which must not count as a failure.
    const report = (result: 'drawn' | 'failed') => () => shown.signal.aborted || onResult(result);
    draw().then(report('drawn'), report('failed'));
    // A new `onResult` also restarts the drawing, so callers should keep that function stable.
    return () => shown.abort();
  }, [pdf, index, width, height, onResult]);
  return <canvas ref={ref} style={{ width, height, objectFit: 'contain' }} />;
}
