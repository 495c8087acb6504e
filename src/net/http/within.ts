/** Waits until a task settles or the time is up. The task's result or error is ignored. */
export async function within(task: () => Promise<unknown>, limitMs = 5_000): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, limitMs);
  });
  const ended = (async () => task())().then(
    () => {},
    () => {},
  );
  await Promise.race([ended, limit]);
  clearTimeout(timer);
}
