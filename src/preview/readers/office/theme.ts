/** The twelve colours of a document's theme, each as six hexadecimal digits without "#". */
import { channelDigits, channelsOf } from '#/model/colors';
import { type OfficePackage, read } from './officePackage';
import { clampOrMin, hexColor } from './values';

/** In the order in which a colour's `theme` index counts them. */
const DEFAULTS = new Map(
  Object.entries({
    lt1: 'ffffff',
    dk1: '000000',
    lt2: 'e7e6e6',
    dk2: '44546a',
    accent1: '4472c4',
    accent2: 'ed7d31',
    accent3: 'a5a5a5',
    accent4: 'ffc000',
    accent5: '5b9bd5',
    accent6: '70ad47',
    hlink: '0563c1',
    folHlink: '954f72',
  }),
);

export function themeColors(office: OfficePackage, path: string): string[] {
  const found = new Map<string, string | undefined>();
  let slot: string | undefined;
  read(office, path, {
    open(name, attributes) {
      if (DEFAULTS.has(name)) slot = name;
      if (slot === undefined || found.has(slot)) return;
      if (name === 'srgbClr') found.set(slot, attributes.get('val'));
      if (name === 'sysClr') found.set(slot, attributes.get('lastClr'));
    },
    close(name) {
      if (name === slot) slot = undefined;
    },
    done: () => found.size === DEFAULTS.size,
  });
  return Array.from(DEFAULTS, ([name, usual]) => hexColor(found.get(name))?.slice(1) ?? usual);
}

/** The six accent colours, with "#", which charts use for their series. */
export const accentPalette = (theme: readonly string[] = [...DEFAULTS.values()]) =>
  theme.slice(4, 10).map((digits) => `#${digits}`);

/** Moves a colour towards white (positive tint) or black (negative tint). */
export function tinted(digits: string, tint = 0): string {
  const t = clampOrMin(tint, -1, 1);
  return channelDigits(channelsOf(digits).map((c) => (t > 0 ? c + (255 - c) * t : c * (1 + t))));
}
