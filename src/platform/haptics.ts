import * as ExpoHaptics from 'expo-haptics';
import type { Haptics } from './haptics.types';

/** A phone without a vibrator rejects, and the user loses nothing by it. */
const ignore = () => {};

export const haptics: Haptics | null = {
  impact: () => void ExpoHaptics.impactAsync(ExpoHaptics.ImpactFeedbackStyle.Light).catch(ignore),
  selection: () => void ExpoHaptics.selectionAsync().catch(ignore),
};
