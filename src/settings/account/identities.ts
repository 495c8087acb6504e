/** What differs between linking a phone number and an e-mail address. Texts are keys. */
import { refusalOf } from '#/model/chats/refusals';
import { refusalText } from '#/settings/refusalText';

/**
 * Holds the icon, text keys and input settings of each kind in one table, from which the type of
 * the kinds is derived. The error texts for linking reuse the table's keys for invalid input, so a
 * bad number or address has one wording.
 */
export const IDENTITIES = {
  phone: {
    icon: 'phone',
    label: 'shared.link.phone',
    add: 'shared.link.addPhone',
    hint: 'shared.link.hintPhone',
    placeholder: 'shared.link.placeholderPhone',
    invalid: 'shared.link.invalidPhone',
    input: { keyboardType: 'phone-pad', autoComplete: 'tel' },
  },
  email: {
    icon: 'mail',
    label: 'shared.link.email',
    add: 'shared.link.addEmail',
    hint: 'shared.link.hintEmail',
    placeholder: 'shared.link.placeholderEmail',
    invalid: 'shared.link.invalidEmail',
    input: { keyboardType: 'email-address', autoComplete: 'email' },
  },
} as const;

/**
 * A kind added to the table widens this type, but SignInMethods shows it only once its own KINDS
 * lists it.
 */
export type IdentityKind = keyof typeof IDENTITIES;

const LINK_REFUSALS = {
  reauth_required: 'shared.link.reauth',
  registration_closed: 'shared.link.notListed',
  identity_taken: 'shared.link.taken',
  identity_have: 'shared.link.have',
  invalid_code: 'shared.link.badCode',
  invalid_email: IDENTITIES.email.invalid,
  invalid_phone: IDENTITIES.phone.invalid,
} as const;

/**
 * Status 429 means too many requests. It changes only the general text that is handed to
 * refusalText beside the known codes.
 */
export function linkErrorText(error: unknown): string {
  const other = refusalOf(error).status === 429 ? 'shared.link.tooMany' : 'shared.link.failed';
  return refusalText(error, LINK_REFUSALS, other);
}
