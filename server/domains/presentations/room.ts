/**
 * The room of a presentation, in which its pages hear the presenter and each other. Without a LiveKit server each page is
 * linked with each other one, so only a few find a place; everybody else follows by asking for the state.
 */
import { all, get, insert, run, sql, update, whenWritten, write } from '#server/core/database.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import {
  closeLiveKitRoom,
  hasLiveKit,
  letSpeakInLiveKitRoom,
  liveKitToken,
  removeFromLiveKitRoom,
  tellInLiveKitRoom,
} from '#server/core/live-kit.ts';
import { type Over, peerRooms } from '#server/core/peer-rooms.ts';
import { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { inOrder } from '#shared/at-most.ts';
import type { RoomPlace } from '#shared/records/media-rooms.ts';
import type { PresentationLive, SibboPresence } from '#shared/records/presentations.ts';
import { presenterIdentity, sibboIdentity, sibboStateAttribute } from '#shared/vocabulary/presentations.ts';
import { keepSpeaking, maySpeak, type Speaking, speakingIn } from './speaking.ts';
import { forgetReady } from './states.ts';

/** Besides the presenter. */
const MOST_FOLLOWERS = 11;
/** A page comes back within seconds when only its line broke. */
const BACK_WITHIN_MS = 10_000;
/** Slides are fetched before the room is joined. */
const COMING_WITHIN_MS = 60_000;
/** Everybody in the room hears from the presenter that it has ended, and not that their sound has. */
const LAST_WORDS_MS = 5000;

export const ROOM_PATH = '/api/present';

export type Place = {
  id: number;
  presentationId: string;
  identity: string;
  sessionId: string | null;
  gone: Over | null;
};

const rooms = peerRooms({
  placesIn: (presentationId) => {
    const speaking = speakingIn(presentationId);
    const told = toldOf(presentationId);
    return all<Pick<RoomPlace, 'id' | 'identity' | 'name'>>(
      sql`select id, identity, name from presentationPlaces
          where presentationId = ${presentationId} and gone is null order by id`,
    ).map((place) => ({
      ...place,
      mayPublish: maySpeak(speaking, place.identity),
      ...(told && isAssistants(place) && { attributes: told }),
    }));
  },
  goneFrom: (presentationId) =>
    new Map(
      all<{ id: number; gone: Over }>(
        sql`select id, gone from presentationPlaces where presentationId = ${presentationId} and gone is not null`,
      ).map(({ id, gone }) => [id, gone]),
    ),
});

/** It listens itself, or through the presenter's device. */
const isAssistants = ({ identity }: Pick<RoomPlace, 'identity'>) =>
  identity === sibboIdentity || identity === presenterIdentity;

/** What everybody there may know of the assistant. */
function toldOf(presentationId: string): Record<string, string> | undefined {
  const row = get<{ sibbo: string | null }>(
    sql`select sibbo from presentations where id = ${presentationId}`,
  );
  return row?.sibbo ? { [sibboStateAttribute]: row.sibbo } : undefined;
}

/** Part of a write: the assistant does something else now. */
export function tellOfAssistant(presentationId: string, sibbo: SibboPresence | null): void {
  const changed = sql`id = ${presentationId} and sibbo is not ${sibbo}`;
  if (update('presentations', { sibbo }, changed) === 0) return;
  whenWritten(() => {
    forgetReady(presentationId);
    rooms.tell(presentationId);
    tellInLiveKitRoom(presentationId, [presenterIdentity, sibboIdentity], {
      [sibboStateAttribute]: sibbo ?? '',
    });
  });
}

type Coming = { identity: string; name: string; sessionId: string | null };

/** How somebody's page reaches the room; null when it is full. */
export async function comeIn(presentationId: string, coming: Coming): Promise<PresentationLive | null> {
  if (hasLiveKit()) {
    const { identity, name } = coming;
    const isPresenter = isAssistants({ identity });
    const sends = isPresenter ? 'all' : maySpeak(speakingIn(presentationId), identity) ? 'voice' : 'nothing';
    // Whoever comes again still has to tell the others that the assistant listens.
    const attributes = isPresenter ? toldOf(presentationId) : undefined;
    const token = await liveKitToken({ room: presentationId, identity, name, sends, attributes });
    return { url: settings.liveKit.url, token };
  }
  const token = write(() => takePlace(presentationId, coming));
  return token === null ? null : { url: ROOM_PATH, token };
}

/** Part of a write. Who comes once more has left their other page. */
function takePlace(presentationId: string, { identity, ...coming }: Coming): string | null {
  const here = sql`presentationId = ${presentationId} and gone is null`;
  if (identity !== presenterIdentity && isFull(presentationId, identity)) return null;
  update('presentationPlaces', { gone: 'moved' }, sql`${here} and identity = ${identity}`);
  const key = newKey();
  insert('presentationPlaces', { ...coming, presentationId, identity, keyHash: hashOf(key) });
  const { id } = placeOfKey(key);
  whenWritten(() => {
    rooms.tell(presentationId);
    leaveUnlessBack(id, presentationId, COMING_WITHIN_MS);
  });
  return key;
}

function isFull(presentationId: string, identity: string): boolean {
  const others = get<{ count: number }>(
    sql`select count(*) as count from presentationPlaces where presentationId = ${presentationId}
          and gone is null and identity not in (${presenterIdentity}, ${sibboIdentity}, ${identity})`,
  );
  return (others?.count ?? 0) >= MOST_FOLLOWERS;
}

export function placeOfKey(key: string): Place {
  const place = get<Place>(
    sql`select id, presentationId, identity, sessionId, gone from presentationPlaces where keyHash = ${hashOf(key)}`,
  );
  if (!place) throw new Refusal(403, 'no_place', 'You are not in this presentation any more.');
  return place;
}

const inRoom = ({ id, presentationId: room, sessionId }: Place) => ({ id, room, sessionId });

export function openRoomStream(place: Place, request: Request): Response {
  const { id, presentationId, identity } = place;
  const comesBack =
    place.gone === 'left' && (identity === presenterIdentity || !isFull(presentationId, identity));
  if (comesBack)
    changePlaces(presentationId, () => update('presentationPlaces', { gone: null }, sql`id = ${id}`));
  return rooms.openStream(inRoom(place), request, comesBack ? null : place.gone, () =>
    leaveUnlessBack(id, presentationId, BACK_WITHIN_MS),
  );
}

export const passSignals = (place: Place, ...signals: PassedOn): void =>
  rooms.passSignals(inRoom(place), ...signals);
type PassedOn = Parameters<typeof rooms.passSignals> extends [unknown, ...infer Rest] ? Rest : never;

/** Makes room for others once nobody has listened there for so long. */
function leaveUnlessBack(id: number, presentationId: string, withinMs: number): void {
  later(withinMs, () => {
    if (rooms.isListening(id)) return;
    changePlaces(presentationId, () =>
      update('presentationPlaces', { gone: 'left' }, sql`id = ${id} and gone is null`),
    );
  });
}

function changePlaces(presentationId: string, change: () => void): void {
  write(() => {
    change();
    whenWritten(() => rooms.tell(presentationId));
  });
}

/** One change after the other: the last one counts, however long a media service takes. */
const inTurn = inOrder();

/** `next` answers who may speak from now on, there at once, and whenever somebody comes. */
export const changeSpeaking = (presentationId: string, next: (now: Speaking) => Speaking): Promise<void> =>
  inTurn(presentationId, async () => {
    const speaking = next(speakingIn(presentationId));
    await letSpeakInLiveKitRoom(presentationId, (identity) => maySpeak(speaking, identity));
    changePlaces(presentationId, () => keepSpeaking(presentationId, speaking));
  });

/** Whoever joins a media service does so with the rights of the moment when they asked for the slides. */
export function tellSpeakersAgain(presentationId: string): void {
  if (hasLiveKit()) changeSpeaking(presentationId, (now) => now).catch(() => {});
}

/** Part of a write: somebody is not on the team any more. */
export function takeOut(presentationIds: readonly string[], identity: string): void {
  for (const presentationId of presentationIds) {
    update(
      'presentationPlaces',
      { gone: 'ended' },
      sql`presentationId = ${presentationId} and identity = ${identity}`,
    );
    whenWritten(() => {
      rooms.tell(presentationId);
      removeFromLiveKitRoom(presentationId, [identity]);
    });
  }
}

/** The presentation is over. */
export function closeRoomSoon(presentationId: string): void {
  later(LAST_WORDS_MS, () => {
    rooms.close(presentationId);
    write(() => {
      run(sql`delete from presentationPlaces where presentationId = ${presentationId}`);
      run(sql`delete from presentationSpeakers where presentationId = ${presentationId}`);
    });
    closeLiveKitRoom(presentationId);
  });
}

const timers = new Set<NodeJS.Timeout>();

function later(ms: number, work: () => void): void {
  const timer = setTimeout(() => {
    timers.delete(timer);
    try {
      work();
    } catch (error) {
      // A full disk passes, and the next start looks again.
      console.error(error);
    }
  }, ms);
  timers.add(timer.unref());
}

/** Pages come back to the places that they had before the server stopped. Returns what ends it. */
export function openRooms(): () => void {
  const places = all<Pick<Place, 'id' | 'presentationId'> & { endedAt: string | null }>(
    sql`select presentationPlaces.id, presentationId, endedAt
        from presentationPlaces join presentations on presentations.id = presentationId`,
  );
  const ended = places.filter(({ endedAt }) => endedAt !== null).map((place) => place.presentationId);
  for (const id of new Set(ended)) closeRoomSoon(id);
  for (const { id, presentationId } of places) leaveUnlessBack(id, presentationId, COMING_WITHIN_MS);
  return () => {
    for (const timer of timers) clearTimeout(timer);
    timers.clear();
  };
}
