/** Repeats a failed load when the connection is back or the app returns to the foreground. */
import { useEffect, useRef } from 'react';
import { offAll } from '#/base/listeners';
import { onAnswersBack } from '#/net/http/lostAnswers';
import { onReaderResume } from '#/net/http/readPolicy';
import { appLife } from '#/platform/appLife';

/** Pass `retry` only while there is something to load again, which is mostly after a failure. */
export function useRetryOnResume(retry: (() => void) | undefined): void {
  const latest = useRef(retry);
  latest.current = retry;
  useEffect(() => {
    // In the background, a video would start to play. The return to the foreground retries anyway.
    const retryFailed = () => appLife.state() === 'active' && latest.current?.();
    return offAll(onReaderResume(retryFailed), onAnswersBack(retryFailed));
  }, []);
}
