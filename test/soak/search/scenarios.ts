/**
 * The scenarios of the search. To add one, list who does what; the steps follow each other in short
 * intervals. Actions of the soak can be used as they are.
 */
import { type Action, deleteForAll, edit, react, write } from '../actions';

/** Whose device acts; the first one is hit by the faults. */
export type Actor = 'Ani' | 'Budi';

/** A number is a pause in milliseconds. */
export type Step = [who: Actor, action: Action] | number;

export interface Scenario {
  /** The chat is a group; otherwise it is one-to-one. */
  isGroup?: boolean;
  isEncrypted?: boolean;
  steps: Step[];
}

export const scenarios: Record<string, Scenario> = {
  'encrypted-texts': {
    isEncrypted: true,
    steps: [
      ['Ani', write],
      ['Ani', write],
      ['Budi', write],
      ['Ani', write],
      ['Ani', write],
    ],
  },
  'changed-texts': {
    steps: [
      ['Ani', write],
      ['Budi', write],
      ['Ani', edit],
      ['Ani', react],
      ['Ani', deleteForAll],
      ['Ani', write],
    ],
  },
};
