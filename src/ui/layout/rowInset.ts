/**
 * The side padding of rows. A container that has padding of its own provides 0, and one whose rows
 * reach its edges provides the gutter, so that rows line up with their neighbours in both.
 */
import { createContext, useContext } from 'react';
import type { ViewStyle } from 'react-native';

export const RowInset = createContext<number | undefined>(undefined);

/** `fallback` applies outside the kit's containers. */
export const useRowInset = (fallback: number): ViewStyle => ({
  paddingHorizontal: useContext(RowInset) ?? fallback,
});
