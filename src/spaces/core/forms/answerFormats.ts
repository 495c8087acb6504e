/** The checks of e-mail, phone and web address answers. Every client must decide them alike. */

const isHostLabel = (label: string) =>
  /^(?!-)[A-Za-z\d-]{1,63}$/.test(label) && !label.endsWith('-');
/**
 * Needs at least one character, so a leading, trailing or doubled dot in the local part fails.
 */
const isAtom = (piece: string) => /^[\w!#$%&'*+/=?^`{|}~-]+$/.test(piece);

export function isEmail(text: string): boolean {
  const [local = '', domain = '', ...more] = text.split('@');
  if (text.length > 254 || more.length > 0 || local.length > 64) return false;
  const labels = domain.split('.');
  // Asks for a dot and a last label of letters only, which rules out "a@localhost" and numeric
  // addresses.
  const hasTopLevel = labels.length >= 2 && /^[A-Za-z]{2,}$/.test(labels.at(-1)!);
  return hasTopLevel && labels.every(isHostLabel) && local.split('.').every(isAtom);
}

export function isPhone(text: string): boolean {
  const digits = text.replace(/\D/g, '').length;
  // Separators count towards the 20 characters but not the 7 to 15 digits.
  return text.length <= 20 && /^\+?[\d ()-]+$/.test(text) && digits >= 7 && digits <= 15;
}

export function isWebAddress(text: string): boolean {
  if (text.length > 500 || /[^!-~]|[<>"'`\\]/.test(text)) return false;
  // Without a scheme the host is empty and fails as a label, and so does a host with a user name,
  // because of its `@`.
  const authority = /^https?:\/\/([^/?#]*)/i.exec(text)?.[1] ?? '';
  const host = authority.replace(/:\d{1,5}$/, '');
  return host.length <= 253 && host.split('.').every(isHostLabel);
}
