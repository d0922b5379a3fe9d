/** The rooms in which the pages of a call find each other. */
import { all, get, sql } from '#server/core/database.ts';
import { closeLiveKitRoom } from '#server/core/live-kit.ts';
import { type Over, peerRooms } from '#server/core/peer-rooms.ts';
import type { RoomPlace, RoomSignal } from '#shared/records/media-rooms.ts';
import { sibboIdentity } from '#shared/vocabulary/meetings.ts';
import type { CallDevice } from './devices.ts';

const rooms = peerRooms({
  /** Whoever has the call on hold is in the call, and not there. The assistant's places have numbers below zero. */
  placesIn: (callId): RoomPlace[] =>
    all(
      sql`select callDevices.id, callDevices.membershipId as identity, displayName as name
          from callDevices join callMembers using (callId, membershipId)
            join calls on calls.id = callId and endedAt is null
            join memberships on memberships.id = callDevices.membershipId join users on users.id = userId
          where callId = ${callId} and gone is null and state = 'joined' and not held
          union all
          select -callAssistants.id, ${sibboIdentity}, 'Sibbo'
          from callAssistants join calls on calls.id = callId and endedAt is null
          where callId = ${callId} and gone is null order by 1`,
    ),
  goneFrom: (callId) =>
    new Map(
      all<{ id: number; gone: Over }>(
        sql`select id, gone from callDevices where callId = ${callId} and gone is not null
            union all select -id, gone from callAssistants where callId = ${callId} and gone is not null`,
      ).map(({ id, gone }) => [id, gone]),
    ),
});

const placeOf = ({ id, callId: room, sessionId }: CallDevice) => ({ id, room, sessionId });

export const openRoomStream = (device: CallDevice, request: Request, isOver: boolean): Response =>
  rooms.openStream(placeOf(device), request, device.gone ?? (isOver ? 'ended' : null), () => {
    // Signed out, from here or from afar: the others let go of this page now, not only once it misses its beats.
    if (isSignedOut(device)) tellRoom(device.callId);
  });

const isSignedOut = ({ id }: CallDevice): boolean =>
  get(sql`select 1 from callDevices where id = ${id}`) === undefined;

export const passSignals = (from: CallDevice, to: number, signals: RoomSignal[]): void =>
  rooms.passSignals(placeOf(from), to, signals);

type Assistant = { id: number; callId: string; gone: Over | null };
const assistantsPlace = ({ id, callId: room }: Assistant) => ({ id: -id, room, sessionId: null });

/** The same for the assistant's own page. */
export const assistantsRoom = {
  openStream: (assistant: Assistant, request: Request, isOver: boolean): Response =>
    rooms.openStream(assistantsPlace(assistant), request, assistant.gone ?? (isOver ? 'ended' : null)),
  passSignals: (from: Assistant, to: number, signals: RoomSignal[]): void =>
    rooms.passSignals(assistantsPlace(from), to, signals),
};

/** Somebody came or went. */
export const tellRoom = (callId: string): void => rooms.tell(callId);

/** The call has ended. */
export function closeRoom(callId: string): void {
  rooms.close(callId);
  closeLiveKitRoom(callId);
}
