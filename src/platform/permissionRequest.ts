/**
 * Every permission request passes through here. The system's question pauses the app, which the app
 * lock must not take for leaving it.
 */
type Guard = <Answer>(ask: () => Promise<Answer>) => Promise<Answer>;

let guard: Guard = (ask) => ask();

export const permissionRequest: Guard = (ask) => guard(ask);

export function guardPermissionRequests(next: Guard): void {
  guard = next;
}
