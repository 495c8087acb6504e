/**
 * The keys that react-native-web leaves out: the space bar, which it gives to plain buttons only,
 * Enter for links that are a part of a text, and the arrows that move within tabs and choices.
 */

const SPACE_ROLES = new Set(['switch', 'radio', 'checkbox', 'tab']);

const ARROWS: Record<string, 1 | -1> = {
  ArrowLeft: -1,
  ArrowUp: -1,
  ArrowRight: 1,
  ArrowDown: 1,
};

/** Arrows only move the focus and don't select, because a choice may restart the app. */
function focusBeside(target: HTMLElement, role: string, step: 1 | -1): void {
  const group = target.closest('[role=tablist], [role=radiogroup]') ?? target;
  const all = [...group.querySelectorAll<HTMLElement>(`[role=${role}]:not([aria-disabled=true])`)];
  all.at((all.indexOf(target) + step) % all.length)?.focus();
}

export function pressWithKey(event: KeyboardEvent): void {
  const { key, target } = event;
  if (!(target instanceof HTMLElement)) return;
  const role = target.getAttribute('role') ?? '';
  const step = ARROWS[key];
  if (step && (role === 'tab' || role === 'radio')) {
    event.preventDefault();
    focusBeside(target, role, step);
    return;
  }
  const isTextLink = role === 'link' && target.tagName === 'SPAN';
  if (key === ' ' ? !SPACE_ROLES.has(role) : key !== 'Enter' || !isTextLink) return;
  event.preventDefault();
  if (!event.repeat) target.click();
}
