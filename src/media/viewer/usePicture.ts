/** Finds the source of a message's picture: its local preview while that works, else the server's. */
import { useEffect, useMemo, useState } from 'react';
import type { MessageRow } from '#/model/records';
import { chatApi } from '#/net/clients';
import type { MediaSource } from '#/net/types';
import { imageBytesThere } from './imageBytesThere';

export interface Picture {
  source?: MediaSource;
  /** "cannotShow": the bytes are there but can't be decoded, so retrying is of no use. */
  problem?: 'failed' | 'cannotShow';
  onError(): void;
  retry(): void;
}

/** For one message; its component is keyed by the message's id. */
export function usePicture({ mediaId, preview }: MessageRow): Picture {
  const [fetched, setFetched] = useState<MediaSource>();
  const [broken, setBroken] = useState<MediaSource>();
  const [problem, setProblem] = useState<Picture['problem']>();
  const local = useMemo(() => (preview ? { uri: preview, headers: {} } : undefined), [preview]);
  const [failedPreview, setFailedPreview] = useState<MediaSource>();
  const usesLocal = local !== undefined && !(mediaId && failedPreview === local);
  const source = usesLocal ? local : fetched;

  useEffect(() => {
    if (source || problem || !mediaId) return;
    const request = new AbortController();
    chatApi.imageSource(mediaId, request.signal).then(
      (found) => request.signal.aborted || setFetched(found),
      () => request.signal.aborted || setProblem('failed'),
    );
    return () => request.abort();
  }, [source, problem, mediaId]);

  useEffect(() => {
    if (!broken) return;
    const check = new AbortController();
    void imageBytesThere(broken, check.signal).then((isThere) => {
      if (!check.signal.aborted) setProblem(isThere ? 'cannotShow' : 'failed');
    });
    return () => check.abort();
  }, [broken]);

  function onError() {
    if (usesLocal && mediaId) setFailedPreview(source);
    else setBroken(source);
  }

  function retry() {
    setFetched(undefined);
    setBroken(undefined);
    setProblem(undefined);
  }

  return { source, problem, onError, retry };
}
