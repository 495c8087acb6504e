/** Writes digits and a few signs as Unicode superscript or subscript characters. */
const PLAIN = '0123456789+-=()ni';
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ⁿⁱ';
const LOWERED = '₀₁₂₃₄₅₆₇₈₉₊₋₌₍₎ₙᵢ';

/** Null when any character has no such form. */
export function scriptChars(text: string, kind: 'sup' | 'sub'): string | null {
  const forms = kind === 'sup' ? RAISED : LOWERED;
  let converted = '';
  for (const char of text) {
    const at = PLAIN.indexOf(char === '\u2212' || char === '\u2013' ? '-' : char);
    if (at < 0) return null;
    converted += forms[at];
  }
  return converted;
}
