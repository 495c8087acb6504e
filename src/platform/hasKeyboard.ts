/** Whether a field may take the focus by itself. On the phone that would raise the keyboard. */
export const hasKeyboard = (): boolean => false;
