/**
 * What somebody read in team chat who has left. Whoever takes their seat joins the channels and can read the direct
 * conversations, where nobody writes any more. Groups in which others still talk stay theirs: they add whom they like.
 */
import { all, anyOf, get, run, type Sql, sql } from '#server/core/database.ts';
import type { HandOver, LeftWork, Returning } from '#server/core/domain.ts';
import { tellOfConversation } from '../public/news.ts';
import { addMembers } from './members.ts';

const idsOf = (query: Sql) => all<{ id: string }>(query).map(({ id }) => id);

const inUse = sql`kind = 'channel' and not archived`;

export const leftChannels: LeftWork = {
  leave: (membershipId) =>
    idsOf(
      sql`select id from conversations join conversationMembers on conversationId = id
          where membershipId = ${membershipId} and kind = 'channel'`,
    ),
  waits: sql`exists (select 1 from conversations where conversations.id = recordId and ${inUse})`,
  handOver: (channelIds, over) => {
    const given = idsOf(sql`select id from conversations where id in ${anyOf(channelIds)} and ${inUse}`);
    for (const id of given) joinInTheirPlace(id, over);
    return given;
  },
};

/**
 * Notes to oneself are nobody else’s, and so is a conversation in which others go on, or went on until they left, too: what
 * they said there was not for this leaver.
 */
const isOver = (leaverId: Sql | string) => sql`conversations.kind in ('direct', 'group')
    and conversations.lastMessageAt <= (select leftAt from memberships as leaver where leaver.id = ${leaverId})
    and 1 < (select count(*) from conversationMembers as its where its.conversationId = conversations.id and not handedOver)
    and 1 >= (select count(*) from conversationMembers as its join members on members.id = its.membershipId
      where its.conversationId = conversations.id and not handedOver)`;

export const leftConversations: LeftWork = {
  leave: (membershipId) =>
    idsOf(
      sql`select id from conversations join conversationMembers on conversationId = id
          where membershipId = ${membershipId} and kind in ('direct', 'group')`,
    ),
  waits: sql`exists (select 1 from conversations where conversations.id = recordId and ${isOver(sql`leftWork.membershipId`)})`,
  handOver: (conversationIds, over) => {
    const given = idsOf(
      sql`select id from conversations where id in ${anyOf(conversationIds)} and ${isOver(over.leaverId)}`,
    );
    for (const id of given) {
      run(
        sql`insert into conversationMembers
              (conversationId, membershipId, organizationId, lastReadSeq, hiddenSeq, handedOver, joinedAt)
            select id, ${over.successorId}, conversations.organizationId, lastSeq, hiddenSeq, true, joinedAt
            from conversations join conversationMembers on conversationId = id
            where id = ${id} and membershipId = ${over.leaverId}
            on conflict do nothing`,
      );
      tellOfConversation(id);
    }
    return given;
  },
};

/** Nobody reads more of the past than the one whose seat they take. */
function joinInTheirPlace(channelId: string, { leaverId, successorId, by }: HandOver): void {
  const placeOf = (membershipId: string) =>
    sql`conversationId = ${channelId} and membershipId = ${membershipId}`;
  if (get(sql`select 1 from conversationMembers where ${placeOf(successorId)}`)) return;
  addMembers(channelId, [successorId], { by });
  run(
    sql`update conversationMembers
        set hiddenSeq = (select hiddenSeq from conversationMembers where ${placeOf(leaverId)})
        where ${placeOf(successorId)}`,
  );
}

/**
 * Part of the write in which they come back. They have their own words again, which nobody else reads any more, but are not
 * in channels with others, nor in groups that went on: what was said there meanwhile was not meant for them. Those who are
 * there let them in again.
 */
export function returnToChat({ membershipId, guest, leftAt }: Returning): void {
  const theirs = idsOf(
    sql`select conversationId as id from conversationMembers where membershipId = ${membershipId}`,
  );
  const readers = all<{ conversationId: string; membershipId: string }>(
    sql`delete from conversationMembers where handedOver and (membershipId = ${membershipId} or conversationId in (
          select conversationId from conversationMembers where membershipId = ${membershipId} and not handedOver))
        returning conversationId, membershipId`,
  );
  run(
    sql`delete from conversationMembers as theirs where membershipId = ${membershipId}
          and exists (select 1 from conversations where id = conversationId
            and case kind when 'group' then lastMessageAt > ${leftAt}
              when 'channel' then ${guest} or not private or exists (select 1 from conversationMembers as others
                join members on members.id = others.membershipId
                where others.conversationId = conversations.id and others.membershipId <> theirs.membershipId) end)`,
  );
  for (const id of theirs) {
    const gone = readers.filter(({ conversationId }) => conversationId === id);
    tellOfConversation(
      id,
      gone.map((reader) => reader.membershipId),
    );
  }
}
