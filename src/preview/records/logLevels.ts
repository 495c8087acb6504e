/** Gives each line of a log its severity, and carries an entry's severity over its stack trace. */
export type LogLevel = 'error' | 'warn' | 'info' | 'debug';

/**
 * `lines` has one item for each line of the text, so an index in it is the line number minus 1.
 */
export interface LogLevelScan {
  lines: (LogLevel | undefined)[];
  /** Entries, without their continuation lines. */
  counts: Partial<Record<LogLevel, number>>;
}

/** The labels are the words that logs use, so they aren't translated. */
export const LOG_LEVELS: readonly { level: LogLevel; label: string }[] = [
  { level: 'error', label: 'Error' },
  { level: 'warn', label: 'Warn' },
  { level: 'info', label: 'Info' },
  { level: 'debug', label: 'Debug' },
];

export const LOG_TINT: Partial<Record<LogLevel, string>> = {
  error: 'rgba(244,63,94,0.16)',
  warn: 'rgba(245,158,11,0.18)',
};

/**
 * Only this much of each line is tested, which bounds the work that a very long line can cause.
 */
const SCANNED_LENGTH = 300;

/** Android's letters, the numbers of JSON loggers, and words. */
const MARKERS: Record<LogLevel, string> = {
  error: 'e,f,50,60,fatal error,fatal,critical,panic,severe,error,err,crit,emerg,alert',
  warn: 'w,40,warning,warn',
  info: 'i,30,info,notice',
  debug: 'v,d,10,20,debug,trace',
};
/**
 * The keys are lower case, so a captured marker must be lowered before the lookup: "E" finds error
 * through "e".
 */
const LEVEL_OF_MARKER = new Map(
  LOG_LEVELS.flatMap(({ level }) =>
    MARKERS[level].split(',').map((mark) => [mark, level] as const),
  ),
);

const WORD =
  '(fatal|critical|panic|severe|error|err|crit|emerg|alert|warning|warn|info|notice|debug|trace)';
const CLOCK = String.raw`\d\d:\d\d:\d\d`;
const FRACTION = String.raw`(?:[.,]\d+)?`;
const DAY_TIME = String.raw`[T ]\d\d:\d\d(?::\d\d${FRACTION})?(?:Z|[+-]\d\d:?\d\d)?`;
/**
 * None of these groups captures, so in the form built from them the level's word stays group 1.
 */
const STAMP = [
  String.raw`\d{4}[-/]\d\d[-/]\d\d(?:${DAY_TIME})?`,
  String.raw`[a-z]{3} [ \d]\d ${CLOCK}`,
  CLOCK + FRACTION,
].join('|');
/**
 * Lets bracketed fields, dashes and bars stand between the time and the level, as in "10:20:30
 * [main] - INFO started".
 */
const FIELDS = String.raw`(?:\s+(?:\[[^\]]{0,40}\]|[-|]))*`;

/** The surest forms come first. Each captures the level's marker. */
const FORMS = [
  /^\d\d-\d\d \d\d:\d\d:\d\d\.\d+\s+\d+\s+\d+\s+([VDIWEF])\s/,
  /^([VDIWEF])\/[^(]{1,60}\(\s*\d+\):/,
  /^([IWEF])\d{4} \d\d:\d\d:\d\d/,
  /"level"\s*:\s*([1-6]0)\b/,
  new RegExp(
    String.raw`[[<]${WORD}[\]>]|\b(?:level|severity|lvl)["']?\s*[=:]\s*["']?${WORD}\b`,
    'i',
  ),
  new RegExp(String.raw`^\[?(?:${STAMP})\]?${FIELDS}\s+${WORD}(?![\w-])`, 'i'),
  /(?:^|[\]:>]\s*)(fatal error|error|warning|warn|fatal|panic):(?:\s|$)/i,
  /^(?:(info|notice|debug|trace):(?:\s|$)|npm (error|warn)\b)/i,
  new RegExp(String.raw`(?:^|[^\w-])${WORD.toUpperCase()}(?![\w-])`),
];
const CRASH = /^(?:Traceback \(most recent call last\)|Exception in thread |Uncaught |Unhandled )/;
const CONTINUATION = /^(?:\s+\S|(?:Caused by|Traceback)\b|[\w.$]*(?:Error|Exception)\b)/;

/**
 * The first form that matches decides. Two forms have alternatives with a group each, so the
 * marker is in group 2 when group 1 is empty.
 */
function markedLevel(line: string): LogLevel | undefined {
  for (const form of FORMS) {
    const found = form.exec(line);
    if (found) return LEVEL_OF_MARKER.get((found[1] ?? found[2])!.toLowerCase());
  }
  return undefined;
}

export function logLevels(text: string): LogLevelScan {
  const counts: LogLevelScan['counts'] = {};
  let previous: LogLevel | undefined;
  const lines = text.split('\n').map((line) => {
    const start = line.slice(0, SCANNED_LENGTH);
    // A crash heading without a level starts an error of its own. Right after an error it belongs
    // to that entry and isn't counted again.
    const own = markedLevel(start) ?? (previous !== 'error' && CRASH.test(start) && 'error');
    if (own) counts[own] = (counts[own] ?? 0) + 1;
    // "ERROR failed", "  at x" and "done" give error, error and undefined, with one error counted.
    // A blank line also ends the entry, because a continuation needs visible text.
    previous = own || (CONTINUATION.test(start) ? previous : undefined);
    return previous;
  });
  return { lines, counts };
}

/** The lines of one level, with their numbers in the file. */
export function logOnly(text: string, levels: LogLevelScan['lines'], level: LogLevel) {
  const numbers: number[] = [];
  // `push` returns the new length, which is at least 1, so it keeps the line while noting its
  // number. `levels` must come from the same text, or the indexes won't match.
  const lines = text.split('\n').filter((_, at) => levels[at] === level && numbers.push(at + 1));
  return { text: lines.join('\n'), numbers };
}
