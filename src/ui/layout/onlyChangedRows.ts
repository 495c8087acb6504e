/**
 * Spread it on a `FlatList` whose rows change one at a time. The phone then renders a row's cell only
 * when its item, its place or `renderItem` has changed; otherwise it renders all cells with every
 * change of the list. So `renderItem` must be a new function whenever anything else that it reads has
 * changed, or that must be in `extraData`.
 *
 * React Native's types lack this property. In the browser it changes nothing.
 */
export const onlyChangedRows = { strictMode: true };
