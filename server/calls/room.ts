/**
 * A stand-in for the media server, for browsers only. It carries no media: it tells the pages of a
 * call about each other and relays their signals, and they connect as a mesh. Joining answers with
 * a stream of JSON lines that stays open while the page is in the room.
 */
import { secret } from '../core/ids';
import { type Body, flag, optionalText, text, wholeNumber } from '../core/input';
import { refuse } from '../core/refusal';
import { type Call, type OpenCall, openRoute, route } from '../core/routes';
import type { State } from '../types';
import { expectMedia, isLive, joinedCallOf } from './lifecycle';
import type { Participant, Room, Seat, ServerCall } from './types';

const tokenLifeMs = 60_000;

/**
 * With `resume=1`, a page whose identity still has a seat is refused, because joining would throw
 * the other page out. Without it the token is issued, and `takeSeat` closes the older seat when
 * the join comes.
 */
function issueToken(request: Call) {
  const { state, query } = request;
  const { call, person } = joinedCallOf(request);
  const { room } = call;
  if (state.limits.callRooms === 0) refuse('livekit_not_configured');
  const isResumingTaken = query.get('resume') === '1' && room.seats.has(person.identity);
  if (room.isHeldElsewhere || isResumingTaken) refuse('held_elsewhere');
  const token = secret();
  // The grant names the user only; `admit` looks up the participant again. It lasts 60,000 ms, and
  // at exactly that age it is already refused.
  room.tokens.set(token, { userId: person.id, expiresAt: state.clock.now() + tokenLifeMs });
  const host = request.headers.get('Host');
  return { url: `${host ? `//${host}` : ''}/v1/rooms/${call.id}`, token };
}

const seatView = ({ identity, mic, cam }: Seat) => ({ identity, mic, cam });

function tellOthers(room: Room, from: Seat, message: object): void {
  for (const seat of room.seats.values()) if (seat !== from) seat.send(message);
}

/** A token is good for one join. */
function admit({ state, ids, body }: OpenCall): { call: ServerCall; person: Participant } {
  const call = state.calls.byId.get(ids.call ?? '') ?? refuse('forbidden');
  const token = text(body, 'token', 200);
  const grant = call.room.tokens.get(token);
  // The token is spent before any check, so an expired one or one that meets a refused join can't
  // be tried again. The page must ask for a new token.
  call.room.tokens.delete(token);
  if (!grant || grant.expiresAt <= state.clock.now()) return refuse('forbidden');
  const person = call.participants.get(grant.userId);
  // The person may have stopped being part of the call since the token was issued.
  if (person?.state !== 'accepted') return refuse('forbidden');
  // Counts only joins that passed every check above: with 2, the next two get a 503 and the third
  // is let in.
  if (call.room.joinsToRefuse > 0) {
    call.room.joinsToRefuse -= 1;
    refuse('unavailable', { status: 503 });
  }
  return { call, person };
}

function takeSeat(state: State, call: ServerCall, person: Participant, line: Line): Seat {
  const { room } = call;
  const { identity } = person;
  const seat: Seat = {
    identity,
    userId: person.id,
    ticket: secret(),
    mic: false,
    cam: false,
    send: line.write,
    close(reason) {
      // Compares the seat itself, not just its identity. A late abort from a replaced page
      // therefore can't remove the newer seat, and closing twice does nothing.
      if (room.seats.get(identity) !== seat) return;
      room.seats.delete(identity);
      // This line has to go out before `end`, since a closed stream takes no more. Without a
      // reason nothing is written, which matters when the page has already cancelled the stream.
      if (reason) line.write({ type: 'closed', reason });
      line.end();
      tellOthers(room, seat, { type: 'left', identity });
      if (isLive(call) && person.state === 'accepted') expectMedia(state, call, person);
    },
  };
  // Closing the old seat first keeps it out of `others`, and the other pages hear `left` before
  // `joined`. It may also start a new media time-out, so `cancelTimeout` must run after it.
  room.seats.get(identity)?.close('sameIdentity');
  const others = [...room.seats.values()].map(seatView);
  room.seats.set(identity, seat);
  person.hadMedia = true;
  person.cancelTimeout?.();
  seat.send({ type: 'welcome', identity, ticket: seat.ticket, others });
  tellOthers(room, seat, { type: 'joined', ...seatView(seat) });
  return seat;
}

interface Line {
  write(message: object): void;
  end(): void;
}

function join(request: OpenCall): Response {
  const { call, person } = admit(request);
  const encoder = new TextEncoder();
  let isCancelled = false;
  let seat: Seat | undefined;
  // `start` runs inside the constructor, so `seat` is set by the time the signal is checked below.
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      seat = takeSeat(request.state, call, person, {
        write: (message) => controller.enqueue(encoder.encode(`${JSON.stringify(message)}\n`)),
        end: () => void (isCancelled || controller.close()),
      });
    },
    cancel() {
      // Set before the seat closes, because closing calls `end`, and `controller.close()` throws
      // on a cancelled stream.
      isCancelled = true;
      seat?.close();
    },
  });
  request.signal?.addEventListener('abort', () => seat?.close(), { once: true });
  // A signal that was aborted earlier fires no event, so the listener alone would leave the seat
  // taken.
  if (request.signal?.aborted) seat?.close();
  return new Response(body, {
    headers: { 'Content-Type': 'application/x-ndjson', 'Cache-Control': 'no-cache, no-transform' },
  });
}

/** With `to`, a signal for one page; without, the sender's microphone and camera for all. */
function relay({ state, ids, body }: OpenCall): undefined {
  const room = state.calls.byId.get(ids.call ?? '')?.room ?? refuse('forbidden');
  // The ticket from `welcome` identifies the sender, so the identity passed on comes from the seat
  // and not from the request.
  const seat = [...room.seats.values()].find((one) => one.ticket === body.ticket);
  if (!seat) return refuse('forbidden');
  const to = optionalText(body, 'to', 64);
  if (to !== undefined) {
    // If that page has left, the signal is dropped and the sender gets no error.
    room.seats.get(to)?.send({ type: 'signal', identity: seat.identity, signal: body.signal });
    return;
  }
  Object.assign(seat, { mic: flag(body, 'mic'), cam: flag(body, 'cam') });
  tellOthers(room, seat, { type: 'switched', ...seatView(seat) });
}

export const roomRoutes = [
  route('POST /v1/calls/:call/token', issueToken),
  openRoute('POST /v1/rooms/:call', join),
  openRoute('POST /v1/rooms/:call/messages', relay),
];

/** The test switch: cuts one user's page or all of them, refuses joins, or holds tokens back. */
export function switchRoom(call: ServerCall, userId: string, body: Body): void {
  const { room } = call;
  const seats = [...room.seats.values()];
  // These closes give no reason, so the page sees its stream end without a `closed` line. For
  // `hold`, leaving out `on` means hold; only `false` releases it.
  if (body.do === 'cut') seats.find((seat) => seat.userId === userId)?.close();
  else if (body.do === 'close') for (const seat of seats) seat.close();
  else if (body.do === 'refuse') room.joinsToRefuse = wholeNumber(body, 'times');
  else if (body.do === 'hold') room.isHeldElsewhere = body.on !== false;
  else refuse('invalid_request', { message: 'do: cut, close, refuse or hold' });
}
