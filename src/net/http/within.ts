/** Waits for a task so long and no longer, and for its end only: whether it failed is its own matter. */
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
