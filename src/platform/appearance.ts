/** The phone's colour scheme and reduced-motion setting. */
import { AccessibilityInfo, Appearance as System } from 'react-native';
import type { Appearance, ColorScheme } from './appearance.types';

/**
 * No preference counts as light, as does any answer other than `dark`.
 */
const schemeNow = (): ColorScheme => (System.getColorScheme() === 'dark' ? 'dark' : 'light');

let reduced = false;
const reducedListeners = new Set<(reduced: boolean) => void>();

/**
 * Takes both the first answer and later changes. An unchanged value notifies nobody, so a first
 * answer of false stays silent. The loop runs over a copy, because a listener may add or remove
 * listeners while it is called.
 */
function setReduced(value: boolean) {
  if (value === reduced) return;
  reduced = value;
  for (const listener of [...reducedListeners]) listener(value);
}

AccessibilityInfo.addEventListener('reduceMotionChanged', setReduced);
// If the setting can't be read, animations stay on.
AccessibilityInfo.isReduceMotionEnabled().then(setReduced, () => {});

export const appearance: Appearance = {
  scheme: schemeNow,
  onScheme(listener) {
    // Asks for the scheme again instead of using the event's value, so listeners get the same
    // mapping as `scheme`.
    const subscription = System.addChangeListener(() => listener(schemeNow()));
    return () => subscription.remove();
  },
  setScheme: (scheme) => System.setColorScheme(scheme ?? 'unspecified'),
  reducedMotion: () => reduced,
  onReducedMotion(listener) {
    reducedListeners.add(listener);
    return () => void reducedListeners.delete(listener);
  },
};
