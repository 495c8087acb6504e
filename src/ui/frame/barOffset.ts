/** The height of the bars above the panes; screens add it to their keyboard offset. */
import { createContext, useContext } from 'react';

export const BarOffsetContext = createContext(0);

export const useBarOffset = (): number => useContext(BarOffsetContext);
