/** Props for a view that something of its own screen covers: the Tab key skips it meanwhile. */
export const coveredWhile = (isCovered: boolean): object => ({ inert: isCovered });
