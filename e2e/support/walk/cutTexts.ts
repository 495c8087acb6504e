/** Finds the texts of the front screen that can't be read whole. It runs inside the page. */
export function cutTexts(): string[] {
  const SLACK_PX = 2;
  /** What is covered, decoration, and fields, which scroll. */
  const NOT_READ = '[inert], [aria-hidden=true], textarea';
  const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll';

  /** The first box around a text that hides a part of it, unless the user can scroll there. */
  function howCut(node: Node): string | undefined {
    const range = document.createRange();
    range.selectNodeContents(node);
    const text = range.getBoundingClientRect();
    const [lineHeight = 0] = [...range.getClientRects()].map(({ height }) => height);
    let how: string | undefined;
    let [checksX, checksY] = [true, true];
    for (let box = node.parentElement; box; box = box.parentElement) {
      const style = getComputedStyle(box);
      const { left, right, top, bottom, width } = box.getBoundingClientRect();
      // Such a box holds a hidden pane, or text for screen readers.
      if (style.overflow === 'hidden' && width <= 1) return undefined;
      checksX &&= !scrolls(style.overflowX);
      checksY &&= !scrolls(style.overflowY);
      const isWider = text.right > right + SLACK_PX || text.left < left - SLACK_PX;
      const isTaller = text.bottom > bottom + lineHeight / 3 || text.top < top - lineHeight / 3;
      const isCut =
        (checksX && isWider && style.overflowX !== 'visible') ||
        (checksY && isTaller && style.overflowY !== 'visible');
      if (isCut) how ??= style.textOverflow === 'ellipsis' ? 'shortened' : 'clipped';
    }
    return how;
  }

  const front = document.querySelector('[aria-modal=true]:not([inert])') ?? document.body;
  const walker = document.createTreeWalker(front, NodeFilter.SHOW_TEXT);
  const found = new Set<string>();
  while (walker.nextNode()) {
    const node = walker.currentNode;
    const text = node.nodeValue?.trim();
    const shows = node.parentElement?.checkVisibility({
      opacityProperty: true,
      visibilityProperty: true,
    });
    const how = text && shows && !node.parentElement?.closest(NOT_READ) && howCut(node);
    if (how) found.add(`${how}: ${text.slice(0, 80)}`);
  }
  return [...found];
}
