/** What managers say of giving out tickets: whether they want it, and what each person handles. */

import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { route } from '#server/core/routes.ts';
import { everyoneWho, membersWho, needColleagues } from '#server/domains/people/public/members.ts';
import { isQimoDoing, isQimoOn } from '#server/domains/qimo/public/access.ts';
import { turnSwitches } from '#server/domains/qimo/public/switches.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { waitingForSomebody } from '#server/domains/tickets/public/giving-out.ts';
import type { AssignOfferState, AssignPerson } from '#shared/records/qimo.ts';
import { assignPersonRule, offerAnswerRule } from '#shared/rules/qimo-offers.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import type { OfferAnswer } from '#shared/vocabulary/qimo-asks.ts';

/**
 * Both tables keep at most one row per key. No row in personHandles means that the person has said
 * nothing, and a new answer to the offer replaces the old one together with its time.
 */
export const assignTables = {
  'who handles what, and whether to give out tickets': `
  create table personHandles (
    membershipId text primary key references memberships on delete cascade,
    handles text not null                     -- in the team's own words
  ) strict, without rowid;
  create table assignOffers (                 -- the last answer to the offer
    organizationId text primary key references organizations on delete cascade,
    answer text not null,
    at text not null
  ) strict, without rowid;`,
};

const can = 'varno.manage';

export const assignRoutes = [
  route('GET', '/ketto-ai/assign/offer', { can }, ({ member }) => offerFor(member)),
  route('POST', '/ketto-ai/assign/offer', { can, body: offerAnswerRule }, ({ member, body }) =>
    write(() => answerOffer(member, body.answer)),
  ),
  route('GET', '/ketto-ai/assign/people', { can }, ({ member }) => ({ people: peopleOf(member) })),
  route('PUT', '/ketto-ai/assign/people', { can, body: assignPersonRule }, ({ member, body }) =>
    write(() => {
      const { organizationId } = member;
      const { membershipId, handles } = body;
      // The membershipId comes from the body, so it is checked against the member's own
      // organization before either write below.
      needColleagues(organizationId, [membershipId], 'membershipId');
      // Empty words delete the row instead of storing an empty text, so handlesIn has no entry for
      // such a person.
      if (handles) {
        run(sql`insert into personHandles (membershipId, handles) values (${membershipId}, ${handles})
            on conflict do update set handles = excluded.handles`);
      } else run(sql`delete from personHandles where membershipId = ${membershipId}`);
      emit({ membershipIds: everyoneWho(can, organizationId) }, { type: 'settings' });
      return { people: peopleOf(member) };
    }),
  ),
];

/**
 * Whoever has no row is missing from the map, so a lookup gives undefined for them.
 */
export const handlesIn = (organizationId: string): ReadonlyMap<string, string> =>
  new Map(
    all<{ id: string; handles: string }>(
      sql`select membershipId as id, handles from personHandles join memberships on memberships.id = membershipId
          where organizationId = ${organizationId}`,
    ).map(({ id, handles }) => [id, handles]),
  );

/**
 * The left join keeps those who have no words yet, with null as their handles. Equal names are
 * ordered by id, so that the list does not change places between two calls.
 */
const peopleOf = ({ organizationId }: Member): AssignPerson[] =>
  all(
    sql`select members.id as membershipId, displayName as name, handles
        from members join users on users.id = userId left join personHandles on membershipId = members.id
        where organizationId = ${organizationId} and ${membersWho('ticket.work')}
        order by displayName collate nocase, members.id`,
  );

/** Fewer are soon picked up. */
const MANY = 5;
const A_MONTH_MS = 30 * DAY_MS;

/**
 * The count covers what this member may see, so two managers can get different numbers. With 8
 * waiting, no answer that still holds, and Qimo on without autoAssign, the offer shows; with 4 it
 * does not, but the number is returned all the same.
 */
function offerFor(member: Member): AssignOfferState {
  const { organizationId } = member;
  const counted = get<{ waiting: number }>(
    sql`select count(*) as waiting from tickets
        where ${waitingForSomebody(organizationId)} and ${visibleTickets(member)}`,
  );
  const waiting = counted?.waiting ?? 0;
  // A 'not_now' lapses after 30 days: one given 31 days ago finds no row here, and the offer can
  // show again. Other answers hold however old they are.
  const isAnswered = get(
    sql`select 1 from assignOffers
        where organizationId = ${organizationId} and (answer <> 'not_now' or at > ${fromNow(-A_MONTH_MS)})`,
  );
  const isWanted = isQimoOn(organizationId) && !isQimoDoing(organizationId, 'autoAssign');
  return { show: isWanted && waiting >= MANY && !isAnswered, waiting };
}

/**
 * Needs the write that its route opens, so that the answer and the switch are stored together or
 * not at all.
 */
function answerOffer(member: Member, answer: OfferAnswer): AssignOfferState {
  const { organizationId } = member;
  // Answering 'not_now' once more also replaces the time, which starts the 30 days anew.
  run(sql`insert into assignOffers (organizationId, answer, at) values (${organizationId}, ${answer}, ${now()})
      on conflict do update set answer = excluded.answer, at = excluded.at`);
  if (answer === 'yes') turnSwitches(member, { autoAssign: true });
  else emit({ membershipIds: everyoneWho(can, organizationId) }, { type: 'settings' });
  // Read after the insert, so the answer just given already counts and show is false whichever it
  // was.
  return offerFor(member);
}
