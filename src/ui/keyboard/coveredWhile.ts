/** Props for a view that something of its own screen covers: screen readers skip it meanwhile. */
export const coveredWhile = (isCovered: boolean): object => ({
  importantForAccessibility: isCovered ? 'no-hide-descendants' : 'auto',
});
