/**
 * React Native's abort signals forget why they were aborted. With this they keep the reason, as a
 * browser's do: requests tell a time-out from a change of account by it.
 */
/** Changes nothing where reasons are kept already. */
export function keepAbortReasons(controllerClass: typeof AbortController): void {
  const probe = new controllerClass();
  probe.abort('probe');
  if (probe.signal.reason === 'probe') return;

  const { abort } = controllerClass.prototype;
  controllerClass.prototype.abort = function (this: AbortController, reason?: unknown) {
    if (!this.signal.aborted) {
      const value = reason ?? new DOMException('This operation was aborted', 'AbortError');
      Object.defineProperty(this.signal, 'reason', { value, configurable: true });
    }
    abort.call(this);
  };
  const signalClass = Object.getPrototypeOf(
    new (controllerClass as typeof AbortController)().signal,
  );
  signalClass.throwIfAborted ??= function (this: AbortSignal) {
    if (this.aborted) throw this.reason;
  };
}
