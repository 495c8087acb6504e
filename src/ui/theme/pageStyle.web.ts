/**
 * What a browser page needs around the app: its colours, the focus ring for keyboards, the soft
 * overlay of hovered and pressed controls, quiet scroll bars. Drawn from the same tokens.
 */
import type { ColorScheme } from '#/platform/appearance.types';
import { supportKeyboard } from '#/ui/keyboard/supportKeyboard.web';
import { motion, type Palette, radius } from './tokens';

/**
 * Colours come from `--q-` variables, so one sheet serves both schemes; only the duration and the
 * radius are fixed when the module loads. The overlay ignores the pointer, so presses reach the
 * control beneath. The hover rules exclude `:active` because they come later with equal weight and
 * would otherwise beat the pressed opacity. `:where` adds no specificity, so a control's own
 * radius wins over the default.
 */
const RULES = `
body { background: var(--q-bg); -webkit-font-smoothing: antialiased; -moz-osx-font-smoothing: grayscale; }
* { scrollbar-width: thin; scrollbar-color: var(--q-line-strong) transparent; -webkit-tap-highlight-color: transparent; }
::selection { background: color-mix(in srgb, var(--q-accent) 28%, transparent); }
:focus { outline: none; }
:focus-visible { outline: 2px solid var(--q-accent); outline-offset: 2px; }
input:focus-visible, textarea:focus-visible, [role=dialog]:focus-visible { outline: none; }
[tabindex], button, input, textarea { scroll-margin: 12px; }
input, textarea { caret-color: var(--q-accent); }
input { text-overflow: ellipsis; }
/* As on the phone, a centred text is never wider than its parent, not even for a single long word. */
:root [dir] { overflow-wrap: anywhere; }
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
[data-ring]:focus-visible { outline-offset: -2px; }
/* Rows have square corners, which a rounded card would cut. */
:where([data-tap][data-ring]:focus-visible) { border-radius: ${radius.lg}px; }
[data-ring=over]:focus-visible:not([role=dialog])::before {
  content: ''; position: absolute; inset: 0; z-index: 1; border-radius: inherit; pointer-events: none;
  box-shadow: inset 0 0 0 2px var(--q-accent), inset 0 0 0 3px var(--q-surface);
}
@media (prefers-reduced-motion: reduce) { [data-tap]::after { transition: none; } }
`;

let sheet: HTMLStyleElement | null = null;

/**
 * Runs again on every scheme change: the variables on the root element are overwritten, and the
 * sheet that reads them stays as it is.
 */
export function paintPage(palette: Palette, scheme: ColorScheme): void {
  // The theme module calls this while it loads, which would throw where there is no document.
  if (typeof document === 'undefined') return;
  const root = document.documentElement;
  for (const [token, color] of Object.entries(palette)) {
    // The token `line-strong` becomes `--q-line-strong`, the name that `RULES` uses.
    root.style.setProperty(`--q-${token}`, color);
  }
  // Makes the browser draw its own parts, such as form controls, in the same scheme.
  root.style.colorScheme = scheme;
  document.querySelector('meta[name=theme-color]')?.setAttribute('content', palette.surface);
  // Everything above repeats with each call; the sheet and the keyboard support are added once.
  if (sheet) return;
  sheet = document.createElement('style');
  sheet.textContent = RULES;
  document.head.append(sheet);
  supportKeyboard();
}
