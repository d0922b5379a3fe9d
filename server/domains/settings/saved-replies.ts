/** Answers that are given often: the team's, and each person's own. */
import type { Member } from '#server/core/accounts.ts';
import { put, withId } from '#server/core/attempts.ts';
import { all, get, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { type Route, route } from '#server/core/routes.ts';
import type { SavedReply } from '#shared/records/tickets.ts';
import { newSavedReplyRule, savedReplyRule } from '#shared/rules/saved-replies.ts';

/**
 * The two cascades tie a reply to its organization and, where it has one, to the membership that
 * owns it. The index starts with the same two columns that both lists filter on.
 */
export const savedReplyTables = {
  'saved replies': `
  create table savedReplies (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    membershipId text references memberships on delete cascade,     -- null: the team's
    name text not null,
    text text not null,
    used integer not null default 0
  ) strict;
  create index savedRepliesOfOrganization on savedReplies (organizationId, membershipId);`,
};

/** Both kinds are the same under their own paths; `can` is what changing them takes. */
function repliesAt(
  list: '/saved-replies' | '/my-replies',
  can: 'ticket.work' | 'everyone',
  ownerOf: (member: Member) => string | null,
): Route[] {
  // `is` and not `=`, because the team's owner is null: in SQL `membershipId = null` matches no
  // row, while `membershipId is null` finds the team's replies.
  const theirs = (member: Member) =>
    sql`organizationId = ${member.organizationId} and membershipId is ${ownerOf(member)}`;
  // The statements for a single reply go by its id alone, so it is this lookup that ties the id to
  // the list and to the member who asks.
  const sees = { reply: recordOf(sql`savedReplies`, theirs) };
  // A person's own list has an owner, so changing it emits nothing; a change to the team's goes to
  // the whole organization.
  const tellTeam = (member: Member) => {
    if (!ownerOf(member)) emit({ organizationId: member.organizationId }, { type: 'settings' });
  };
  return [
    route('GET', list, {}, ({ member }) => ({
      data: all<SavedReply>(
        sql`select id, name, text from savedReplies where ${theirs(member)} order by name collate nocase, id`,
      ),
    })),
    route('POST', list, { can, body: newSavedReplyRule }, ({ member, body }) =>
      write((): SavedReply => {
        // A key of the one list names nothing in the other, which may take another right.
        const reply = withId({ membershipId: `${list} ${member.membershipId}` }, body);
        const { name, text } = reply;
        // A second one of its kind would only be in the way.
        const same = get<{ id: string }>(
          sql`select id from savedReplies where ${theirs(member)} and name = ${name} and text = ${text}`,
        );
        // `same` is spread last, so its id wins: text that is stored under A and sent again under
        // B answers with A, and nothing is inserted or emitted.
        if (same) return { ...reply, ...same };
        put('savedReplies', reply, {
          organizationId: member.organizationId,
          membershipId: ownerOf(member),
        });
        tellTeam(member);
        return reply;
      }),
    ),
    route('PUT', `${list}/:reply`, { can, sees, body: savedReplyRule }, ({ member, reply, body }) =>
      write(() => {
        update('savedReplies', body, sql`id = ${reply.id}`);
        tellTeam(member);
      }),
    ),
    route('DELETE', `${list}/:reply`, { can, sees }, ({ member, reply }) =>
      write(() => {
        run(sql`delete from savedReplies where id = ${reply.id}`);
        tellTeam(member);
      }),
    ),
    route('POST', `${list}/:reply/used`, { can: 'everyone', sees }, ({ reply }) => {
      // The database does the adding, so no count has to be read first. No event follows, as the
      // lists don't show the count.
      write(() => run(sql`update savedReplies set used = used + 1 where id = ${reply.id}`));
    }),
  ];
}

/**
 * Personal replies hang on the membership and not on the user, so somebody in two organizations
 * keeps a separate list in each.
 */
export const savedReplyRoutes = [
  ...repliesAt('/saved-replies', 'ticket.work', () => null),
  ...repliesAt('/my-replies', 'everyone', ({ membershipId }) => membershipId),
];
