/**
 * What a browser page needs around the app: its colours, the focus ring for keyboards, the soft
 * overlay of hovered and pressed controls, quiet scroll bars. Drawn from the same tokens. And some
 * keys: the space bar, which react-native-web gives to plain buttons only, Enter for links that are
 * a part of a text, and the arrows that move within tabs and choices.
 */
import type { ColorScheme } from '#/platform/appearance.types';
import { motion, type Palette } from './tokens';

const RULES = `
body { background: var(--q-bg); -webkit-font-smoothing: antialiased; -moz-osx-font-smoothing: grayscale; }
* { scrollbar-width: thin; scrollbar-color: var(--q-line-strong) transparent; -webkit-tap-highlight-color: transparent; }
::selection { background: color-mix(in srgb, var(--q-accent) 28%, transparent); }
:focus { outline: none; }
:focus-visible { outline: 2px solid var(--q-accent); outline-offset: 2px; }
input:focus-visible, textarea:focus-visible, [role=dialog]:focus-visible { outline: none; }
[data-bubble] { scroll-margin: 12px; }
input, textarea { caret-color: var(--q-accent); }
input { text-overflow: ellipsis; }
svg { flex-shrink: 0; }
[data-tap] { user-select: none; }
[data-tap]::after {
  content: ''; position: absolute; inset: 0; border-radius: inherit; pointer-events: none;
  background: var(--q-fg); opacity: 0; transition: opacity ${motion.fastMs}ms ease-out;
}
[data-tap=onFill]::after { background: #fff; }
[data-tap]:active:not([aria-disabled=true])::after { opacity: .09; }
[data-tap=onFill]:active:not([aria-disabled=true])::after { opacity: .22; }
@media (hover: hover) {
  [data-tap]:hover:not([aria-disabled=true]):not(:active)::after { opacity: .045; }
  [data-tap=onFill]:hover:not([aria-disabled=true]):not(:active)::after { opacity: .1; }
}
@media (prefers-reduced-motion: reduce) { [data-tap]::after { transition: none; } }
`;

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

function pressWithKey(event: KeyboardEvent): void {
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

let sheet: HTMLStyleElement | null = null;

export function paintPage(palette: Palette, scheme: ColorScheme): void {
  if (typeof document === 'undefined') return;
  const root = document.documentElement;
  for (const [token, color] of Object.entries(palette)) {
    root.style.setProperty(`--q-${token}`, color);
  }
  root.style.colorScheme = scheme;
  document.querySelector('meta[name=theme-color]')?.setAttribute('content', palette.surface);
  if (sheet) return;
  sheet = document.createElement('style');
  sheet.textContent = RULES;
  document.head.append(sheet);
  document.addEventListener('keydown', pressWithKey);
}
