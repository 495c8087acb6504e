/** Whether a field of the surrounding window can open the keyboard. */
import { createContext } from 'react';

export const WindowFocus = createContext(true);
