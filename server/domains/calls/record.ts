/** A call as one person sees it. */
import type { Member } from '#server/core/accounts.ts';
import { nameOfConversation } from '#server/domains/chat/public/conversation.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import type { Call, CallBeat } from '#shared/records/calls.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import { readsConversationOf } from './access.ts';
import { type CallRow, callRow, type PersonInCall, peopleOf, presentingIn } from './calls.ts';

/**
 * Puts the answer together from the call's row and its people, read anew each time. The id must be
 * of an existing call, because the cast hides a missing row. `live` stays null here; comeInto
 * fills it in for whoever has just joined.
 */
export function callFor(reader: Member, callId: string): Call {
  const call = callRow(callId) as CallRow;
  const people = peopleOf(callId);
  const me = people.find(({ membershipId }) => membershipId === reader.membershipId);
  const callOnly = !readsConversationOf(reader, call);
  // Looks among the people of the call first, and asks for the member only when they are not
  // there. A null id, as when the starter's membership was deleted, gives an empty id and name.
  const nameOf = (id: string | null): NamedPerson => ({
    membershipId: id ?? '',
    name:
      people.find(({ membershipId }) => membershipId === id)?.name ??
      namedMembers(call.organizationId, id ? [id] : [])[0]?.name ??
      '',
  });
  const { id, organizationId: orgId, conversationId, startedAt, answeredAt, endedAt, reason, changes } = call;
  return {
    id,
    orgId,
    title: callOnly ? namesOf(people, me) : nameOfConversation(reader, conversationId),
    conversationId,
    callOnly,
    identity: reader.membershipId,
    startedBy: nameOf(call.startedById),
    addedBy: me?.addedById ? nameOf(me.addedById) : null,
    startedAt,
    answeredAt,
    endedAt,
    reason,
    mergedInto: call.mergedIntoId,
    people: people.map(({ membershipId, name, state, held }) => ({
      membershipId,
      name,
      state,
      held: held === 1,
    })),
    presenting: presentingIn(call),
    live: null,
    liveAvailable: true,
    minutesLeft: null,
    aloneSince: aloneSince(call, people, me),
    changes,
  };
}

/** For people who do not know the conversation: who is there, or was before all others left. */
function namesOf(people: readonly PersonInCall[], me: PersonInCall | undefined): string {
  // Compares objects, which works because `me` was found in this same array. If Ben has left and
  // Gus is in the call, the title is "Gus"; if both have left, it is "Ben, Gus".
  const others = people.filter((person) => person !== me);
  const there = others.filter(({ state }) => state === 'joined' || state === 'ringing');
  return (there.length > 0 ? there : others).map(({ name }) => name).join(', ');
}

/**
 * Only the one person still in the call gets a time. Someone on hold is still joined, so with two
 * joined and one of them on hold this is null.
 */
const aloneSince = (
  { quietSince }: CallRow,
  people: readonly PersonInCall[],
  me: PersonInCall | undefined,
): string | null =>
  me?.state === 'joined' && people.filter(({ state }) => state === 'joined').length === 1 ? quietSince : null;

/**
 * The short answer to a heartbeat, without people or names. `changes` is the same count that
 * callFor gives, so a page can compare the two.
 */
export function beatFor(callId: string, membershipId: string): CallBeat {
  const call = callRow(callId) as CallRow;
  const people = peopleOf(callId);
  const me = people.find((person) => person.membershipId === membershipId);
  return {
    ended: call.endedAt !== null,
    reason: call.reason,
    minutesLeft: null,
    aloneSince: aloneSince(call, people, me),
    presenting: presentingIn(call),
    changes: call.changes,
  };
}
