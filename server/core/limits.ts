/** Every limit of the service by name. Tests lower them to meet a refusal cheaply. */
export const serviceLimits = {
  accessTokenSeconds: 900,
  codeSeconds: 300,
  codeTries: 5,
  /** What the client counts down before it offers another code. */
  codeRetrySeconds: 30,
  passwordTries: 5,
  passwordLockSeconds: 900,
  messageCodePoints: 4000,
  /** Each sealed copy, in UTF-16 units. */
  sealedCopyLength: 256 * 1024,
  titleCodePoints: 100,
  aboutCodePoints: 500,
  groupMembers: 256,
  /** Devices of all members together in an encrypted group. */
  encryptedGroupDevices: 1000,
  channels: 20,
  emojiPerMessage: 12,
  avatarBytes: 2 * 1024 * 1024,
  uploadBytes: 25 * 1024 * 1024,
  /** Everything that one account keeps here. */
  accountMediaBytes: 1024 * 1024 * 1024,
  quotaRetrySeconds: 3600,
  scheduledPerUser: 50,
  scheduleLateSeconds: 900,
  scheduleFailedDays: 7,
  invites: 20,
  matchPhones: 1000,
  reportsPerDay: 20,
  searchHits: 40,
  pageSize: 200,
};

export type Limits = typeof serviceLimits;
