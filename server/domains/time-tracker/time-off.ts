/**
 * Time off that people ask for in Halvo Time is asked for in chat too, and whoever answers first, here or there, has answered
 * in both. Halvo Time brings the code that an Owner or Administrator made here; answers go to its events address.
 */
import { type Member, memberById } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, insert, run, type Sql, sql, update, write } from '#server/core/database.ts';
import type { Endings } from '#server/core/domain.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { emit } from '#server/core/live-events.ts';
import { dropOutgoing, outgoingKind, sendOut, untilItArrives } from '#server/core/outgoing.ts';
import { needOutside, postOutside } from '#server/core/outside.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { MAX_STRANGER_BYTES, readJson } from '#server/core/requests/bodies.ts';
import { bearerToken, checked, openRoute, route } from '#server/core/routes.ts';
import { seal, unseal } from '#server/core/secrets.ts';
import { signedHeaders } from '#server/core/signed.ts';
import { decidedRequest } from '#server/domains/approvals/public/decided.ts';
import { askForTimeOff, decideElsewhere, placeOfRequest } from '#server/domains/approvals/public/time-off.ts';
import { thoseWho } from '#server/domains/people/public/members.ts';
import type { TimeOffLink } from '#shared/records/time-tracker.ts';
import {
  type LeaveAnswer,
  type LeaveDecided,
  type LeaveRequest,
  leaveDecisionRule,
  leaveRequestRule,
  type OrganizationName,
  timeLinkRule,
} from '#shared/rules/time-tracker.ts';

/**
 * Both sealed fields hold what seal made of them and go through unseal before use, which can come
 * back empty. The row also has a keyHash, which needLink searches by.
 */
type Link = { organizationId: string; sealedAddress: string; sealedSecret: string; createdAt: string };

const linkWhere = (which: Sql) => get<Link>(sql`select * from timeOffLinks where ${which}`);

const managed = { can: 'varno.manage' } as const;

/** Part of a write. */
const tellOf = (organizationId: string) => emit({ organizationId }, { type: 'settings' });

/**
 * DELETE /time-link and tellOfDecision must build the same name here: what is queued under it for
 * an organization can then be dropped together with the link.
 */
const receiverOf = (organizationId: string) => `time-off ${organizationId}`;

export const timeOffRoutes = [
  route('GET', '/time-link', managed, ({ member: { organizationId } }): TimeOffLink => {
    const link = linkWhere(sql`organizationId = ${organizationId}`);
    // Where unsealing yields nothing, connected stays true and just eventsHost becomes null, so
    // the page can still offer to end the link.
    const address = link && unseal(link.sealedAddress);
    return {
      connected: link !== undefined,
      eventsHost: address ? new URL(address).host : null,
      createdAt: link?.createdAt ?? null,
    };
  }),
  route('POST', '/time-link', { ...managed, body: timeLinkRule }, ({ member, body }) => {
    // Checked before the write begins, so a refused address leaves an existing link as it was.
    needOutside(body.eventsUrl, 'eventsUrl');
    return write(() => {
      const { organizationId } = member;
      // Halvo Time brings the key, and by the secret it knows that an answer comes from here.
      const [key, secret] = [newKey(), newKey()];
      // The key is kept as a hash, since it is just compared. The secret is sealed instead,
      // because send needs it back to sign with.
      run(
        sql`insert or replace into timeOffLinks (organizationId, keyHash, sealedSecret, sealedAddress, createdAt)
            values (${organizationId}, ${hashOf(key)}, ${seal(secret)}, ${seal(body.eventsUrl)}, ${now()})`,
      );
      tellOf(organizationId);
      // The one moment at which the whole code can be shown: the key cannot be had back from its
      // hash.
      return { code: `${key}.${secret}` };
    });
  }),
  route('DELETE', '/time-link', managed, ({ member: { organizationId } }) =>
    write(() => {
      run(sql`delete from timeOffLinks where organizationId = ${organizationId}`);
      // Send looks up the link when it runs, so a decision still queued for this one could
      // otherwise go to the address of a later one.
      dropOutgoing(receiverOf(organizationId));
      tellOf(organizationId);
    }),
  ),

  openRoute('GET', '/api/time/v1/organization', (request): OrganizationName => {
    const organizationId = needLink(request);
    const found = get<{ name: string }>(sql`select name from organizations where id = ${organizationId}`);
    return { version: 1, organization: { name: found?.name.slice(0, 120) ?? '' } };
  }),
  openRoute('POST', '/api/time/v1/leave', async (request) => {
    // Without a valid key the body is not even read. The link is looked up a second time inside
    // the write, because it may have been deleted while the body was arriving.
    needLink(request);
    const asked = checked(leaveRequestRule, await readJson(request, MAX_STRANGER_BYTES));
    return write(() => ask(needLink(request), asked));
  }),
  openRoute('POST', '/api/time/v1/leave/:requestId/decision', async (request, { requestId }) => {
    needLink(request);
    const decided = checked(leaveDecisionRule, await readJson(request, MAX_STRANGER_BYTES));
    return write(() => {
      const organizationId = needLink(request);
      // The requestId is the other side's own, so it is searched for within the organization of
      // the key; a request of another organization counts as not found.
      const asked = requestWhere(sql`organizationId = ${organizationId} and requestId = ${requestId}`);
      if (!asked) throw notFound('This request did not come here.');
      const { approvalId } = asked;
      // Before the answer is told: Halvo Time has it.
      update('timeOffRequests', { decidedThere: true }, sql`approvalId = ${approvalId}`);
      // An address that belongs to nobody here gives a byId of null, and the decision is still
      // passed on. The same decision sent twice gets the same state back, the opposite one a 409.
      decideElsewhere(approvalId, {
        state: decided.decision,
        byId: decided.by && memberWith(organizationId, decided.by),
        reason: decided.reason ?? null,
      });
      // The row was read before the update, which does no harm: answerOf takes approvalId and
      // unmatched from it, and asks for the state anew.
      return answerOf(asked);
    });
  }),
];

/** The organization whose code Halvo Time brings. */
function needLink(request: Request): string {
  // What stands before the first dot is the key: "abc.def" is looked up by the hash of "abc".
  const [key = ''] = (bearerToken(request) ?? '').split('.');
  const link = linkWhere(sql`keyHash = ${hashOf(key)}`);
  if (!link) throw new Refusal(401, 'not_connected', 'This connection has ended. Connect Halvo Time again.');
  return link.organizationId;
}

/**
 * The database hands flags back as numbers, so decidedThere is written as true and read as 1.
 */
type Asked = { requestId: string; approvalId: string; unmatched: number; decidedThere: number };
const requestWhere = (which: Sql) => get<Asked>(sql`select * from timeOffRequests where ${which}`);

/**
 * The state comes from the approval at this moment, so a repeated request learns of a decision
 * made since the first one.
 */
function answerOf({ approvalId, unmatched }: Asked): LeaveAnswer {
  return { version: 1, approvalId, ...placeOfRequest(approvalId), unmatchedApprovers: unmatched };
}

/** Part of a write. The same request is one, also when the answer to a first attempt was lost. */
function ask(
  organizationId: string,
  { requestId, requester, approvers, ...asked }: LeaveRequest,
): LeaveAnswer {
  const isThis = sql`organizationId = ${organizationId} and requestId = ${requestId}`;
  // Nothing is awaited between this lookup and the insert below, so two attempts that arrive
  // together cannot both find nothing. A repeat is answered before the team is looked at, even if
  // the requester has left by then.
  const earlier = requestWhere(isThis);
  if (earlier) return answerOf(earlier);
  const member = colleague(organizationId, requester);
  if (!member) {
    throw new Refusal(422, 'not_on_the_team', 'Whoever asks is not on this team.', ['requester']);
  }
  // Unknown addresses drop out through the empty list, and the set counts somebody who is named
  // twice once.
  const known = new Set(approvers.flatMap((approver) => memberWith(organizationId, approver) ?? []));
  // Whoever asks cannot approve it as well; a request that names nobody else ends in
  // nobody_to_ask.
  const approverIds = thoseWho('chat.use', [...known]).filter((id) => id !== member.membershipId);
  if (approverIds.length === 0) {
    throw new Refusal(422, 'nobody_to_ask', 'None of those who should approve is on this team.', [
      'approvers',
    ]);
  }
  const { title, rule, dates, reason = null } = asked;
  const approvalId = askForTimeOff(member, approverIds, { title, rule, dates, reason });
  // Counts what led to no approver of its own: unknown addresses, people without chat, the
  // requester, a second mention. Of two approvers with one unknown, 2 - 1 = 1 is unmatched.
  const unmatched = approvers.length - approverIds.length;
  insert('timeOffRequests', { organizationId, requestId, approvalId, unmatched });
  return answerOf({ requestId, approvalId, unmatched, decidedThere: 0 });
}

type Addressed = { email: string };

/**
 * Just the stored address is put in lower case here, so the one passed in must be in lower case
 * already. Guests are not found.
 */
const memberWith = (organizationId: string, { email }: Addressed): string | null =>
  get<{ id: string }>(
    sql`select members.id from members join users on users.id = userId
        where organizationId = ${organizationId} and lower(email) = ${email} and not guest`,
  )?.id ?? null;

const colleague = (organizationId: string, who: Addressed): Member | undefined =>
  memberById(memberWith(organizationId, who));

/** Part of the write in which a request has its final answer. */
export function tellOfDecision({ organizationId, approvalId }: Endings['approval']): void {
  const asked = requestWhere(sql`approvalId = ${approvalId}`);
  // Nothing is sent for an approval that did not come through the link, for one that was decided
  // on the other side, or once the link is gone.
  if (!asked || asked.decidedThere || !linkWhere(sql`organizationId = ${organizationId}`)) return;
  // The approval's id is queued, not the decision itself: send reads what it tells at the time of
  // sending.
  sendOut(decisions, { organizationId, receiverId: receiverOf(organizationId), data: { approvalId } });
}

const decisions = outgoingKind<{ approvalId: string }>('time-off-decision', {
  retryAfter: untilItArrives,
  send: async ({ id, organizationId, data: { approvalId } }) => {
    const link = linkWhere(sql`organizationId = ${organizationId}`);
    const asked = requestWhere(sql`approvalId = ${approvalId}`);
    const decided = decidedRequest(approvalId);
    // By the time of sending the link or the request may be gone, and then there is nothing to
    // tell.
    if (!link || !asked || !decided) return undefined;
    const [address, secret] = [unseal(link.sealedAddress), unseal(link.sealedSecret)];
    // An error and not a quiet return, because the link still stands and the decision has not been
    // told.
    if (!address || !secret) throw new Error('The link to Halvo Time was sealed with another key.');
    const { state, dates, reason, decidedById } = decided;
    const body = JSON.stringify({
      version: 1,
      approvalId,
      type: 'leave',
      state,
      dates,
      decidedBy: personWith(decidedById),
      reason,
      source: 'halvo_time',
      sourceRef: asked.requestId,
    } satisfies LeaveDecided);
    // The signature covers this very string, so the body is serialized once and used for both. The
    // id stays the same when a delivery is repeated, which lets the receiver recognize it.
    return postOutside(address, signedHeaders(secret, id, body), body);
  },
});

/**
 * In SQL nothing equals null, so a decision without a person finds no row and decidedBy becomes
 * null.
 */
const personWith = (membershipId: string | null): Addressed | null =>
  get<Addressed>(
    sql`select lower(email) as email from memberships join users on users.id = userId
        where memberships.id = ${membershipId}`,
  ) ?? null;
