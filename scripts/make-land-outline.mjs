// Writes the land outline of dashboard maps: `node scripts/make-land-outline.mjs`.
// The source is Natural Earth's 1:110m land (public domain), from the package `world-atlas`.
import { writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';

const TARGET = new URL('../src/spaces/modules/dashboards/visuals/worldLand.ts', import.meta.url);
/** Points this close to the line between their neighbours are left out, in degrees. */
const TOLERANCE = 0.1;

const { arcs, transform, objects } = createRequire(import.meta.url)('world-atlas/land-110m.json');

/** An arc is stored as steps on a grid. A negative index means the arc read backwards. */
function arcPoints(index) {
  const { scale, translate } = transform;
  let [x, y] = [0, 0];
  const points = arcs[index < 0 ? ~index : index].map(([dx, dy]) => {
    [x, y] = [x + dx, y + dy];
    return [x * scale[0] + translate[0], y * scale[1] + translate[1]];
  });
  return index < 0 ? points.reverse() : points;
}

/** Lets longitudes run past ±180, so that no edge jumps across the map at the date line. */
function unwrap(ring) {
  let previous = ring[0][0];
  const points = ring.map(([longitude, latitude]) => {
    previous = longitude + 360 * Math.round((previous - longitude) / 360);
    return [previous, latitude];
  });
  const [start, end] = [points[0][0], previous];
  // Antarctica's coast goes round the globe, and encloses land only together with the pole.
  return Math.abs(end - start) > 180 ? [...points, [end, -90], [start, -90]] : points;
}

/** The part of a ring on the map's side of the longitude `edge`. */
function cutAt(ring, edge) {
  const isInside = ([longitude]) => longitude / edge <= 1;
  return ring.flatMap((to, at) => {
    const from = ring.at(at - 1);
    const kept = isInside(to) ? [to] : [];
    if (isInside(from) === isInside(to)) return kept;
    return [[edge, from[1] + ((to[1] - from[1]) * (edge - from[0])) / (to[0] - from[0])], ...kept];
  });
}

/** Keeps the point furthest from the line between the ends, and goes on in both halves. */
function simplify(points) {
  if (points.length < 3) return points;
  const [[ax, ay], [bx, by]] = [points[0], points.at(-1)];
  const length = Math.hypot(bx - ax, by - ay);
  const distances = points.map(([x, y]) =>
    length
      ? Math.abs((bx - ax) * (y - ay) - (by - ay) * (x - ax)) / length
      : Math.hypot(x - ax, y - ay),
  );
  const furthest = distances.indexOf(Math.max(...distances));
  if (distances[furthest] <= TOLERANCE) return [points[0], points.at(-1)];
  return [...simplify(points.slice(0, furthest + 1)), ...simplify(points.slice(furthest)).slice(1)];
}

function subpath(ring) {
  const degrees = (value) => (Math.round(value * 10) / 10).toFixed(1);
  const points = simplify(ring)
    .map(([longitude, latitude]) => `${degrees(longitude)},${degrees(-latitude)}`)
    .filter((point, at, all) => point !== all.at(at - 1));
  return points.length < 3 ? '' : `M${points.join('L')}Z`;
}

const outline = objects.land.geometries
  .flatMap((geometry) => geometry.arcs.flat())
  .map((ring) => unwrap(ring.flatMap(arcPoints)))
  .flatMap((ring) => [-360, 0, 360].map((shift) => ring.map(([x, y]) => [x + shift, y])))
  .map((ring) => subpath(cutAt(cutAt(ring, 180), -180)))
  .join('');

writeFileSync(
  TARGET,
  `/**
 * The world's land as SVG path data: x is the longitude, y the negated latitude.
 * Written by scripts/make-land-outline.mjs from Natural Earth 1:110m; don't edit it by hand.
 */
export const dashboardWorldLand: string =
  '${outline}';
`,
);
