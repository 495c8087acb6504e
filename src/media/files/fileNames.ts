/** Rules for file names. A name from outside never chooses a place on disk: it goes through `safe`. */

const MAX_SAFE_LENGTH = 80;
const DEFAULT_NAME = 'berkas';

export function safe(name: string): string {
  const cleaned = name.replace(/[^\w. -]+/g, '_').slice(0, MAX_SAFE_LENGTH);
  return /^\.*$/.test(cleaned) ? DEFAULT_NAME : cleaned;
}

export const isAndroidPackage = (name: string) => /\.apk[.\s]*$/i.test(name);

export const withoutExtension = (name: string) => name.replace(/\.[^.]*$/, '');

const subtypeOf = (mime = '') => /\/([^;]*)/.exec(mime)?.[1] ?? '';

/** The gallery tells pictures from videos by their extension, so a name without one gets one. */
export function withExtension(name: string, kind: string, mime?: string): string {
  if (/\.[A-Za-z0-9]{1,5}$/.test(name)) return name;
  const subtype = subtypeOf(mime).toLowerCase();
  if (kind === 'image') return `${name}.${/^(png|gif|webp)$/.test(subtype) ? subtype : 'jpg'}`;
  if (kind !== 'video') return name;
  return `${name}.${subtype === 'webm' ? 'webm' : subtype === 'quicktime' ? 'mov' : 'mp4'}`;
}

export function extOf(type: string, isVideo: boolean): string {
  const subtype = subtypeOf(type);
  if (subtype === 'jpeg') return 'jpg';
  if (subtype === 'quicktime') return 'mov';
  return subtype || (isVideo ? 'mp4' : 'jpg');
}

/** The name of a photo after it was converted to another format. */
export const photoName = (name: string, mime: string) =>
  `${withoutExtension(name) || 'foto'}.${extOf(mime, false)}`;

/** The name itself, or "report (2).pdf" and so on when it is taken. */
export function freeName(name: string, taken: readonly string[]): string {
  const dot = name.lastIndexOf('.');
  const [base, ending] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
  let candidate = name;
  for (let n = 2; taken.includes(candidate); n++) candidate = `${base} (${n})${ending}`;
  return candidate;
}
