/** The permission requests that wait for an answer, because the system may be showing a question. */

/**
 * An answer arrives right after the return. Android loses some, for example when it recreates the
 * activity, and those must not count as open for ever.
 */
const ANSWER_MS = 1000;

export function createOpenQuestions() {
  const open = new Set<object>();
  let cleanUp: ReturnType<typeof setTimeout> | undefined;
  const areOpen = () => open.size > 0;

  return {
    areOpen,
    async run<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
      const question = {};
      open.add(question);
      try {
        return await ask();
      } finally {
        open.delete(question);
      }
    },
    onReturn(): void {
      const unanswered = [...open];
      if (unanswered.length === 0) return;
      cleanUp = setTimeout(() => {
        for (const question of unanswered) open.delete(question);
      }, ANSWER_MS);
    },
    /** Whether the app pauses for a question. Further ones can follow the first. */
    onPause(): boolean {
      clearTimeout(cleanUp);
      return areOpen();
    },
  };
}
