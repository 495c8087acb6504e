/** Reads what the first frame depends on, then shows the app; the splash covers the time until then. */
import { useEffect, useState } from 'react';
import { FEATURES } from '#/app/features/list';
import { useLocale } from '#/i18n/locale';
import { appLife } from '#/platform/appLife';
import { App } from './App';
import { BehindLock } from './BehindLock';
import { RootBoundary } from './RootBoundary';

const SPLASH_MS = 5000;

appLife.splash.hold();
setTimeout(appLife.splash.hide, SPLASH_MS);

/** Read once. A new window in the same process must not lock the app or change its language. */
let startReads: Promise<unknown> | undefined;

const readAtStart = () => {
  const reads = FEATURES.flatMap((feature) => feature.readAtStart ?? []);
  return Promise.allSettled(reads.map(async (read) => read()));
};

export function Root() {
  const [isReady, setReady] = useState(false);
  const language = useLocale();
  useEffect(() => {
    startReads ??= readAtStart();
    void startReads.then(() => setReady(true));
  }, []);
  if (!isReady) return null;
  return (
    // The lock is outside the error boundary, so that a crash can't remove it.
    <BehindLock>
      <RootBoundary>
        {/* A new language remounts everything, because many texts are kept in state. */}
        <App key={language} />
      </RootBoundary>
    </BehindLock>
  );
}
