/**
 * Calls from page to page: tells each page who else is there, and carries what they need to find each other. Sound and
 * picture never come by here, so a stream that breaks is no departure.
 */
import { all, get, sql } from '#server/core/database.ts';
import { type EventStream, eventStream } from '#server/core/event-streams.ts';
import { notFound } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import type { RoomEvent, RoomPlace, RoomSignal } from '#shared/records/media-rooms.ts';
import type { CallDevice } from './devices.ts';
import { closeLiveKitRoom } from './live-kit.ts';

type OpenPlace = { device: CallDevice; stream: EventStream };

/** By the devices' ids. */
const open = new Map<number, OpenPlace>();
/** For devices whose stream is not there yet, or broke for a moment. */
const waiting = new Map<number, string[]>();
const MOST_WAITING = 200;

const asEvent = (event: RoomEvent): string => `event: room\ndata: ${JSON.stringify(event)}\n\n`;

/** Who is in the room of a call. Whoever has it on hold is in the call, and not there. */
const placesIn = (callId: string): RoomPlace[] =>
  all(
    sql`select callDevices.id, callDevices.membershipId as identity, displayName as name
        from callDevices join callMembers using (callId, membershipId)
          join calls on calls.id = callId and endedAt is null
          join memberships on memberships.id = callDevices.membershipId join users on users.id = userId
        where callId = ${callId} and gone is null and state = 'joined' and not held order by callDevices.id`,
  );

const openIn = (callId: string) => [...open.values()].filter(({ device }) => device.callId === callId);

export function openRoomStream(device: CallDevice, isOver: boolean): Response {
  return eventStream(device.sessionId, (stream) => {
    if (isOver || device.gone) {
      stream.send(asEvent({ type: 'over', why: device.gone ?? 'ended' }));
      // Closed here, the browser would come back at once.
      return () => {};
    }
    const place = { device, stream };
    open.set(device.id, place);
    stream.send(asEvent({ type: 'welcome', you: device.id, iceServers: iceServers() }));
    stream.send(asEvent({ type: 'people', people: placesIn(device.callId) }));
    for (const text of waiting.get(device.id) ?? []) stream.send(text);
    waiting.delete(device.id);
    return () => {
      if (open.get(device.id) === place) open.delete(device.id);
      // Signed out, from here or from afar: the others let go of this page now, not only once it misses its beats.
      if (isSignedOut(device)) tellRoom(device.callId);
    };
  });
}

const isSignedOut = ({ id }: CallDevice): boolean =>
  get(sql`select 1 from callDevices where id = ${id}`) === undefined;

export function passSignals(from: CallDevice, to: number, signals: RoomSignal[]): void {
  const isThere = (id: number) => placesIn(from.callId).some((place) => place.id === id);
  if (!isThere(to) || !isThere(from.id)) throw notFound('They are not in this call any more.');
  const text = asEvent({ type: 'signals', from: from.id, signals });
  const place = open.get(to);
  if (place) place.stream.send(text);
  else waiting.set(to, [...(waiting.get(to) ?? []), text].slice(-MOST_WAITING));
}

/** Somebody came or went. */
export function tellRoom(callId: string): void {
  const listening = openIn(callId);
  if (listening.length === 0) return;
  const people = placesIn(callId);
  const text = asEvent({ type: 'people', people });
  const gone = new Map(
    all<Pick<CallDevice, 'id' | 'gone'>>(
      sql`select id, gone from callDevices where callId = ${callId} and gone is not null`,
    ).map(({ id, gone: why }) => [id, why]),
  );
  for (const { device, stream } of listening) {
    const why = gone.get(device.id);
    stream.send(why ? asEvent({ type: 'over', why }) : text);
    if (why) forget(device.id);
  }
}

/** The call has ended. */
export function closeRoom(callId: string): void {
  for (const { device, stream } of openIn(callId)) {
    stream.send(asEvent({ type: 'over', why: 'ended' }));
    open.delete(device.id);
  }
  // Signals may also wait for a page that never listened.
  for (const { id } of all<{ id: number }>(sql`select id from callDevices where callId = ${callId}`)) {
    waiting.delete(id);
  }
  closeLiveKitRoom(callId);
}

function forget(deviceId: number): void {
  open.delete(deviceId);
  waiting.delete(deviceId);
}

function iceServers() {
  const { addresses, user, password } = settings.ice;
  return addresses.map((urls) =>
    /^turns?:/.test(urls) && user ? { urls, username: user, credential: password } : { urls },
  );
}
