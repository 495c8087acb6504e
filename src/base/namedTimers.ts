/** Named timers. Starting one again replaces it. */
export function createNamedTimers<Name extends string>() {
  // Entries stay in the map after a timer fires or is stopped; clearing such an id, or undefined
  // for an unknown name, does nothing.
  const running = new Map<Name, ReturnType<typeof setTimeout>>();
  const stop = (...names: Name[]) => {
    for (const name of names) clearTimeout(running.get(name));
  };
  return {
    stop,
    start(name: Name, ms: number, step: () => void) {
      stop(name);
      running.set(name, setTimeout(step, ms));
    },
    stopAll: () => stop(...running.keys()),
  };
}
