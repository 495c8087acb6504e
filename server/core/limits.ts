/** The service's limits by name. Tests lower them to trigger a refusal cheaply. */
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
  /** Spaces that one account owns. */
  spaces: 50,
  spaceMembers: 100,
  /** Operations in one space. */
  spaceRecords: 100_000,
  /** Each operation, in UTF-16 units. */
  opLength: 100_000,
  /** In one space, detached ones included. */
  spaceModules: 20,
  moduleEntries: 5000,
  /** 0 is a server whose operator has disabled all modules. */
  modulesOn: 1,
  /** Deliveries listed for one webhook, and for how long. 0 hours switches the history off. */
  webhookHistory: 50,
  webhookHistoryHours: 24,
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
  /** Incoming webhooks of one group. */
  integrations: 10,
  outgoingHooks: 5,
  bots: 5,
  botTokens: 10,
  matchPhones: 1000,
  reportsPerDay: 20,
  callsPerMinute: 20,
  /** In one call at a time. Browsers connect as a mesh here, which doesn't scale further. */
  callPeople: 8,
  callInvites: 16,
  callRingsPerPerson: 3,
  callRingSeconds: 45,
  callConnectSeconds: 60,
  callPingSeconds: 45,
  callDirectTimeoutMs: 8000,
  /** 1 allows only relays for direct calls. There are none here, so such calls fall back. */
  callRelayOnly: 0,
  /** 0 is a server without a media room. */
  callRooms: 1,
  historyPartBytes: 4 * 1024 * 1024,
  /** Parts of one transfer. */
  historyParts: 256,
  historyTransfersPerDay: 10,
  historyShareBytes: 1024 * 1024,
  historySharesPerDay: 20,
  searchHits: 40,
  pageSize: 200,
};

export type Limits = typeof serviceLimits;
