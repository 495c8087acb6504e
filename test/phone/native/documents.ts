/** The PDF renderer, the web view that shows the drawing page, and the asset that the page is. */
import { copyFileSync, readFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { standIn } from '../harness/standIn';

/**
 * Stands in for three native modules behind document screens. The asset download copies a file
 * into the phone's cache, the PDF module reads page sizes from a file's text, and the web view
 * says `ready` on mount. A later `postMessage` is parsed into `drawings` first, and `drawn` is
 * emitted afterwards.
 */
export const documents = standIn({
  /** The messages that the drawing page has received. */
  state: () => ({ drawings: [] as { kind: string; source: string }[] }),
  install: (host, state) => ({
    expo: {
      ExpoAsset: {
        async downloadAsync(_resource: string, _hash: string, type: string) {
          const copy = `${host.storage}/cache/ExponentAsset.${type}`;
          copyFileSync(`assets/drawing.${type}`, copy);
          return pathToFileURL(copy).href;
        },
      },
    },
    reactNative: {
      RNCWebViewModule: {},
      NativePdfUtil: {
        async getPageSizes(path: string) {
          // Latin-1 turns every byte into one character, so binary content cannot upset the
          // search. `MediaBox [0 0 595 842]` yields one page of 595 by 842.
          const boxes = [...readFileSync(path, 'latin1').matchAll(/MediaBox \[0 0 (\d+) (\d+)/g)];
          if (boxes.length === 0) throw new Error('The file is not a PDF.');
          return boxes.map(([, width, height]) => ({
            width: Number(width),
            height: Number(height),
          }));
        },
      },
    },
    views: {
      RNCWebView: {
        onMount: (view) => view.emit('onMessage', { data: 'ready' }),
        onCommand(view, command, [message]) {
          if (command !== 'postMessage') return;
          state.drawings.push(JSON.parse(message as string));
          host.later(() => view.emit('onMessage', { data: 'drawn' }));
        },
      },
    },
  }),
});
