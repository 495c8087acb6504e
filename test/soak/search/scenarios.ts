/**
 * The scenarios of the search. To add one, list who does what. Every fault hits Ani's phone, so she
 * does what is to be tested. The steps are actions of the soak or come from `steps.ts`.
 */
import {
  type Action,
  clearHere,
  deleteForAll,
  edit,
  react,
  recordVoice,
  removeHere,
  sendFile,
  write,
} from '../actions';
import {
  acceptKeys,
  block,
  bringAniBack,
  choose,
  discardUnsent,
  encrypt,
  goOffline,
  leaveAndReturn,
  refuseNextText,
  reinstall,
  removeAniWhileSheWrites,
  retryUnsent,
  scheduleSoon,
} from './steps';

/** The next step follows after the pause, or soon if there is none. */
type Step = [who: 'Ani' | 'Budi', action: Action, pauseMs?: number];

export interface Scenario {
  /** The chat is Budi's group; otherwise it is one-to-one. */
  isGroup?: boolean;
  /** Encrypted chats are kept on the devices. */
  isEncrypted?: boolean;
  steps: Step[];
}

const scheduledAmongTexts: Step[] = [
  ['Ani', scheduleSoon, 58_000],
  ['Ani', write, 2500],
  ['Ani', sendFile, 300],
  ['Ani', write, 2500],
  ['Ani', write, 2500],
  ['Ani', write, 5000],
];

const filesAndAnOutage: Step[] = [
  ['Ani', recordVoice],
  ['Ani', sendFile],
  ['Ani', goOffline, 50],
  ['Ani', recordVoice, 50],
  ['Ani', sendFile, 50],
  ['Ani', write, 9000],
  ['Ani', leaveAndReturn, 12_000],
  ['Ani', recordVoice],
];

export const scenarios: Record<string, Scenario> = {
  'encrypted-texts': {
    isEncrypted: true,
    steps: [
      ['Ani', write, 50],
      ['Ani', write],
      ['Budi', write],
      ['Ani', react],
      ['Ani', write],
      ['Ani', deleteForAll],
      ['Ani', write],
    ],
  },
  'received-changes': {
    isEncrypted: true,
    steps: [
      ['Ani', write],
      ['Budi', write],
      ['Budi', react],
      ['Budi', write],
      ['Budi', deleteForAll],
      ['Budi', react],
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
  // The server refuses the first of these texts, because Ani's device sends it unencrypted.
  'encryption-turned-on': {
    steps: [
      ['Budi', encrypt, 20],
      ['Ani', write, 20],
      ['Ani', write, 20],
      ['Ani', write],
      ['Ani', write],
    ],
  },
  'returning-member': {
    isGroup: true,
    steps: [
      ['Ani', write],
      ['Budi', removeAniWhileSheWrites, 4000],
      ['Budi', bringAniBack],
      ['Ani', write],
      ['Ani', write, 5000],
    ],
  },
  'file-and-scheduled-text': { steps: scheduledAmongTexts },
  'encrypted-scheduled-text': { isEncrypted: true, steps: scheduledAmongTexts },
  'unsent-files': { steps: filesAndAnOutage },
  'encrypted-unsent-files': { isEncrypted: true, steps: filesAndAnOutage },
  'cleared-chat': {
    isEncrypted: true,
    steps: [
      ['Budi', write],
      ['Ani', goOffline],
      ['Ani', write],
      ['Ani', sendFile],
      ['Ani', write],
      ['Ani', clearHere, 5],
      ['Ani', write],
      ['Ani', write, 20_000],
    ],
  },
  'unsent-texts': {
    steps: [
      ['Ani', refuseNextText],
      ['Ani', write],
      ['Ani', retryUnsent],
      ['Ani', refuseNextText],
      ['Ani', write],
      ['Ani', discardUnsent],
      ['Ani', goOffline],
      ['Ani', write],
      ['Ani', write, 10_000],
      ['Ani', retryUnsent],
      ['Ani', discardUnsent, 10_000],
      ['Ani', write],
    ],
  },
  'changed-key': {
    isEncrypted: true,
    steps: [
      ['Ani', write],
      // Texts that are still on their way can't be opened with the new keys.
      ['Budi', write, 8000],
      ['Budi', reinstall, 3000],
      ['Budi', write],
      ['Ani', acceptKeys, 8000],
      // A fault may have kept the user from accepting them.
      ['Ani', acceptKeys, 3000],
      ['Ani', write],
      ['Budi', write],
    ],
  },
  choices: {
    steps: [
      ['Ani', choose('setPinned'), 100],
      ['Ani', choose('setMuted')],
      ['Budi', write, 100],
      ['Ani', choose('setArchived')],
      ['Ani', choose('setPinned', false)],
      ['Ani', block(true)],
      ['Budi', write],
      ['Ani', block(false)],
      ['Ani', removeHere],
    ],
  },
};
