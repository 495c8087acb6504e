/** A voice recorder that lives as long as its component. It doesn't enforce the length limit. */
import { useEffect, useMemo, useState } from 'react';
import { useStore } from '#/base/store';
import type { VoiceClip } from './voiceClip';
import { createVoiceRecorder } from './voiceRecorder';

export interface VoiceRecorder {
  /** Whole seconds since the start; null while not recording. */
  seconds: number | null;
  start(): Promise<boolean>;
  finish(): Promise<VoiceClip | null>;
  cancel(): Promise<void>;
}

export function useVoiceRecorder(): VoiceRecorder {
  const [recorder] = useState(createVoiceRecorder);
  const { start, finish, cancel, hold } = recorder;
  const seconds = useStore(recorder.seconds);
  useEffect(hold, [hold]);
  return useMemo(() => ({ seconds, start, finish, cancel }), [seconds, start, finish, cancel]);
}
