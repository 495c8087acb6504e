/** What all voice recorders share: the permission and the last failure. */
import { permissions } from '#/platform/permissions';

const MAX_FAILURE_LENGTH = 140;

let lastFailure = '';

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
