/** HTTP in the browser. There is no native file upload. */
import type { Fetch, Uploader } from './http.types';

export const http: { fetch: Fetch; upload: Uploader | null } = {
  // Looked up at each call, so that a stand-in set later is used.
  fetch: (input, init) => globalThis.fetch(input, init),
  upload: null,
};
