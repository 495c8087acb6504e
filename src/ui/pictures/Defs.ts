/** The definitions of a drawing. The library's types for browsers forget that they have children. */
import type { ComponentType, ReactNode } from 'react';
import { Defs as SvgDefs } from 'react-native-svg';

export const Defs = SvgDefs as unknown as ComponentType<{ children?: ReactNode }>;
