/**
 * React Native's abort signals drop the abort reason, which requests need to tell a timeout from a
 * change of account. This patches the class to keep it, unless it does so already.
 */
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
