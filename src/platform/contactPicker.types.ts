/** The system's picker for one contact. A browser has none. */

export interface ContactDetails {
  name: string;
  phones: string[];
  emails: string[];
}

export interface ContactPicker {
  /** Null when the user cancels. Reading the contact may need the permission first. */
  pick(): Promise<{ read(): Promise<ContactDetails> } | null>;
  askPermission(): Promise<boolean>;
}
