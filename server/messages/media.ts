/** Attachments: uploading into a chat, and reading whole or from the start for a preview. */

import { chatOf } from '../chats/membership';
import { mediaView } from '../chats/views';
import { serverId } from '../core/ids';
import { texts } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, route } from '../core/routes';
import type { Bytes, Media } from '../types';
import { fileType } from './fileTypes';
import { bytesKept } from './mediaStore';
import { checkMayWrite } from './sending';

export const mediaRoutes = [
  route('POST /v1/conversations/:chat/media', upload, { raw: true }),
  route('GET /v1/media/:media', (call) => {
    const media = mediaFor(call, call.ids.media ?? '');
    if (!media) return refuse('not_found');
    // Bytes are undefined once the last message with them has gone. An empty file still has a
    // Uint8Array, which is truthy, so it is served and not reported as gone.
    return media.bytes ? served(media, media.bytes, call.headers) : refuse('gone', { status: 410 });
  }),
  route('POST /v1/media/check', (call) => ({
    ids: texts(call.body, 'ids', 500).filter((id) => mediaFor(call, id)?.bytes),
  })),
];

/**
 * Every refusal comes before the record is stored, so a refused upload takes no space.
 */
function upload(call: Call) {
  const { state, me, bytes, query } = call;
  const { chat } = chatOf(call);
  checkMayWrite(state, chat, call);
  const { uploadBytes, accountMediaBytes, quotaRetrySeconds } = state.limits;
  if (bytes.length > uploadBytes) refuse('too_large');
  // With a limit of 20 and 12 bytes kept, another 12 make 24 and are refused. Filling the limit
  // exactly is allowed.
  if (bytesKept(state, me.id) + bytes.length > accountMediaBytes) {
    refuse('quota_exceeded', { retryAfter: quotaRetrySeconds });
  }
  const name = (query.get('name') ?? '').slice(0, 255);
  // The file belongs to the chat from now on, before any message names it; mediaFor decides by
  // this chatId who may read it.
  const media: Media = {
    id: serverId('f'),
    chatId: chat.id,
    userId: me.id,
    mime: fileType(bytes, name),
    name,
    size: bytes.length,
    bytes,
  };
  state.media.set(media.id, media);
  return mediaView(media);
}

function mediaFor({ state, me }: Call, id: string): Media | undefined {
  const media = state.media.get(id);
  // An unknown id and a chat without the caller both give undefined, so callers can't tell them
  // apart.
  return state.chats.get(media?.chatId ?? '')?.members.has(me.id) ? media : undefined;
}

/** A range that reaches past the end is cut there; an empty file has no ranges. */
function served({ mime }: Media, bytes: Bytes, headers: Headers): Response {
  // The type may be guessed from the name alone; nosniff makes browsers keep to it.
  const common = { 'Content-Type': mime, 'X-Content-Type-Options': 'nosniff' };
  // Matches a single range with a start. Forms such as "bytes=-5" or several ranges don't match
  // and get the whole file.
  const [, from, to] = headers.get('Range')?.match(/^bytes=(\d+)-(\d*)$/) ?? [];
  const start = Number(from);
  // The header's end is inclusive, `end` is exclusive: "bytes=0-3" gives 0 and 4, so 4 bytes. For
  // 12 bytes, "0-99" gives min(12, 100) = 12.
  const end = Math.min(bytes.length, to ? Number(to) + 1 : bytes.length);
  // Without a match `start` is NaN, so `from` is tested as well.
  if (from === undefined || start >= end) {
    return new Response(bytes, {
      headers: { ...common, 'Accept-Ranges': 'bytes', 'Content-Length': String(bytes.length) },
    });
  }
  const range = { 'Content-Range': `bytes ${start}-${end - 1}/${bytes.length}` };
  const length = { 'Content-Length': String(end - start) };
  const part = bytes.subarray(start, end);
  return new Response(part, { status: 206, headers: { ...common, ...range, ...length } });
}
