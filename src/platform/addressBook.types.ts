/** The phone's contacts. A browser has none. */

export interface ContactDetails {
  name: string;
  phones: string[];
  emails: string[];
}

export interface PickedContact {
  /** May need the permission first. */
  read(): Promise<ContactDetails>;
}

export interface NewContact {
  givenName: string;
  familyName?: string;
  phones?: { label: string; number: string }[];
  emails?: { label: string; address: string }[];
}

export interface AddressBook {
  /** Shows the system's picker. Null when the user cancels. */
  pick(): Promise<PickedContact | null>;
  askPermission(): Promise<boolean>;
  /** One list of phone numbers for each contact of the page. Needs the permission. */
  readNumbers(page: { offset: number; limit: number }): Promise<string[][]>;
  /** Shows the system's form, filled in. True when the user saved the contact. */
  showNewContactForm(contact: NewContact): Promise<boolean>;
}
