/** Counts how many message bubbles React renders, through the hook that its developer tools use. */
import type { Page } from '@playwright/test';

interface Fiber {
  child: Fiber | null;
  sibling: Fiber | null;
  memoizedProps: { m?: { id: string }; first?: boolean } | null;
}

type CountingWindow = Window & { renderedRows: string[] };

/** Runs in the page before React loads. A bubble has rendered when its child has new props. */
function installCounter() {
  const lastOutput = new Map<string, unknown>();
  const rendered: string[] = [];
  function visit(first: Fiber | null) {
    for (let fiber = first; fiber; fiber = fiber.sibling) {
      const props = fiber.memoizedProps;
      if (!props?.m || props.first === undefined) {
        visit(fiber.child);
        continue;
      }
      const output = fiber.child?.memoizedProps;
      if (lastOutput.get(props.m.id) !== output) rendered.push(props.m.id);
      lastOutput.set(props.m.id, output);
    }
  }
  Object.assign(window, {
    renderedRows: rendered,
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot: (_id: number, root: { current: Fiber }) => visit(root.current),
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
