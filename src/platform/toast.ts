// biome-ignore lint/correctness/useReactNativePlatformComponents: the phones are Androids
import { ToastAndroid } from 'react-native';
import type { HideToast, Toast } from './toast.types';

/**
 * Android accepts two fixed durations and no milliseconds, so the length only picks a constant.
 */
export const toast: Toast = (text, length) =>
  ToastAndroid.show(text, length === 'long' ? ToastAndroid.LONG : ToastAndroid.SHORT);

export const hideToast: HideToast = null;
