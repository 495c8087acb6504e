/**
 * Recognises bodies that carry a place, a contact, a poll or a sticker. Code that reads message
 * bodies calls `shareOf` first. A marker with a bad payload is "invalid" and never shown as text.
 */
import { t } from '#/i18n/t';
import type {
  MessageRow,
  PollSpec,
  SharedContact,
  SharedLocation,
  StickerRef,
} from '#/model/records';
import { CONTACT_MARKER, decodeContact } from './contactBody';
import { coordsText, decodeLocation, LOCATION_MARKER, mapAddress } from './locationBody';
import { decodePoll, POLL_MARKER } from './pollBody';
import { decodeSticker, STICKER_MARKER, stickerText } from './stickers';

export type Share =
  | { kind: 'sticker'; sticker: StickerRef }
  | { kind: 'poll'; poll: PollSpec }
  | { kind: 'location'; location: SharedLocation }
  | { kind: 'contact'; contact: SharedContact };

export type SharePayload = Share | { kind: 'invalid' };

const MARKERS: Record<Share['kind'], string> = {
  sticker: STICKER_MARKER,
  poll: POLL_MARKER,
  location: LOCATION_MARKER,
  contact: CONTACT_MARKER,
};

/** The text of such a message is a record that the user never sees. */
export const isShare = ({ kind }: MessageRow) => kind in MARKERS;

/** Returns undefined for plain text. */
export function shareOf(body: string): SharePayload | undefined {
  if (!Object.values(MARKERS).some((marker) => body.startsWith(marker))) return undefined;
  return decodeShare(body) ?? { kind: 'invalid' };
}

function decodeShare(body: string): Share | undefined {
  const sticker = decodeSticker(body);
  if (sticker) return { kind: 'sticker', sticker };
  const poll = decodePoll(body);
  if (poll) return { kind: 'poll', poll };
  const location = decodeLocation(body);
  if (location) return { kind: 'location', location };
  const contact = decodeContact(body);
  return contact && { kind: 'contact', contact };
}

/** The fields that the row of an outgoing message takes from its body. */
export function shareFields(body: string): Share | { kind: 'text' } {
  const share = shareOf(body);
  return share && share.kind !== 'invalid' ? share : { kind: 'text' };
}

/** The share as plain text, for copying, searching and reporting. Undefined for other bodies. */
export function shareCopyText(body: string): string | undefined {
  const share = shareOf(body);
  return share && share.kind !== 'invalid' ? copyTextOf(share) : undefined;
}

function copyTextOf(share: Share): string {
  switch (share.kind) {
    case 'sticker':
      return stickerText(share.sticker.id);
    case 'contact':
      return lines(share.contact.name, share.contact.phone, share.contact.email);
    case 'poll':
      return lines(share.poll.question, ...share.poll.options.map((option) => `\u2022 ${option}`));
    case 'location':
      return lines(share.location.label, coordsText(share.location), mapAddress(share.location));
  }
}

const lines = (...parts: (string | undefined)[]) => parts.filter(Boolean).join('\n');

export const invalidShareText = () => t('shared.share.invalid');
