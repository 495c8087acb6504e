/** A place shared in a chat: its body, its text, and the links that open it in a map. */

import type { SharedLocation } from '#/model/records';
import { cleanLine } from '#/model/text/cleanText';
import { type ParsedLink, parseLink } from '#/model/text/links';
import { bodyMarker, readBody, writeBody } from './markerBody';

export const LOCATION_MARKER = bodyMarker('qm-loc');

const MAX_LABEL = 80;
const MAP_HOST = 'www.openstreetmap.org';

/** Rounds to about a metre. Adding 0 turns -0 into 0. */
const rounded = (degrees: number) => Math.round(degrees * 100_000) / 100_000 + 0;

function cleanLocation(lat: unknown, lng: unknown, label: unknown): SharedLocation | undefined {
  // NaN and the infinities fail these comparisons too.
  if (typeof lat !== 'number' || !(Math.abs(lat) <= 90)) return undefined;
  if (typeof lng !== 'number' || !(Math.abs(lng) <= 180)) return undefined;
  const name = typeof label === 'string' ? cleanLine(label, MAX_LABEL) : '';
  return { lat: rounded(lat), lng: rounded(lng), ...(name && { label: name }) };
}

export function encodeLocation(place: SharedLocation): string | undefined {
  const clean = cleanLocation(place.lat, place.lng, place.label);
  return clean && writeBody(LOCATION_MARKER, clean);
}

export function decodeLocation(body: string): SharedLocation | undefined {
  const record = readBody(LOCATION_MARKER, body);
  return record && cleanLocation(record.lat, record.lng, record.label);
}

export const coordsText = ({ lat, lng }: SharedLocation) =>
  `${rounded(lat).toFixed(5)}, ${rounded(lng).toFixed(5)}`;

export const mapAddress = ({ lat, lng }: SharedLocation) =>
  `https://${MAP_HOST}/?mlat=${lat}&mlon=${lng}#map=16/${lat}/${lng}`;

export function mapLink(place: SharedLocation): ParsedLink {
  const href = mapAddress(place);
  return parseLink(href) ?? { href, host: MAP_HOST };
}

export const googleMapsUrl = ({ lat, lng }: SharedLocation) =>
  `https://www.google.com/maps/search/?api=1&query=${lat}%2C${lng}`;

/** Hands the place to whichever map app the phone has. */
export const geoUrl = ({ lat, lng }: SharedLocation) => `geo:${lat},${lng}?q=${lat},${lng}`;
