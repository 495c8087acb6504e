/** Sheets whose code is loaded on first use. They have no place in the layout to show a failure. */
import { type ComponentType, useEffect, useRef } from 'react';
import { createStore, useStore } from '#/base/store';
import { t } from '#/i18n/t';
import { confirmAsk } from '#/ui/overlays/dialogs';

interface SheetProps {
  visible?: boolean;
  onClose?(): void;
}

const askToRetry = () =>
  confirmAsk(t('mob.app.noticeTitle'), t('mob.common.loadFailed'), t('mob.common.retry'));

/**
 * A failed load offers a retry in a dialog. Declining closes the sheet, so it can open again.
 * For a sheet that is always mounted, `isOpen` delays the load until it first opens.
 */
export function lazySheet<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  isOpen: (props: Props & SheetProps) => boolean = ({ visible }) => visible !== false,
): ComponentType<Props> {
  const loaded = createStore<ComponentType<Props> | undefined>(undefined);
  // biome-ignore lint/correctness/noComponentHookFactories: it is only called at module level.
  return function LazySheet(props: Props & SheetProps) {
    const Sheet = useStore(loaded);
    const close = useRef(props.onClose);
    close.current = props.onClose;
    const isMissing = !Sheet && isOpen(props);
    useEffect(() => {
      if (!isMissing) return;
      let isWanted = true;
      const attempt = (): Promise<void> =>
        load().then(loaded.set, async () => {
          const shouldRetry = isWanted && (await askToRetry());
          if (isWanted) return shouldRetry ? attempt() : close.current?.();
        });
      void attempt();
      return () => {
        isWanted = false;
      };
    }, [isMissing]);
    return Sheet ? <Sheet {...props} /> : null;
  };
}
