/**
 * Counts how often React renders the cells of lists, through the hook that its developer tools use.
 * A cell is what a list puts around each row.
 */

interface Fiber {
  child: Fiber | null;
  sibling: Fiber | null;
  memoizedProps: { cellKey?: string; prevCellKey?: string } | null;
}

export interface CellRenders {
  /** Becomes a global of the app. */
  hook: object;
  /** The keys of the cells that `step` makes lists render, one for each time. */
  renderedBy(step: () => Promise<unknown>): Promise<string[]>;
}

const settle = () => new Promise((resolve) => setTimeout(resolve, 1000));

export function createCellRenders(): CellRenders {
  const known = new WeakSet<object>();
  const rendered: string[] = [];
  function visit(first: Fiber | null) {
    for (let fiber = first; fiber; fiber = fiber.sibling) {
      const props = fiber.memoizedProps;
      // A cell has rendered when its child has new props.
      const output = fiber.child?.memoizedProps;
      if (props?.cellKey && 'prevCellKey' in props && output && !known.has(output)) {
        known.add(output);
        rendered.push(props.cellKey);
      }
      visit(fiber.child);
    }
  }
  return {
    hook: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot: (_id: number, root: { current: Fiber }) => visit(root.current),
    },
    async renderedBy(step) {
      await settle();
      rendered.length = 0;
      await step();
      await settle();
      return rendered.splice(0);
    },
  };
}
