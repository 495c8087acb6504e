/**
 * Messages and questions of the whole app. `Alert` has the interface of React Native's. While a
 * `DialogHost` is mounted, dialogs are queued for it, oldest first; otherwise the system shows
 * them.
 */
import type { AlertButton, AlertOptions } from 'react-native';
import { createStore } from '#/base/store';
import { t } from '#/i18n/t';
import { lockStamp } from '#/lock/appLock';
import { systemAlert } from './systemAlert';

export interface QueuedDialog {
  id: number;
  title: string;
  message?: string;
  buttons: AlertButton[];
  options?: AlertOptions;
}

const queue = createStore<readonly QueuedDialog[]>([]);
let lastId = 0;
let watchers = 0;

export const dialogs = {
  watch(listener: () => void): () => void {
    const off = queue.subscribe(listener);
    watchers++;
    let watching = true;
    return () => {
      if (watching) watchers--;
      watching = false;
      off();
    };
  },
  first: (): QueuedDialog | undefined => queue.get()[0],
  close: (id: number): void => queue.set(queue.get().filter((dialog) => dialog.id !== id)),
  /** Closes every dialog unanswered, which counts as no. */
  dismissAll(): void {
    const open = queue.get();
    queue.set([]);
    for (const { options } of open) options?.onDismiss?.();
  },
};

export const Alert = {
  alert(title: string, message?: string, buttons?: AlertButton[], options?: AlertOptions): void {
    if (watchers === 0) {
      systemAlert(title, message, buttons, options);
      return;
    }
    const shown = buttons?.length ? buttons : [{ text: t('mob.common.ok') }];
    queue.set([...queue.get(), { id: ++lastId, title, message, buttons: shown, options }]);
  },
};

/** Yes or no. If the app was locked since the question was asked, a yes counts as no. */
export function confirmAsk(
  title: string,
  body: string,
  confirmLabel: string = t('mob.common.continue'),
  options: { destructive?: boolean } = {},
): Promise<boolean> {
  // A busy phone delivers both taps of a double tap before the question covers its button.
  const isOpen = queue.get().some((open) => open.title === title && open.message === body);
  if (isOpen) return Promise.resolve(false);
  const asked = lockStamp();
  return new Promise((resolve) => {
    Alert.alert(
      title,
      body,
      [
        { text: t('mob.common.cancel'), style: 'cancel', onPress: () => resolve(false) },
        {
          text: confirmLabel,
          style: options.destructive ? 'destructive' : 'default',
          onPress: () => resolve(lockStamp() === asked),
        },
      ],
      { cancelable: true, onDismiss: () => resolve(false) },
    );
  });
}
