/** Waits until a task settles or the time is up. The task's result or error is ignored. */
import { failAfter } from '#/base/failAfter';

export async function within(task: () => Promise<unknown>, limitMs = 5_000): Promise<void> {
  try {
    await failAfter(task(), limitMs, 'the task took too long');
  } catch {
    // Callers use this for best-effort steps and carry on either way.
  }
}
