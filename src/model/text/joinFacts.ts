/** One line of short facts, such as "Ani · 12:30". Empty parts are left out. */
export const joinFacts = (...parts: (string | false | undefined)[]) =>
  parts.filter(Boolean).join(' · ');
