/** HTTP in the browser: the page's own client. A page has no device files to upload. */
import type { Fetch, Uploader } from './http.types';

export const http: { fetch: Fetch; upload: Uploader | null } = {
  // Looked up at each call, so that a stand-in set later is used.
  fetch: (input, init) => globalThis.fetch(input, init),
  upload: null,
};
