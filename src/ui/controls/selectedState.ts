/**
 * Tells screen readers whether a button is switched on. The phone calls that "selected"; browsers
 * allow `aria-selected` only on tabs and options and expect `aria-pressed` on buttons.
 */
export const selectedState = (selected: boolean): object => ({
  'aria-pressed': selected,
  accessibilityState: { selected },
});
