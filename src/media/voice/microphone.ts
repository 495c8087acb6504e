/** What all voice recorders share: the permission, the last failure and the audio mode. */
import { createSerial } from '#/base/serial';
import { audio } from '#/platform/audio';
import { permissions } from '#/platform/permissions';

const MAX_FAILURE_LENGTH = 140;

let lastFailure = '';
let modeOwner: object | undefined;
const inTurn = createSerial();

/** Why recording last failed to start, for a detail line; empty when it didn't. */
export const voiceFailure = () => lastFailure;

export function noteFailure(error: unknown): void {
  const code = (error as { code?: unknown } | null | undefined)?.code;
  const parts = [String(code ?? ''), error instanceof Error ? error.message : String(error)];
  lastFailure = parts.filter(Boolean).join(': ').replace(/\s+/g, ' ').slice(0, MAX_FAILURE_LENGTH);
}

export const hasMicrophone = async () => (await permissions.read('microphone')) === 'granted';

export async function askMicrophone(): Promise<boolean> {
  lastFailure = '';
  return (await hasMicrophone()) || (await permissions.ask('microphone')) === 'granted';
}

export interface AudioModeClaim {
  ready: Promise<void>;
  release(): Promise<void>;
}

/** The newest claim owns the mode, so an older recorder's release can't cut off a newer one. */
export function claimAudioMode(): AudioModeClaim {
  const token = {};
  modeOwner = token;
  const allow = (allowed: boolean) =>
    inTurn(async () => {
      if (modeOwner !== token) return;
      await audio.allowRecording(allowed);
      if (!allowed && modeOwner === token) modeOwner = undefined;
    });
  // A failed release is harmless: the next claim sets the mode anew.
  return { ready: allow(true), release: () => allow(false).catch(() => {}) };
}
