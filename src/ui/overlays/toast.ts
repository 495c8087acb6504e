/** A short notice that goes away by itself. */
import { toast as systemToast } from '#/platform/toast';

const LONG_TEXT = 45;

export function toast(text: string): void {
  systemToast(text, text.length > LONG_TEXT ? 'long' : 'short');
}
