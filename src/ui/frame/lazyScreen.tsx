/** Screens whose code is loaded on first use, so that they cost nothing at start. */
import { type ComponentType, useEffect, useState } from 'react';
import { createStore, useStore } from '#/base/store';
import { LoadFailed } from '#/ui/feedback/LoadFailed';

/** Renders nothing until the code is there, or a retry in its place. Sheets use `lazySheet`. */
export function lazyScreen<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  const loaded = createStore<ComponentType<Props> | undefined>(undefined);
  // biome-ignore lint/correctness/noComponentHookFactories: it is only called at module level.
  return function LazyScreen(props: Props) {
    const Screen = useStore(loaded);
    const [hasFailed, setFailed] = useState(false);
    const isMissing = !Screen;
    useEffect(() => {
      if (isMissing && !hasFailed) load().then(loaded.set, () => setFailed(true));
    }, [isMissing, hasFailed]);
    if (Screen) return <Screen {...props} />;
    return hasFailed ? <LoadFailed onRetry={() => setFailed(false)} /> : null;
  };
}
