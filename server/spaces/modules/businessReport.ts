/**
 * The shift summaries that a point-of-sale system pushes with a sync key. The app never sends
 * one, so the address and the body of that request are this server's own.
 */

import { changed } from '../../core/events';
import { newId, text, time, wholeNumber } from '../../core/input';
import { refuse } from '../../core/refusal';
import { type OpenCall, openRoute, route } from '../../core/routes';
import type { State } from '../../types';
import { hasKey, issueKey } from '../webhooks/keys';
import { findModule, isActive, mustBeAttached, ownerChange } from './access';
import type { Module, Report } from './types';

const STALE_MS = 24 * 3600 * 1000;

/**
 * Only a module installed as a business report has a report, so the key routes refuse the other
 * kinds here.
 */
const reportOf = (module: Module) => module.report ?? refuse('invalid_request');

export const businessReportRoutes = [
  route(
    'POST /v1/spaces/:space/modules/:module/business-key',
    ownerChange(({ body }, module) => {
      mustBeAttached(module);
      const report = reportOf(module);
      const outletId = newId(body.outletId);
      // The first key ties the report to one outlet. A later request for the same outlet issues a
      // key again, while another outlet is a conflict, which keeps the shifts of two outlets from
      // mixing.
      if (report.outletId && report.outletId !== outletId) refuse('module_conflict');
      report.outletId = outletId;
      return issueKey(report);
    }),
  ),
  route(
    'DELETE /v1/spaces/:space/modules/:module/business-key',
    ownerChange((_call, module) => {
      // Only the key goes. The outlet and the shifts stay, so the owner can still read them and a
      // new key must name the same outlet.
      reportOf(module).keyHash = undefined;
    }),
  ),
  openRoute('POST /v1/space-business-reports/:module', receiveShift),
];

function receiveShift({ state, ids, headers, body }: OpenCall) {
  const found = findModule(state, ids.module);
  const report = found?.module.report;
  // An unknown module, one without a report and a wrong key all get the same refusal, so the
  // answer doesn't tell a caller which modules exist. The module's state is revealed only after
  // the key has matched.
  if (!found || !report || !hasKey(report, headers)) return refuse('unauthorized');
  if (!isActive(state, found.module)) refuse('module_inactive');
  const shiftId = newId(body.shiftId);
  // Sending a shift again replaces its figures instead of adding a second one, and the Map keeps
  // its first position. The body is read before set runs, so a bad field leaves the earlier
  // figures as they were.
  report.shifts.set(shiftId, {
    shiftId,
    closedAt: new Date(time(body, 'closedAt')).toISOString(),
    grossMinor: wholeNumber(body, 'grossMinor'),
    refundsMinor: wholeNumber(body, 'refundsMinor'),
    currency: text(body, 'currency', 3),
    transactions: wholeNumber(body, 'transactions'),
  });
  // The server's own clock counts here, not closedAt, so a late push of an old shift still makes
  // the report current.
  report.syncedAt = state.clock.now();
  changed(state, found.chat);
  return undefined;
}

/**
 * The first match wins: a paused module without a key is 'paused', not 'disconnected', and a
 * report whose key was deleted is 'disconnected' however recent its last push.
 */
function statusOf(state: State, module: Module, { keyHash, syncedAt }: Report) {
  if (module.state === 'paused') return 'paused';
  if (!keyHash) return 'disconnected';
  if (syncedAt === undefined) return 'awaiting';
  // A push exactly 24 hours old is still 'current'; one millisecond more makes it 'stale'.
  return state.clock.now() - syncedAt > STALE_MS ? 'stale' : 'current';
}

/**
 * Shifts are stored in order of first arrival and returned newest first. The key's hash stays on
 * the server, and the reader only learns whether there is one.
 */
export function reportView(state: State, module: Module) {
  const { report } = module;
  if (!report) return undefined;
  return {
    status: statusOf(state, module, report),
    lastSyncedAt: report.syncedAt && new Date(report.syncedAt).toISOString(),
    outletId: report.outletId,
    connected: report.keyHash !== undefined,
    shifts: [...report.shifts.values()].reverse(),
  };
}
