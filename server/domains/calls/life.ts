/** What people do in a call. Each is part of a write. */
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { anyOf, get, insert, run, sql, whenWritten } from '#server/core/database.ts';
import { removeFromLiveKitRoom } from '#server/core/live-kit.ts';
import { notify } from '#server/core/notify.ts';
import { Refusal } from '#server/core/refusal.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import type { CallPresenting } from '#shared/records/calls.ts';
import { MOST_IN_CALL, SCREEN_TRACK_SUFFIX, SOUND_TRACK_SUFFIX } from '#shared/vocabulary/calls.ts';
import { forgetBeat, noteBeat } from './beats.ts';
import {
  type CallRow,
  callIn,
  callRow,
  endCall,
  type PersonInCall,
  peopleOf,
  personIn,
  presentingIn,
  settle,
  tellConversation,
  tellPeople,
} from './calls.ts';
import { addDevice, hasBeenOn, removeDevices } from './devices.ts';

const RINGS_MS = 45_000;

/** Answers the call's id. The one that runs in the conversation already is the one that everybody means. */
export function startCall(
  member: Pick<Member, 'organizationId' | 'membershipId'>,
  conversationId: string,
  ring: readonly string[],
): string {
  const running = callIn(conversationId);
  if (running) return running.id;
  const { organizationId, membershipId } = member;
  const id = crypto.randomUUID();
  insert('calls', { id, organizationId, conversationId, startedById: membershipId, startedAt: now() });
  insert('callMembers', { callId: id, membershipId, organizationId, state: 'joined' });
  noteBeat(id, membershipId);
  addMessage(conversationId, {
    kind: 'system',
    authorId: membershipId,
    text: `${personIn(id, membershipId)?.name} started a call.`,
    card: { name: 'call', recordId: id },
  });
  const call = callRow(id);
  if (call) {
    ringPeople(call, ring, membershipId);
    tellConversation(call);
  }
  return id;
}

/** Those who are in the call already hear nothing. */
export function ringPeople(call: CallRow, membershipIds: readonly string[], byId: string): void {
  const { id: callId, organizationId, startedById, conversationId } = call;
  const before = peopleOf(callId);
  const isHere = (id: string) =>
    before.some(({ membershipId, state }) => membershipId === id && state === 'joined');
  const rung = [...new Set(membershipIds)].filter((id) => !isHere(id));
  const busy = before.filter(
    ({ membershipId, state }) => (state === 'joined' || state === 'ringing') && !rung.includes(membershipId),
  );
  needRoom(busy.length + rung.length);
  const addedById = byId === startedById ? null : byId;
  for (const membershipId of rung) {
    run(
      sql`insert into callMembers (callId, membershipId, organizationId, state, addedById, ringsUntil)
          values (${callId}, ${membershipId}, ${organizationId}, 'ringing', ${addedById}, ${fromNow(RINGS_MS)})
          on conflict do update set state = 'ringing', addedById = excluded.addedById, ringsUntil = excluded.ringsUntil`,
    );
  }
  const people = peopleOf(callId).filter(({ membershipId }) => rung.includes(membershipId));
  tellPeople(call, people, 'ring');
  settle(callId);
  // Their app may be closed. Whoever only gets the call is not led to its conversation.
  const message = get<{ id: string }>(
    sql`select messageId as id from messageCards where name = 'call' and recordId = ${callId}`,
  );
  const here = get<{ ids: string }>(
    sql`select json_group_array(membershipId) as ids from conversationMembers
        where conversationId = ${conversationId} and membershipId in ${anyOf(rung)}`,
  );
  const readers = JSON.parse(here?.ids ?? '[]') as string[];
  const others = rung.filter((id) => !readers.includes(id));
  notify({ organizationId, actorId: byId, callId, messageId: message?.id, to: { call: readers } });
  notify({ organizationId, actorId: byId, callId, to: { call: others } });
}

/** Answers the key of this device. `from`: the one that the same page has had so far. */
export function joinCall(member: Member, call: CallRow, from?: string): string {
  const { id: callId, organizationId } = call;
  const { membershipId } = member;
  const before = personIn(callId, membershipId);
  if (before?.state !== 'joined') {
    needRoom(peopleOf(callId).filter(({ state }) => state === 'joined').length + 1);
  }
  run(
    sql`insert into callMembers (callId, membershipId, organizationId, state)
        values (${callId}, ${membershipId}, ${organizationId}, 'joined')
        on conflict do update set state = 'joined', held = false, ringsUntil = null`,
  );
  if (membershipId !== call.startedById) noteAnswer(callId);
  noteBeat(callId, membershipId);
  // Their screen, and what they have drawn on a page, are in the page that they come from and nowhere else.
  const goesOn = from !== undefined && hasBeenOn(callId, membershipId, from);
  if (!goesOn || presentingIn(call)?.kind === 'screen') stopPresenting(callId, membershipId);
  const key = addDevice(member, { callId, membershipId, organizationId });
  // It rang in other windows and on other devices too.
  if (before?.state === 'ringing') tellPeople(call, [before], 'stop');
  settle(callId);
  return key;
}

const noteAnswer = (callId: string) =>
  run(sql`update calls set answeredAt = coalesce(answeredAt, ${now()}) where id = ${callId}`);

function needRoom(people: number): void {
  if (people <= MOST_IN_CALL) return;
  throw new Refusal(422, 'full', `A call holds up to ${MOST_IN_CALL} people.`);
}

/** `hangUp`: they ended it themselves. That is the end of a call of two; from a larger one only they go. */
export function leaveCall({ id: callId }: CallRow, membershipId: string, hangUp: boolean): void {
  if (personIn(callId, membershipId)?.state !== 'joined') return;
  const isOfTwo = peopleOf(callId).length <= 2;
  takeOut(callId, membershipId, hangUp ? 'declined' : 'missed');
  if (!hangUp) whenWritten(() => removeFromLiveKitRoom(callId, connectionsOf(membershipId)));
  if (hangUp && isOfTwo) endCall(callId, 'hung_up');
  else settle(callId);
}

/** A phone may have several. */
const connectionsOf = (membershipId: string): string[] =>
  ['', SCREEN_TRACK_SUFFIX, SOUND_TRACK_SUFFIX].map((connection) => membershipId + connection);

function takeOut(callId: string, membershipId: string, state: PersonInCall['state']): void {
  run(
    sql`update callMembers set state = ${state}, held = false, ringsUntil = null
        where callId = ${callId} and membershipId = ${membershipId}`,
  );
  removeDevices(callId, membershipId, 'left');
  forgetBeat(callId, membershipId);
  stopPresenting(callId, membershipId);
}

/** It stops ringing for somebody, whether they turned it down or let it ring. */
export function stopRinging(call: CallRow, { membershipId, userId }: PersonInCall, declined: boolean): void {
  run(
    sql`update callMembers set state = ${declined ? 'declined' : 'missed'}, ringsUntil = null
        where callId = ${call.id} and membershipId = ${membershipId} and state = 'ringing'`,
  );
  tellPeople(call, [{ userId }], 'stop');
  settle(call.id);
}

export function holdCall({ id: callId }: CallRow, membershipId: string, on: boolean): void {
  const changed = run(
    sql`update callMembers set held = ${on}
        where callId = ${callId} and membershipId = ${membershipId} and state = 'joined' and held <> ${on}`,
  );
  if (!changed) return;
  // Back from the hold, they have to tell again that they are there.
  noteBeat(callId, membershipId);
  if (on) stopPresenting(callId, membershipId);
  settle(callId);
}

/** It takes the place of whatever was presented before. */
export function present({ id: callId }: CallRow, presenting: CallPresenting): void {
  run(sql`update calls set presenting = ${JSON.stringify(presenting)} where id = ${callId}`);
  settle(callId);
}

export function stopPresenting(callId: string, membershipId: string): boolean {
  const call = callRow(callId);
  if (!call || presentingIn(call)?.by !== membershipId) return false;
  run(sql`update calls set presenting = null where id = ${callId}`);
  return true;
}

/** Everyone of the call that `member` has on hold comes into this one. */
export function mergeCalls(member: Member, into: CallRow, from: CallRow): void {
  const { membershipId: byId } = member;
  const there = new Set(
    peopleOf(into.id)
      .filter(({ state }) => state === 'joined')
      .map(({ membershipId }) => membershipId),
  );
  const others = peopleOf(from.id).filter(({ membershipId }) => !there.has(membershipId));
  // Who has put that call on hold as well is busy elsewhere, and hears that it has ended.
  const coming = others.filter(({ state, held }) => state === 'joined' && !held);
  needRoom(there.size + coming.length);
  endCall(from.id, 'merged', into.id);
  for (const { membershipId } of coming) {
    run(
      sql`insert into callMembers (callId, membershipId, organizationId, state, addedById)
          values (${into.id}, ${membershipId}, ${into.organizationId}, 'joined', ${byId})
          on conflict do update set state = 'joined', held = false, ringsUntil = null`,
    );
    noteBeat(into.id, membershipId);
  }
  if (coming.length > 0) noteAnswer(into.id);
  const rung = others.filter(({ state }) => state === 'ringing').map(({ membershipId }) => membershipId);
  if (rung.length > 0) ringPeople(into, rung, byId);
  else settle(into.id);
}

/** A phone's or a browser's sign-in ended: nobody can come back to a call on hold from there. */
export const isStranded = (callId: string, { membershipId, held }: PersonInCall): boolean =>
  held === 1 &&
  get(
    sql`select 1 from callDevices
        where callId = ${callId} and membershipId = ${membershipId} and gone is null`,
  ) === undefined;
