/** The state of the sign-in screen, and the values derived from it. */

import { normalizeEmail, normalizePhone } from '#/model/people/contactInput';
import { trimInvisible } from '#/model/text/cleanText';
import type { CodeChannels } from '#/net/types';

export type SignInStep = 'phone' | 'code' | 'twostep' | 'name';
export type ContactKind = 'phone' | 'email';

/** Shown below the step's field; a field error also marks the field itself. */
export interface SignInMessage {
  text: string;
  isFieldError: boolean;
}

export interface SignInState {
  step: SignInStep;
  /** The kind of contact that is being typed. */
  tab: ContactKind;
  contact: string;
  /** Undefined while loading, and after loading failed. */
  channels?: CodeChannels;
  /** What the user chose, whether or not the tab still offers it. */
  chosenChannel?: string;
  code: string;
  password: string;
  name: string;
  isRemembered: boolean;
  /** `isRemembered` is being read or saved. */
  isRememberBusy: boolean;
  /** A request is running; only one runs at a time. */
  isBusy: boolean;
  message?: SignInMessage;
  offersDemo: boolean;
  /** Seconds until another code may be asked for. */
  resendIn: number;
}

export const INITIAL_STATE: SignInState = {
  step: 'phone',
  tab: 'phone',
  contact: '',
  code: '',
  password: '',
  name: '',
  isRemembered: false,
  isRememberBusy: true,
  isBusy: false,
  offersDemo: false,
  resendIn: 0,
};

/** How the parts of the sign-in share the state. Changes after the screen has closed are ignored. */
export interface ScreenState {
  get(): SignInState;
  put(part: Partial<SignInState>): void;
}

export const CODE_LENGTH = 6;
const PASSWORD_MIN = 8;
export const PASSWORD_MAX = 64;
const NAME_MIN = 2;
export const NAME_MAX = 60;

export const channelsOf = ({ channels, tab }: SignInState): readonly string[] =>
  channels?.[tab] ?? [];

export function channelOf(state: SignInState): string | undefined {
  const offered = channelsOf(state);
  return offered.find((channel) => channel === state.chosenChannel) ?? offered[0];
}

export const lacksChannel = (state: SignInState): boolean =>
  state.channels !== undefined && channelsOf(state).length === 0;

/** The contact in the server's format; empty while the input is not valid. */
export const contactOf = ({ tab, contact }: SignInState): string =>
  (tab === 'phone' ? normalizePhone(contact) : normalizeEmail(contact)) ?? '';

export const canSendCode = (state: SignInState): boolean =>
  contactOf(state) !== '' && !lacksChannel(state);

const isIdle = ({ isBusy, isRememberBusy }: SignInState) => !isBusy && !isRememberBusy;

export const canVerifyCode = (state: SignInState): boolean =>
  state.code.length === CODE_LENGTH && isIdle(state);

export const canSendPassword = (state: SignInState): boolean =>
  state.password.length >= PASSWORD_MIN && isIdle(state);

/** Without surrounding invisible characters, which could otherwise make up a whole name. */
export const nameOf = ({ name }: SignInState): string => trimInvisible(name);

export const canSaveName = (state: SignInState): boolean =>
  nameOf(state).length >= NAME_MIN && !state.isBusy;
