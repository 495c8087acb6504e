/** Reads what the first frame depends on, then shows the app; the splash covers the time until then. */
import { useEffect, useState } from 'react';
import { useLocale } from '#/i18n/locale';
import { appLife } from '#/platform/appLife';
import { App } from './App';
import { readPreferences } from './preferences';
import { RootBoundary } from './RootBoundary';

const SPLASH_MS = 5000;

appLife.splash.hold();
setTimeout(appLife.splash.hide, SPLASH_MS);

export function Root() {
  const [isReady, setReady] = useState(false);
  const language = useLocale();
  useEffect(() => {
    void readPreferences().then(() => setReady(true));
  }, []);
  if (!isReady) return null;
  return (
    <RootBoundary>
      {/* A new language builds everything anew: texts stand in many places that nobody redraws. */}
      <App key={language} />
    </RootBoundary>
  );
}
