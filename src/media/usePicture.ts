/** Finds the source of a message's picture: its local preview while that works, else the server's. */
import { useEffect, useState } from 'react';
import type { MessageRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import type { MediaSource } from '#/net/types';
import { useRetryOnResume } from '#/ui/state/useRetryOnResume';
import { imageBytesThere } from './imageBytesThere';

export interface Picture {
  source?: MediaSource;
  /** "cannotShow": the bytes are there but can't be decoded, so retrying is of no use. */
  problem?: 'failed' | 'cannotShow';
  onError(): void;
  /** When the user asks for it, the download doesn't wait for others. */
  retry(byUser?: boolean): void;
}

interface Search {
  source?: MediaSource;
  /** The row's preview that was taken last. It stays on screen when the row drops it. */
  preview?: string;
  /** A source from the server has already been forgotten and requested again. */
  isReloaded?: boolean;
  /** The source failed to render, and nothing else is left to try. */
  isBroken?: boolean;
  problem?: Picture['problem'];
  /** The user has asked for this picture. */
  byUser?: boolean;
}

function firstSearch({ mediaId, preview }: MessageRow): Search {
  if (preview) return { preview, source: { uri: preview, headers: {} } };
  return { source: (mediaId && chatApi.cachedMediaSource(mediaId)) || undefined };
}

/** Pictures of the messages on screen are downloaded before those of the others. */
export const loadFirst = (onScreen: MessageRow[]) =>
  chatApi.loadFirst(onScreen.flatMap(({ mediaId }) => mediaId ?? []));

/**
 * For one message; its component is keyed by the message's id. With `byUser`, the user has asked for
 * this picture, so its download doesn't wait for others.
 */
export function usePicture(m: MessageRow, byUser = false): Picture {
  const { mediaId } = m;
  const [search, setSearch] = useState(() => firstSearch(m));
  const { source, preview, isReloaded, isBroken, problem } = search;
  const isUrgent = byUser || search.byUser;
  const isPreview = source !== undefined && source.uri === preview;
  if (m.preview && m.preview !== preview) setSearch(firstSearch(m));
  // A preview that failed while the picture was being sent gives way to the uploaded picture.
  else if (isPreview && isBroken && mediaId) setSearch({ preview });

  useEffect(() => {
    if (problem) return;
    const request = new AbortController();
    const learn = (part: Search) =>
      request.signal.aborted || setSearch((now) => ({ ...now, ...part }));
    if (source && isBroken) {
      void imageBytesThere(source, request.signal).then((isThere) =>
        learn({ problem: isThere ? 'cannotShow' : 'failed' }),
      );
    } else if (!source && mediaId) {
      chatApi.imageSource(mediaId, request.signal, isUrgent).then(
        (found) => learn({ source: found }),
        () => learn({ problem: 'failed' }),
      );
    }
    return () => request.abort();
  }, [source, isBroken, problem, mediaId, isUrgent]);

  function onError() {
    if (!source || isPreview || isReloaded || !mediaId) {
      setSearch({ ...search, isBroken: true });
      return;
    }
    chatApi.forgetMediaSource(mediaId, source.uri);
    setSearch({ preview, isReloaded: true });
  }

  const retry = (isUserRetry?: boolean) =>
    setSearch(mediaId ? { preview, byUser: isUserRetry } : firstSearch(m));
  useRetryOnResume(problem === 'failed' ? retry : undefined);
  return { source, problem, onError, retry };
}
