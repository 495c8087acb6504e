import type { Theme } from './theme';

/** A person's own colour, dark or light enough to be read as text. */
export const nameColor = ({ name }: Theme, hue: number): string =>
  name === 'dark' ? `hsl(${hue}, 70%, 72%)` : `hsl(${hue}, 60%, 30%)`;
