/** The people that journeys put on the local server. */

/** Any of the account fields that the server's `/reset` switch accepts. */
export interface PersonSeed {
  name: string;
  phone: string;
  username?: string;
  bio?: string;
  email?: string;
  password?: string;
  privacy?: object;
  /** The server plays this person: they read, type and answer by themselves. */
  auto?: boolean;
}

export interface Person extends PersonSeed {
  id: string;
}

export const ANI: PersonSeed = { name: 'Ani', phone: '+628111111111' };
export const BUDI: PersonSeed = { name: 'Budi', phone: '+628122222222' };
export const CITRA: PersonSeed = { name: 'Citra', phone: '+628133333333' };

/** The local server accepts this verification code for everybody. */
export const CODE = '123456';
