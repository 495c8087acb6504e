/**
 * Sanitises a diagram or SVG from a message. The sender is not trusted: the source must not load a
 * URL, run a script or reconfigure the renderer.
 */
export const MAX_DIAGRAM_LENGTH = 5000;
export const MAX_FORMULA_LENGTH = 5000;

const FORBIDDEN = [
  /url\s*\(/i,
  /@import/i,
  /\bimg\s*:/i,
  /<\s*(?:img|image|iframe|script|object|embed|link|style|foreignObject)\b/i,
  /\\u/i,
  /&#/,
];
const FRONT_MATTER = /^\s*---\n[\s\S]*?\n---[ \t]*\n/;
const DIRECTIVE = '%%{';
const DIRECTIVE_END = '}%%';
const PROLOG = /(?:<\?xml[^>]*>|<!--[\s\S]*?-->|<!DOCTYPE[^>[]*>)\s*/iy;
const SVG_NAMESPACE = 'http://www.w3.org/2000/svg';

const isHarmless = (source: string) => !FORBIDDEN.some((pattern) => pattern.test(source));

/** The diagram without its directives, or undefined when it is not safe to render. */
export function safeDiagramSource(source: string): string | undefined {
  if (source.length > MAX_DIAGRAM_LENGTH || !isHarmless(source)) return undefined;
  const rest = withoutDirectives(source.replace(FRONT_MATTER, ''));
  // Taking a directive out can join its two sides into something forbidden.
  return rest.includes(DIRECTIVE) || !rest.trim() || !isHarmless(rest) ? undefined : rest;
}

function withoutDirectives(source: string): string {
  const kept: string[] = [];
  let from = 0;
  for (;;) {
    const start = source.indexOf(DIRECTIVE, from);
    const end = start < 0 ? -1 : source.indexOf(DIRECTIVE_END, start + DIRECTIVE.length);
    if (end < 0) return kept.join('') + source.slice(from);
    kept.push(source.slice(from, start));
    from = end + DIRECTIVE_END.length;
  }
}

/** The SVG as a data URI, or undefined when the text is not an SVG. */
export function svgDataUri(text: string): string | undefined {
  let at = text.length - text.trimStart().length;
  for (PROLOG.lastIndex = at; PROLOG.test(text); ) at = PROLOG.lastIndex;
  const svg = text.slice(at);
  if (!/^<svg[\s/>]/i.test(svg)) return undefined;
  const startTag = svg.slice(0, svg.indexOf('>') + 1);
  const hasNamespace = svg.startsWith('<svg') && /\sxmlns=/.test(startTag);
  const whole = hasNamespace ? svg : `${svg.slice(0, 4)} xmlns="${SVG_NAMESPACE}"${svg.slice(4)}`;
  try {
    return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(whole)}`;
  } catch {
    return undefined;
  }
}
