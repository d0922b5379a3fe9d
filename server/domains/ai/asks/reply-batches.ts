/**
 * Reply drafts for several tickets at once. They are written however long it takes, whoever looks; each draft and what its batch
 * says of it are one write, so a server that stops in between writes none twice.
 */

import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, type Columns, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { needQimo } from '#server/domains/qimo/public/access.ts';
import { callOff, engineWork, startWork } from '#server/domains/qimo/public/work.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { dropUntouchedDraft } from '#server/domains/tickets/public/drafting.ts';
import type { ReplyBatch, ReplyBatchItem, ReplyBatchState } from '#shared/records/qimo-asks.ts';
import type { AskReplies } from '#shared/rules/qimo-asks.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { writeReplyDraft } from '../drafting/write-draft.ts';

/**
 * Keeps batches of reply drafts, one row for each batch and one for each of its tickets, and moves
 * these rows along while the drafts are written. `startBatch` stores the items as `waiting` and
 * starts one piece of work for each ticket. `drafting` sets an item to `writing` and then to
 * `drafted`, `no_reply`, `skipped` or `failed`. `batchFor` reads the current state back, and
 * `dropBatch` ends what is underway. The rows are the only state that these functions share, so
 * progress can be followed from any later request.
 */
export const batchTables = {
  'reply drafts for several tickets': `
  create table replyBatches (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    membershipId text not null references memberships on delete cascade,
    clientKey text,
    createdAt text not null,
    dropped integer
  ) strict, without rowid;
  create unique index askedBatches on replyBatches (membershipId, clientKey) where clientKey is not null;
  create table replyBatchItems (
    batchId text not null references replyBatches on delete cascade,
    place integer not null,
    ticketId text not null,                   -- it may be gone by now
    workId text,
    state text not null,
    unsure integer not null default 0,
    reason text,
    draftId text,
    primary key (batchId, place)
  ) strict, without rowid;`,
  'when the tickets of a batch were read': 'alter table replyBatchItems add column readAt text;',
};

type Batch = { organizationId: string; membershipId: string; dropped: number | null };

/** Only its maker follows it. Everybody finds the drafts on their tickets. */
export const ownBatch = recordOf<Batch>(
  sql`replyBatches`,
  ({ membershipId }) => sql`membershipId = ${membershipId}`,
  'These drafts are not here any more.',
);

/**
 * What a piece of work carries. `batchId` and `place` lead back to its row, and null `words` mean
 * that nobody said what to answer.
 */
type Drafting = { batchId: string; place: number; ticketId: string; words: string | null };

const change = ({ batchId, place }: Drafting, columns: Columns<'replyBatchItems'>) =>
  update('replyBatchItems', columns, sql`batchId = ${batchId} and place = ${place}`);

/**
 * The first function does the work, and the second records why it could not be done. `readAt` is
 * set before the writing begins, so it tells from which moment on a newer message may be missing
 * from the draft.
 */
const drafting = engineWork(
  'reply draft of a batch',
  async (item: Drafting, at) => {
    const { ticketId, words } = item;
    write(() => change(item, { state: 'writing', readAt: now() }));
    const finish = await writeReplyDraft(
      // Who says what to answer wants an answer.
      { ticketId, instruction: words ?? '', replace: false, replyAnyway: words !== null },
      at,
    );
    // Nothing is stored while the draft is being written. `finish` and the change of the item
    // stand together in this function, so that both can go into one write.
    return () => {
      const { draftId, noReply, text, confident } = finish();
      // An item without a reply is never `unsure`; its text becomes the `reason` instead. For a
      // draft, `reason` is null and `unsure` says that the engine was not confident.
      change(item, {
        state: noReply ? 'no_reply' : 'drafted',
        unsure: !noReply && !confident,
        reason: noReply ? text : null,
        draftId,
      });
    };
  },
  (item, why) => {
    // What the ticket itself stands against is nobody's failure.
    const isLeftOut = why.status < 500 && why.code !== 'spend_limit_reached';
    // An error with status 404 leaves the item `skipped` and one with 503 makes it `failed`. A
    // reached spend limit is `failed` whatever its status, since it has nothing to do with the
    // ticket.
    change(item, { state: isLeftOut ? 'skipped' : 'failed', reason: why.message });
  },
);

const KEPT_MS = 30 * DAY_MS;
const NOT_WANTED = 'It was not wanted any more.';

export function startBatch(member: Member, { ids, words, clientKey }: AskReplies): ReplyBatch {
  needQimo(member);
  const { organizationId, membershipId } = member;
  // The search for an earlier batch and the making of a new one are one write, so a request that
  // is sent twice with the same `clientKey` gets the same batch and starts no second round of
  // drafts. A null key equals nothing in SQL, so it makes a new batch each time.
  const batchId = write(() => {
    const same = get<{ id: string }>(
      sql`select id from replyBatches where membershipId = ${membershipId} and clientKey = ${clientKey}`,
    );
    if (same) return same.id;
    // Batches of everybody, not only of this member, go after 30 days. Their items go with them
    // through the cascade in the table.
    run(sql`delete from replyBatches where createdAt < ${fromNow(-KEPT_MS)}`);
    const id = randomUUID();
    insert('replyBatches', { id, organizationId, membershipId, clientKey, createdAt: now() });
    // Repeated ids count once, and places are given after that: a, b, a becomes a at 0 and b at 1.
    // `place` is part of the primary key and gives the order in which items are shown.
    [...new Set(ids)].forEach((ticketId, place) => {
      const item = { batchId: id, place, ticketId };
      const isHere = get(sql`select 1 from tickets where id = ${ticketId} and ${visibleTickets(member)}`);
      if (isHere) {
        // The work is started before the row is inserted because the row stores `workId`, which
        // `dropBatch` needs to call it off. Empty words become null; otherwise `drafting` would
        // take them for an instruction and insist on a reply.
        const workId = startWork(
          drafting,
          { ...item, words: words || null },
          { organizationId, membershipId },
        );
        insert('replyBatchItems', { ...item, workId, state: 'waiting' });
      } else {
        insert('replyBatchItems', { ...item, state: 'skipped', reason: 'This ticket is not here any more.' });
      }
    });
    return id;
  });
  return batchFor(member, batchId);
}

type Row = Omit<ReplyBatchItem, 'unsure' | 'subject'> & { unsure: number; subject: string | null };

export function batchFor(member: Member, id: string): ReplyBatch {
  // Visibility stands in the join and not in the `where`: an item whose ticket is gone or no
  // longer visible keeps its place and state, only without number and subject.
  const rows = all<Row>(
    sql`select replyBatchItems.ticketId, tickets.number, tickets.subject, state, unsure, reason, readAt
        from replyBatchItems left join tickets on tickets.id = replyBatchItems.ticketId and ${visibleTickets(member)}
        where batchId = ${id} order by place`,
  );
  const batch = get<Batch>(sql`select * from replyBatches where id = ${id}`);
  const underway: readonly ReplyBatchState[] = ['waiting', 'writing'];
  return {
    id,
    items: rows.map((row) => ({ ...row, subject: row.subject ?? '', unsure: row.unsure === 1 })),
    done: rows.every(({ state }) => !underway.includes(state)),
    dropped: batch?.dropped ?? null,
  };
}

/** What somebody changed or sent stays. What is not written yet is not written any more. */
export function dropBatch(member: Member, id: string): ReplyBatch {
  write(() => {
    // `dropped` doubles as the mark that a batch was called off. A second call changes nothing and
    // keeps the first count.
    if (get(sql`select 1 from replyBatches where id = ${id} and dropped is not null`)) return;
    const items = all<{ state: ReplyBatchState; workId: string | null; draftId: string | null }>(
      sql`select state, workId, draftId from replyBatchItems where batchId = ${id}`,
    );
    for (const { workId } of items) if (workId) callOff(workId);
    // Only unfinished items change. Those that are `drafted` keep that state, even where their
    // draft is removed below.
    run(sql`update replyBatchItems set state = 'skipped', reason = ${NOT_WANTED}
        where batchId = ${id} and state in ('waiting', 'writing')`);
    const by = { actorId: member.membershipId };
    // Counts the drafts that were really removed. With three drafted items, one of them edited by
    // somebody, and two still waiting, `dropped` becomes 2.
    const dropped = items.filter(
      ({ state, draftId }) => state === 'drafted' && draftId && dropUntouchedDraft(draftId, by),
    ).length;
    // Also written when it is 0, since null would mean that the batch was never dropped.
    update('replyBatches', { dropped }, sql`id = ${id}`);
  });
  return batchFor(member, id);
}
