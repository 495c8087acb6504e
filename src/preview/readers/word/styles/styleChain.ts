/** A style and the styles it is based on, the farthest base first. A cycle ends the chain. */
export function styleChain<Style extends { based?: string }>(
  styles: ReadonlyMap<string, Style>,
  id: string,
  maxLength: number,
): Style[] {
  const find = (styleId?: string) => (styleId ? styles.get(styleId) : undefined);
  const chain: Style[] = [];
  for (let style = find(id); style && !chain.includes(style); style = find(style.based)) {
    if (chain.unshift(style) === maxLength) break;
  }
  return chain;
}
