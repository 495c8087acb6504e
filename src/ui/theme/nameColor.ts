import type { Theme } from './theme';

/** Yellow needs to be darker on a card's grey than on a white bubble. */
const LIGHTNESS = { bubble: 30, card: 27 };

/** A person's own colour, dark or light enough to be read as text. */
export const nameColor = ({ name }: Theme, hue: number, on: keyof typeof LIGHTNESS): string =>
  name === 'dark' ? `hsl(${hue}, 70%, 72%)` : `hsl(${hue}, 60%, ${LIGHTNESS[on]}%)`;
