/** Screens whose code is loaded on first use, so that they cost nothing at start. */
import { type ComponentType, useEffect, useState } from 'react';
import { createStore, useStore } from '#/base/store';
import { LoadFailed } from '#/ui/feedback/LoadFailed';
import { RenderBoundary } from '#/ui/feedback/RenderBoundary';

/**
 * Renders nothing until the code is there. A retry takes the place of a screen that can't be loaded
 * or rendered. Sheets use `lazySheet`.
 */
export function lazyScreen<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  const loaded = createStore<ComponentType<Props> | undefined>(undefined);
  // biome-ignore lint/correctness/noComponentHookFactories: it is only called at module level.
  return function LazyScreen(props: Props) {
    const Screen = useStore(loaded);
    const [hasFailed, setFailed] = useState(false);
    const [attempt, setAttempt] = useState(0);
    const isMissing = !Screen;
    useEffect(() => {
      if (isMissing && !hasFailed) load().then(loaded.set, () => setFailed(true));
    }, [isMissing, hasFailed]);
    if (!Screen) return hasFailed ? <LoadFailed onRetry={() => setFailed(false)} /> : null;
    return (
      <RenderBoundary
        item={attempt}
        failed={() => <LoadFailed onRetry={() => setAttempt(attempt + 1)} />}
      >
        <Screen {...props} />
      </RenderBoundary>
    );
  };
}
