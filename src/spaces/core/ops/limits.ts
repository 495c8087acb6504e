/** The limits of everything in a space. Texts are measured in code points after cleaning. */
export const LIMITS = {
  title: 200,
  body: 20_000,
  labels: 20,
  label: 40,
  color: 20,
  itemText: 500,
  name: 80,
  description: 200,
  note: 500,
  counterparty: 80,
  userId: 64,
  mediaId: 64,
  split: 50,
  reason: 200,
  entrantName: 80,
  entrantsPerOp: 200,
  entrantsPerDraw: 1000,
  winners: 100,
  excludes: 20,
  formFields: 30,
  formOptions: 20,
  fieldLabel: 120,
  optionText: 80,
  formDescription: 1000,
  answerText: 2000,
  textAnswer: 200,
  fieldHelp: 500,
  /** UTF-16 units of an operation's JSON text, despite the name. */
  opBytes: 100_000,
} as const;

/** How many changes a transaction remembers. */
export const HISTORY_LENGTH = 50;

export const RATING_SCALE = { min: 3, default: 5, max: 10 } as const;
