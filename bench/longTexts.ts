/** Message texts of the lengths that people write: mostly a line, now and then several. */
const SENTENCE = 'Meet me at the harbour when the boats are back. ';

export const longText = (n: number) => `Message ${n}. ${SENTENCE.repeat(n % 4 === 0 ? n % 7 : 1)}`;
