/*
 * Opens two copies that both fail as repeats and differ in the silent flag: the silent one must
 * become an empty control row without an error, while the other stays locked and is reported once.
 */
import { expect, test } from 'vitest';
import { E2EEError } from '#/crypto/E2EEError';
import type { E2EE } from '#/crypto/types';
import { message } from '#test/sampleRecords';
import { openSealedCopies } from './sealedCopies';

test('a control message that was applied long ago does not show as a locked message', async () => {
  const device = { userId: 'u1', deviceId: 'd1' };
  const repeat = new E2EEError('undecryptable', 'opened before', device, true);
  const enc = { open: () => Promise.reject(repeat) } as Partial<E2EE> as E2EE;
  const copy = { enc: true, fromDevice: 'd1', body: 'sealed' };
  // Without the silent flag a repeat may be a real message, so it keeps its sealed body and the
  // reason.
  const rows = [message({ ...copy, seq: 1, silent: true }), message({ ...copy, seq: 2 })];
  const errors: unknown[] = [];
  const opened = await openSealedCopies(
    enc,
    rows,
    (error) => errors.push(error),
    () => {},
  );
  expect(opened).toMatchObject([{ control: true }, { sealed: 'sealed', sealedErr: 'repeat' }]);
  expect(errors).toEqual([repeat]);
});
