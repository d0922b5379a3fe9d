/** Who reaches a call: everyone who is or was in it, and everyone who reads the conversation that it belongs to. */
import { type Account, type Member, memberOf } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { atWork, type Finder } from '#server/core/routes.ts';
import { readableConversations } from '#server/domains/chat/public/access.ts';
import { type CallRow, callRow, type PersonInCall, personIn } from './calls.ts';

/** `member`: the person as a member of the call's organization, whichever one they work in now. */
export type Reached = { call: CallRow; member: Member };

export const readsConversationOf = (member: Member, { conversationId }: CallRow): boolean =>
  get(sql`select 1 from conversations where id = ${conversationId} and ${readableConversations(member)}`) !==
  undefined;

export const reachableCall: Finder<Reached, Account> = (id, account) => {
  const call = callRow(id);
  const there = call && { ...account, organizationId: call.organizationId };
  const member = there && memberOf(there);
  const isKnown = member && (personIn(id, member.membershipId) || readsConversationOf(member, call));
  if (!isKnown) throw notFound('This call is not here any more.');
  return { call, member: atWork(there) };
};

/** For what only those do who talk there. */
export function needToBeIn({ call, member }: Reached): PersonInCall {
  const person = personIn(call.id, member.membershipId);
  if (call.endedAt === null && person?.state === 'joined') return person;
  throw forbidden('You are no longer in this call.');
}

/** Guests talk, and do not decide who else does. */
export function needToDecide(reached: Reached): void {
  needToBeIn(reached);
  if (reached.member.guest) throw forbidden();
}
