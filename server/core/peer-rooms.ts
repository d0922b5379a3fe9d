/**
 * Rooms without a media service: the server tells each page who else is there, and carries what they need to find each
 * other. Sound and picture never come by here, so a stream that breaks is no departure.
 *
 *     const rooms = peerRooms({ placesIn, goneFrom });
 *     keyedRoute('GET', '/signals', {}, ({ person }) => rooms.openStream(person, null))
 */
import type { RoomEvent, RoomPlace, RoomSignal } from '#shared/records/media-rooms.ts';
import { type EventStream, eventStream } from './event-streams.ts';
import { notFound } from './refusal.ts';
import { settings } from './settings.ts';

/** One page's place in a room. Its number is that of no other place in any room. */
type PeerPlace = { id: number; room: string; sessionId: string | null };

/** Why a place is not wanted any more. */
export type Over = Extract<RoomEvent, { type: 'over' }>['why'];

/** What is known of rooms. Both are asked anew after each change. */
type Known = {
  placesIn: (room: string) => RoomPlace[];
  /** Places that were left, by their numbers. */
  goneFrom: (room: string) => ReadonlyMap<number, Over>;
};

const MOST_WAITING = 200;

const asEvent = (event: RoomEvent): string => `event: room\ndata: ${JSON.stringify(event)}\n\n`;

export function peerRooms({ placesIn, goneFrom }: Known) {
  /** By the places' numbers. */
  const open = new Map<number, { place: PeerPlace; stream: EventStream }>();
  /** For pages whose stream is not there yet, or broke for a moment. */
  const waiting = new Map<number, { room: string; texts: string[] }>();
  const openIn = (room: string) => [...open.values()].filter(({ place }) => place.room === room);

  return {
    /** `over`: the place is not wanted any more. `whenClosed` hears that the stream has ended, however that came. */
    openStream: (place: PeerPlace, over: Over | null, whenClosed: () => void = () => {}): Response =>
      eventStream(place.sessionId, (stream) => {
        if (over) {
          stream.send(asEvent({ type: 'over', why: over }));
          // Closed here, the browser would come back at once.
          return () => {};
        }
        const opened = { place, stream };
        open.set(place.id, opened);
        stream.send(asEvent({ type: 'welcome', you: place.id, iceServers: iceServers() }));
        stream.send(asEvent({ type: 'people', people: placesIn(place.room) }));
        for (const text of waiting.get(place.id)?.texts ?? []) stream.send(text);
        waiting.delete(place.id);
        return () => {
          if (open.get(place.id) === opened) open.delete(place.id);
          whenClosed();
        };
      }),

    isListening: (id: number): boolean => open.has(id),

    passSignals: ({ id, room }: PeerPlace, to: number, signals: RoomSignal[]): void => {
      const places = placesIn(room).map((place) => place.id);
      if (!places.includes(to) || !places.includes(id)) throw notFound('They are not there any more.');
      const text = asEvent({ type: 'signals', from: id, signals });
      const other = open.get(to);
      if (other) other.stream.send(text);
      else waiting.set(to, { room, texts: [...(waiting.get(to)?.texts ?? []), text].slice(-MOST_WAITING) });
    },

    /** Somebody came or went, or may do something else. */
    tell: (room: string): void => {
      const listening = openIn(room);
      if (listening.length === 0) return;
      const text = asEvent({ type: 'people', people: placesIn(room) });
      const gone = goneFrom(room);
      for (const { place, stream } of listening) {
        const why = gone.get(place.id);
        stream.send(why ? asEvent({ type: 'over', why }) : text);
        if (!why) continue;
        open.delete(place.id);
        waiting.delete(place.id);
      }
    },

    /** It is over for everybody. */
    close: (room: string): void => {
      for (const { place, stream } of openIn(room)) {
        stream.send(asEvent({ type: 'over', why: 'ended' }));
        open.delete(place.id);
      }
      for (const [id, { room: its }] of waiting) if (its === room) waiting.delete(id);
    },
  };
}

function iceServers() {
  const { addresses, user, password } = settings.ice;
  return addresses.map((urls) =>
    /^turns?:/.test(urls) && user ? { urls, username: user, credential: password } : { urls },
  );
}
