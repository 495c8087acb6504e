/**
 * Scrolls a block into view once its layout is known, and goes on while the block grows. It only
 * scrolls down, and never against the user's own scrolling.
 */
export interface BlockLayout {
  y: number;
  h: number;
}

const MARGIN = 12;

/** The offset that reveals the block; null when it needs none. */
export function revealOffset(
  block: BlockLayout,
  following: BlockLayout | undefined,
  viewport: BlockLayout,
  margin = MARGIN,
): number | null {
  const top = Math.max(block.y - margin, 0);
  let bottom = block.y + block.h + margin;
  if (following) {
    const both = following.y + following.h + margin;
    if (both - top <= viewport.h) bottom = Math.max(bottom, both);
  }
  if (viewport.h === 0 || bottom <= viewport.y + viewport.h) return null;
  const offset = Math.min(bottom - viewport.h, top);
  return offset > viewport.y ? offset : null;
}

export interface Revealer {
  layout(key: string, layout: BlockLayout): void;
  viewport(height: number): void;
  scrolled(y: number): void;
  /** `after` is revealed too when both fit. */
  ask(key: string, after?: string): void;
  /** The user scrolls by hand. */
  drag(): void;
  /** The view is shown afresh. */
  reset(): void;
}

export function revealer(
  scrollTo: (offset: number) => void,
  now: () => number = Date.now,
  windowMs = 1500,
): Revealer {
  const layouts = new Map<string, BlockLayout>();
  let view: BlockLayout = { y: 0, h: 0 };
  let request: { key: string; after?: string; at: number } | null = null;

  function attempt() {
    if (!request) return;
    if (now() - request.at > windowMs) {
      request = null;
      return;
    }
    const block = layouts.get(request.key);
    if (!block) return;
    const following = request.after === undefined ? undefined : layouts.get(request.after);
    const offset = revealOffset(block, following, view);
    if (offset === null) return;
    view = { ...view, y: offset };
    scrollTo(offset);
  }

  return {
    layout(key, layout) {
      layouts.set(key, layout);
      attempt();
    },
    viewport(h) {
      view = { ...view, h };
      attempt();
    },
    scrolled(y) {
      view = { ...view, y };
    },
    ask(key, after) {
      request = { key, after, at: now() };
      attempt();
    },
    drag() {
      request = null;
    },
    reset() {
      request = null;
      view = { ...view, y: 0 };
    },
  };
}
