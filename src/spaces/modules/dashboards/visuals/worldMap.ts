/** Named places on the land outline, zoomed so that all of them fit. */
import { approximate } from '#/spaces/modules/dashboards/figures/decimals';
import { dashboardValue } from '#/spaces/modules/dashboards/figures/metrics';
import { VISUAL_INK } from './colors';
import { namedPlaces } from './namedPlaces';
import { type DashboardVisual, type VisualInput, type VisualShape, visualWidth } from './types';

const HEIGHT = 160;
const MARGIN = 12;
/**
 * At this scale the globe is 292 wide and 146 high, which fits the view box with room to spare.
 */
const WHOLE_WORLD = { scale: 146 / 180, left: visualWidth / 2, top: HEIGHT / 2 };

interface Place {
  name: string;
  latitude: number;
  longitude: number;
}

/**
 * Needs at least one value, as the minimum of an empty list is infinite. Longitudes are compared
 * as plain numbers, so places at 179 and -179 span 358 degrees, not 2.
 */
function extent(degrees: number[]) {
  const [min, max] = [Math.min(...degrees), Math.max(...degrees)];
  return { span: max - min, middle: (min + max) / 2 };
}

/** `left` and `top` are where longitude and latitude 0 lie. */
function projectionFor(places: Place[]): typeof WHOLE_WORLD {
  const across = extent(places.map(({ longitude }) => longitude));
  const down = extent(places.map(({ latitude }) => latitude));
  if (across.span > 180 || down.span > 100) return WHOLE_WORLD;
  // The smaller scale makes both directions fit inside the margins. The least spans of 8 and 5
  // degrees limit the zoom, and prevent a division by zero when there is a single place.
  const scale = Math.min(
    (visualWidth - 2 * MARGIN) / Math.max(8, across.span),
    (HEIGHT - 2 * MARGIN) / Math.max(5, down.span),
  );
  // Puts the middle of the places at the centre of the view. Latitude is added where longitude is
  // subtracted, because north points up while y grows downwards.
  const left = WHOLE_WORLD.left - across.middle * scale;
  return { scale, left, top: WHOLE_WORLD.top + down.middle * scale };
}

/**
 * The land and the pins must use the same projection, or the pins would drift off the coast. The
 * pins are placed in view units rather than through the transform, so their size doesn't change
 * with the zoom.
 */
function shapesOf(places: Place[]): VisualShape[] {
  const { scale, left, top } = projectionFor(places);
  const transform = `matrix(${scale} 0 0 ${scale} ${left} ${top})`;
  const pins = places.flatMap(({ name, latitude, longitude }): VisualShape[] => {
    const spot = { x: longitude * scale + left, y: -latitude * scale + top, item: name };
    // The larger circle comes first, so 2 units of it show as a ring around the pin. Both carry
    // the place's name, so a tap on either picks the same value.
    return [
      { kind: 'circle', ...spot, radius: 6, fill: VISUAL_INK.ring },
      { kind: 'circle', ...spot, radius: 4, fill: VISUAL_INK.pin },
    ];
  });
  return [{ kind: 'land', transform, fill: '#5684ac', opacity: 0.27 }, ...pins];
}

export function mapVisual(input: VisualInput): DashboardVisual {
  // The block's columns name the latitude, longitude and name fields, in that order.
  const [latitudeField, longitudeField, nameField = ''] = input.block.columns ?? [];
  const { places, skipped } = namedPlaces(input, nameField, (entry, name): Place | undefined => {
    const latitude = approximate(dashboardValue(entry, latitudeField));
    const longitude = approximate(dashboardValue(entry, longitudeField));
    // NaN fails both comparisons, so a coordinate that gives it leaves the entry unplaced, just as
    // one out of range does.
    const isOnEarth = Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;
    return isOnEarth ? { name, latitude, longitude } : undefined;
  });
  return {
    height: HEIGHT,
    skipped,
    attribution: 'Natural Earth · 1:110m',
    shapes: places.length > 0 ? shapesOf(places) : [],
    values: places.map(({ name, latitude, longitude }, index) => ({
      id: name,
      label: `${index + 1}. ${name}`,
      value: `${latitude.toFixed(4)}, ${longitude.toFixed(4)}`,
      color: VISUAL_INK.pin,
      where: [[nameField, name]],
    })),
  };
}
