/**
 * Opens the sealed copies of a pulled batch in the order they were sent. A copy that fails keeps
 * its sealed body and the reason, for a later retry.
 */
import { CONTROL_MARKER, decodeControl, unseenControl } from '#/crypto/controls';
import { E2EEError } from '#/crypto/E2EEError';
import type { ControlMessage, E2EE } from '#/crypto/types';
import { lockReason } from '#/crypto/unopenedReports';
import type { KeptMessage } from '#/model/records';

export type OnControl = (row: KeptMessage, control: ControlMessage) => void;
export type OnOpenError = (error: E2EEError, row: KeptMessage) => void;

export const asControl = (row: KeptMessage): KeptMessage => ({
  ...row,
  body: '',
  secure: true,
  control: true,
});

export function openedRow(row: KeptMessage, text: string, onControl: OnControl): KeptMessage {
  const { sealed: _, sealedErr: __, ...rest } = row;
  if (!text.startsWith(CONTROL_MARKER)) return { ...rest, body: text, secure: true };
  const control = decodeControl(text);
  if (control) onControl(row, control);
  return control?.t === 'react' ? { ...asControl(rest), reaction: control } : asControl(rest);
}

async function openCopy(
  enc: E2EE,
  row: KeptMessage,
  onError: OnOpenError,
  onControl: OnControl,
): Promise<KeptMessage> {
  if (unseenControl(row)) return asControl(row);
  if (!row.enc || row.secure || !row.body || !row.fromDevice) return row;
  const device = { userId: row.senderId, deviceId: row.fromDevice };
  try {
    return openedRow(row, await enc.open(device, row.body, { defer: true }), onControl);
  } catch (error) {
    if (!(error instanceof E2EEError)) throw error;
    // Only control messages are silent. This one was applied before an app ended that had handled
    // more of them than it remembers.
    if (error.repeat && row.silent) return asControl(row);
    onError(error, row);
    return { ...row, body: '', sealed: row.body, sealedErr: lockReason(error) };
  }
}

export async function openSealedCopies(
  enc: E2EE,
  rows: readonly KeptMessage[],
  onError: OnOpenError,
  onControl: OnControl,
): Promise<KeptMessage[]> {
  const opened: KeptMessage[] = [];
  for (const row of rows.toSorted((a, b) => a.seq - b.seq)) {
    opened.push(await openCopy(enc, row, onError, onControl));
  }
  return opened;
}
