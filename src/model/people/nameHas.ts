/** A filter for names that contain the typed text, in any case. A blank text matches every name. */
export function nameHas(typed: string): (named: { name: string }) => boolean {
  const wanted = typed.trim().toLowerCase();
  return ({ name }) => wanted === '' || name.toLowerCase().includes(wanted);
}
