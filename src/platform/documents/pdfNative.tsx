/** PDF pages by Android's own renderer, which opens the file anew for every page. */
import { PdfUtil, PdfView } from 'react-native-pdf-light';
import type { PdfRenderer } from './pdfNative.types';

export const pdfNative: PdfRenderer = {
  async open(uri) {
    const sizes = await PdfUtil.getPageSizes(uri);
    return {
      pages: sizes.length,
      ratioOf: async (index) => sizes[index]!.height / sizes[index]!.width,
      Page: ({ index, width, height, onResult }) => (
        <PdfView
          source={uri}
          page={index}
          resizeMode="contain"
          style={{ width, height }}
          onLoadComplete={() => onResult('drawn')}
          onError={() => onResult('failed')}
        />
      ),
      close() {},
    };
  },
};
