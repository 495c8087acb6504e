/** Only the browser tells how the focus moved. */
export const isTabbing = (): boolean => false;
