/**
 * Fetches the preview of the link in the composer once typing has paused. Each link is fetched at
 * most once for each screen, and a request is aborted as soon as the link changes.
 */
import { createStore } from '#/base/store';
import { fetchPreview } from '#/model/bodies/fetchPreview';
import { type FetchedPreview, previewTarget } from '#/model/bodies/linkPreview';
import type { Fetch } from '#/platform/http.types';

const PAUSE_MS = 900;
const TIMEOUT_MS = 5000;

interface Shown {
  preview?: FetchedPreview;
  loading: boolean;
}

const NOTHING: Shown = { loading: false };

export function createLinkPreviewer(fetch: Fetch) {
  const shown = createStore(NOTHING);
  /** A page without a preview is cached as undefined. */
  const cache = new Map<string, FetchedPreview | undefined>();
  let link: string | undefined;
  let dismissed: string | undefined;
  let cancel = () => {};

  async function load(href: string, signal: AbortSignal) {
    shown.set({ loading: true });
    const preview = await fetchPreview(href, fetch, TIMEOUT_MS, signal);
    if (signal.aborted) return;
    cache.set(href, preview);
    shown.set({ preview, loading: false });
  }

  function restart() {
    cancel();
    const href = link === dismissed ? undefined : link;
    const preview = href ? cache.get(href) : undefined;
    shown.set(preview ? { preview, loading: false } : NOTHING);
    if (!href || cache.has(href)) return;
    const request = new AbortController();
    const timer = setTimeout(() => void load(href, request.signal), PAUSE_MS);
    cancel = () => {
      clearTimeout(timer);
      request.abort();
    };
  }

  return {
    shown,
    /** Sets the link to preview; undefined ends any request. */
    follow(next: string | undefined) {
      if (next === link) return;
      link = next;
      restart();
    },
    /** The preview on screen, provided that it belongs to this text. */
    previewFor: (text: string) => (link === previewTarget(text) ? shown.get().preview : undefined),
    dismiss() {
      dismissed = link;
      restart();
    },
    /** After a message was sent, a dismissed link gets its preview again. */
    reset() {
      link = undefined;
      dismissed = undefined;
      restart();
    },
  };
}
