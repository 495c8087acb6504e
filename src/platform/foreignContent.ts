/**
 * Whether a shared address belongs to another app. Opening any other address for a stranger would
 * let them make this app send its own private files.
 */
export function isForeignContent(uri: string, ownPackage: string): boolean {
  // The system skips a user id before the authority. Escapes, which it would decode, don't match.
  const authority = /^content:\/\/(?:\d+@)?([\w.-]+)(?:[/?#]|$)/.exec(uri)?.[1];
  return authority !== undefined && !`${authority}.`.startsWith(`${ownPackage}.`);
}
