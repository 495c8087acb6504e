import type { TextKey } from '#/i18n/textKeys';
import { MIN_POLL_OPTIONS } from '#/model/bodies/pollBody';

/** The key of the text that explains why `encodePoll` refused these fields. */
export function pollProblemKey(question: string, options: readonly string[]): TextKey {
  const filled = options.map((option) => option.trim().toLowerCase()).filter(Boolean);
  if (!question.trim()) return 'mob.poll.needQuestion';
  if (filled.length < MIN_POLL_OPTIONS) return 'mob.poll.needOptions';
  return new Set(filled).size < filled.length ? 'mob.poll.duplicate' : 'shared.poll.invalid';
}
