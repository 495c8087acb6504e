/**
 * Holds the Indonesian forwarding texts, under the same keys and placeholders.
 */
export const idWebMisc: Record<string, string> = {
  'web.misc.forwardTextOnly': 'Hanya pesan teks yang bisa diteruskan ke chat ini',
  'web.misc.forwardedTo': 'Diteruskan ke {name}',
};
