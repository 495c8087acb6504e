/*
 * Checks callEnd against a table of situations, running each one twice: as if the media had not
 * yet connected with anybody, and as if it had. Each row overrides parts of RUNNING, a healthy
 * accepted call for which callEnd returns undefined, so a result comes from the override alone.
 * The small builders produce those overrides as whole session or media objects. Expected texts are
 * the English wording, so a change to those strings also shows up here.
 */
import { expect, test } from 'vitest';
import type { CallRecord } from '#/net/records';
import { callRecord } from '#test/fakeCalls';
import { callEnd, type EndFacts } from './callEnd';

/**
 * Returns the complete media object because the rows are spread shallowly over RUNNING: a partial
 * one would drop the connected defaults.
 */
const media = (more: Partial<EndFacts['media']>) => ({
  media: { status: 'connected' as const, movedElsewhere: false, ...more },
});
const session = (more: Partial<EndFacts['session']>) => ({
  session: { mode: 'server' as const, mine: true, isAccepting: false, ...more },
});
/**
 * Sets the status on both the session and its record, since callEnd takes the status from the
 * session but endReason from the record.
 */
const record = (status: CallRecord['status'], endReason?: string) =>
  session({ status, view: callRecord({ status, endReason }) });

/**
 * The default mine: true matters here, since an accepted server call that isn't this device's
 * would end as answered elsewhere.
 */
const RUNNING: Omit<EndFacts, 'wasActive'> = {
  call: { dir: 'out', mode: 'voice' },
  ...record('accepted'),
  ...media({}),
};
const LOST = { text: 'Connection lost' };
const FAILED = { text: 'Could not connect' };
const NO_MEDIA = { text: 'Calls are not available on this server', retry: false };
const ENDED = { text: 'Call ended' };
const REFUSED = { text: 'On another call' };
const MOVED = { text: 'The call moved to another device' };
const [toLeave, toFail] = [{ report: 'left' }, { report: 'connectFailed' }];

test.each<[string, Partial<EndFacts>, before: unknown, after: unknown]>([
  ['goes on', {}, undefined, undefined],
  [
    'loses its media',
    media({ status: 'failed', error: 'Why' }),
    { ...FAILED, ...toFail, detail: 'Why' },
    { ...LOST, ...toLeave },
  ],
  [
    'finds no media server',
    media({ status: 'unavailable' }),
    { ...NO_MEDIA, ...toFail },
    { ...LOST, ...toLeave },
  ],
  [
    'cannot be rejoined after a restart',
    { call: { ...RUNNING.call, resume: true }, ...media({ status: 'failed' }) },
    { ...FAILED, ...toLeave },
    { ...LOST, ...toLeave },
  ],
  ['is given up by the other side', record('ended', 'connect_failed'), FAILED, LOST],
  ['is given up by the server', record('ended', 'media_timeout'), FAILED, LOST],
  ['is hung up', record('ended'), ENDED, ENDED],
  ['is over before its record was read', media({ status: 'over' }), {}, {}],
  ['moves to another device', media({ status: 'idle', movedElsewhere: true }), MOVED, MOVED],
  ['has a request refused', session({ status: 'ringing', failure: REFUSED }), REFUSED, REFUSED],
])('a call that %s, before and after it connected', (_, facts, before, after) => {
  const endIf = (wasActive: boolean) => callEnd({ ...RUNNING, ...facts, wasActive });
  // toEqual ignores undefined properties, so the row that can't be rejoined matches although
  // callEnd also returns detail: undefined there.
  expect([endIf(false), endIf(true)]).toEqual([before, after]);
});
