/** Calls as they are stored, and what follows from every change of one. */
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, get, run, sql, whenWritten } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { paced } from '#server/core/paced.ts';
import { tellOfCard } from '#server/domains/chat/public/cards.ts';
import { tellLate } from '#server/domains/chat/public/late-news.ts';
import { hearersOf } from '#server/domains/chat/public/onlookers.ts';
import type { CallEnd, CallMember, CallPresenting } from '#shared/records/calls.ts';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { forgetBeat } from './beats.ts';
import { closeRoom, tellRoom } from './rooms.ts';

export type CallRow = {
  id: string;
  organizationId: string;
  conversationId: string;
  startedById: string | null;
  startedAt: string;
  answeredAt: string | null;
  endedAt: string | null;
  reason: CallEnd | null;
  mergedIntoId: string | null;
  presenting: string | null;
  talking: number;
  quietSince: string | null;
  changes: number;
};

export type PersonInCall = Omit<CallMember, 'held'> & {
  userId: string;
  held: number;
  addedById: string | null;
  ringsUntil: string | null;
};

type CallAction = Extract<LiveEvent, { type: 'call' }>['action'];

export const callRow = (id: string): CallRow | undefined =>
  get<CallRow>(sql`select * from calls where id = ${id}`);

export const callIn = (conversationId: string): CallRow | undefined =>
  get<CallRow>(sql`select * from calls where conversationId = ${conversationId} and endedAt is null`);

/** Everyone who was rung or came, in that order. */
export const peopleOf = (callId: string): PersonInCall[] =>
  all(
    sql`select callMembers.*, userId, displayName as name from callMembers
          join memberships on memberships.id = membershipId join users on users.id = userId
        where callId = ${callId} order by callMembers.rowid`,
  );

export const personIn = (callId: string, membershipId: string): PersonInCall | undefined =>
  peopleOf(callId).find((person) => person.membershipId === membershipId);

export const presentingIn = ({ presenting }: Pick<CallRow, 'presenting'>): CallPresenting | null =>
  presenting === null ? null : (JSON.parse(presenting) as CallPresenting);

/** Fifty people may come at once, and everyone in the call reads it again at each change. */
const CHANGES_APART_MS = 500;
const tellPaced = paced(CHANGES_APART_MS);

/** People may work in another organization meanwhile, so they hear of their calls wherever they are. */
export function tellPeople(
  { id: callId, conversationId }: Pick<CallRow, 'id' | 'conversationId'>,
  people: readonly { userId: string }[],
  action: CallAction,
): void {
  if (people.length === 0) return;
  emit({ userIds: people.map(({ userId }) => userId) }, { type: 'call', callId, action, conversationId });
}

/**
 * Part of a write, at the end of each change of a running call: ends it when nobody is left, notes since when nobody talks,
 * and tells everyone concerned.
 */
export function settle(callId: string): void {
  const call = callRow(callId);
  if (!call || call.endedAt !== null) return;
  const people = peopleOf(callId);
  const joined = people.filter(({ state }) => state === 'joined');
  if (joined.length === 0) {
    endCall(callId, 'alone');
    return;
  }
  const rings = people.some(({ state }) => state === 'ringing');
  const isQuiet = !rings && (joined.length === 1 || joined.every(({ held }) => held === 1));
  run(
    sql`update calls set changes = changes + 1, talking = ${joined.length},
          quietSince = iif(${isQuiet}, coalesce(quietSince, ${now()}), null) where id = ${callId}`,
  );
  if (joined.length !== call.talking) tellOfCard({ name: 'call', recordId: callId });
  tellAreas(callId);
  const concerned = people.filter(({ state }) => state === 'joined' || state === 'ringing');
  whenWritten(() => {
    tellPaced(callId, () => tellPeople(call, concerned, 'changed'));
    tellRoom(callId);
  });
}

function tellAreas(callId: string): void {
  for (const [, changed] of fromAreas('callChanged')) changed(callId);
}

/** Part of a write. */
export function endCall(callId: string, reason: CallEnd, mergedIntoId?: string): void {
  const call = callRow(callId);
  if (!call || call.endedAt !== null) return;
  const people = peopleOf(callId);
  run(
    sql`update calls set endedAt = ${now()}, reason = ${reason}, mergedIntoId = ${mergedIntoId},
          presenting = null, quietSince = null, talking = 0, changes = changes + 1 where id = ${callId}`,
  );
  run(
    sql`update callMembers set state = 'missed', ringsUntil = null where callId = ${callId} and state = 'ringing'`,
  );
  tellPeople(
    call,
    people.filter(({ state }) => state === 'ringing'),
    'stop',
  );
  tellPeople(
    call,
    people.filter(({ state }) => state === 'joined'),
    'changed',
  );
  tellConversation(call);
  if (call.answeredAt === null && reason !== 'merged') {
    const missed = people.filter(({ state }) => state === 'ringing' || state === 'missed');
    tellLate(
      { name: 'call', recordId: callId },
      'Missed call',
      missed.map(({ membershipId }) => membershipId),
    );
  }
  tellOfCard({ name: 'call', recordId: callId });
  tellAreas(callId);
  whenWritten(() => {
    for (const { membershipId } of people) forgetBeat(callId, membershipId);
    closeRoom(callId);
  });
}

/** Part of a write: a call has begun or ended there, which the button above the messages shows. */
export function tellConversation({ id: callId, conversationId }: CallRow): void {
  emit(
    { membershipIds: hearersOf(conversationId) },
    { type: 'call', callId, action: 'changed', conversationId },
  );
}
