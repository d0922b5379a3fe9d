/**
 * Rooms without a media service: the server tells each page who else is there, and carries what they need to find each
 * other. Sound and picture never come by here, so a stream that breaks is no departure.
 *
 *     const rooms = peerRooms({ placesIn, goneFrom });
 *     keyedRoute('GET', '/signals', {}, ({ person, request }) => rooms.openStream(person, request, null))
 */
import type { RoomEvent, RoomPlace, RoomSignal } from '#shared/records/media-rooms.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { nowInMs, steadyInMs } from './clock.ts';
import { BEAT, type EventStream, eventStream, heardBefore } from './event-streams.ts';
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

type Said = { number: number; at: number; text: string };

const MOST_KEPT = 200;
/** A page whose line has died notices that within a minute. */
const KEPT_MS = 2 * MINUTE_MS;

const asEvent = (event: RoomEvent): string => `event: room\ndata: ${JSON.stringify(event)}\n\n`;

/** Of the last signal. Pages tell it when they come back, also to a server that has started anew: so it begins with the time. */
let lastNumber = nowInMs();

export function peerRooms({ placesIn, goneFrom }: Known) {
  /** By the places' numbers. */
  const open = new Map<number, { place: PeerPlace; stream: EventStream }>();
  /**
   * What others lately said to each page. Its stream may not be there yet, or be dead without anybody knowing: whoever opens
   * one gets what they have not heard.
   */
  const said = new Map<number, { room: string; signals: Said[] }>();
  const openIn = (room: string) => [...open.values()].filter(({ place }) => place.room === room);

  return {
    /** `over`: the place is not wanted any more. `whenClosed` hears that the stream has ended, however that came. */
    openStream: (
      place: PeerPlace,
      request: Request,
      over: Over | null,
      whenClosed: () => void = () => {},
    ): Response =>
      eventStream(place.sessionId, (stream) => {
        if (over) {
          stream.send(asEvent({ type: 'over', why: over }));
          // Closed here, the browser would come back at once.
          return () => {};
        }
        const opened = { place, stream };
        open.set(place.id, opened);
        stream.send(asEvent({ type: 'welcome', you: place.id, iceServers: iceServers() }));
        // From now on the page misses the beat when it stays away.
        stream.send(asEvent({ type: 'people', people: placesIn(place.room) }) + BEAT);
        const heard = Number(heardBefore(request) ?? 0);
        for (const { number, text } of said.get(place.id)?.signals ?? []) {
          if (number > heard) stream.send(text);
        }
        return () => {
          if (open.get(place.id) === opened) open.delete(place.id);
          whenClosed();
        };
      }),

    isListening: (id: number): boolean => open.has(id),

    passSignals: ({ id, room }: PeerPlace, to: number, signals: RoomSignal[]): void => {
      const places = placesIn(room).map((place) => place.id);
      if (!places.includes(to) || !places.includes(id)) throw notFound('They are not there any more.');
      lastNumber += 1;
      const text = `id: ${lastNumber}\n${asEvent({ type: 'signals', from: id, signals })}`;
      const at = steadyInMs();
      const lately = said.get(to)?.signals.filter((signal) => signal.at > at - KEPT_MS) ?? [];
      said.set(to, { room, signals: [...lately, { number: lastNumber, at, text }].slice(-MOST_KEPT) });
      open.get(to)?.stream.send(text);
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
        said.delete(place.id);
      }
    },

    /** It is over for everybody. */
    close: (room: string): void => {
      for (const { place, stream } of openIn(room)) {
        stream.send(asEvent({ type: 'over', why: 'ended' }));
        open.delete(place.id);
      }
      for (const [id, { room: its }] of said) if (its === room) said.delete(id);
    },
  };
}

function iceServers() {
  const { addresses, user, password } = settings.ice;
  return addresses.map((urls) =>
    /^turns?:/.test(urls) && user ? { urls, username: user, credential: password } : { urls },
  );
}
