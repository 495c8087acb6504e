/**
 * Counts the message bubbles, tasks and checklist lines that React mounts or renders again, through
 * the hook that its developer tools use.
 */
import type { Page } from '@playwright/test';

interface Fiber {
  child: Fiber | null;
  sibling: Fiber | null;
  memoizedProps:
    | (Partial<Record<'m' | 'task' | 'line', { id: string }>> & { first?: boolean })
    | null;
}

type CountingWindow = Window & { renderedRows: string[] };

/** Runs in the page before React loads. A row has rendered when its child has new props. */
function installCounter() {
  let before = new Map<string, unknown>();
  let now = before;
  const rendered: string[] = [];
  function visit(first: Fiber | null) {
    for (let fiber = first; fiber; fiber = fiber.sibling) {
      const { m, first: isBubble, task, line } = fiber.memoizedProps ?? {};
      const id = (isBubble === undefined ? (task ?? line) : m)?.id;
      if (!id) {
        visit(fiber.child);
        continue;
      }
      const output = fiber.child?.memoizedProps;
      if (before.get(id) !== output) rendered.push(id);
      now.set(id, output);
    }
  }
  Object.assign(window, {
    renderedRows: rendered,
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot(_id: number, root: { current: Fiber }) {
        before = now;
        now = new Map();
        visit(root.current);
      },
    },
  });
}

/** Takes effect when the page is next loaded. */
export const countRowRenders = (page: Page) => page.addInitScript(installCounter);

/** Waits until no row has rendered for a second, and returns the ids of those rendered so far. */
const takeRendered = (page: Page) =>
  page.evaluate(async () => {
    const { renderedRows } = window as unknown as CountingWindow;
    for (let count = -1; count !== renderedRows.length; ) {
      count = renderedRows.length;
      await new Promise((resolve) => setTimeout(resolve, 1000));
    }
    return renderedRows.splice(0);
  });

/** The number of different rows that `step` makes React render. */
export async function rowsRenderedBy(page: Page, step: () => Promise<unknown>): Promise<number> {
  await takeRendered(page);
  await step();
  return new Set(await takeRendered(page)).size;
}
