/** Polls in team chat. Each has the id of the message that asks. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, insert, run, sql, update, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { cardPost, type MessageCard } from '#server/core/message-card.ts';
import { forbidden, notFound, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { readableMessage, readableMessages } from '#server/domains/chat/public/access.ts';
import { tellOfChange } from '#server/domains/chat/public/news.ts';
import type { Poll, PollOption } from '#shared/records/polls.ts';
import { pollMessageRule, pollVoteRule } from '#shared/rules/polls.ts';
import { wordKey } from '#shared/words.ts';
import { writeDemoPoll } from './demo.ts';

/**
 * The row of a poll with `authorId` and `archived` joined to it from its message and conversation.
 * Flags are 0 or 1, as SQLite has no booleans.
 */
type Row = {
  id: string;
  revision: number;
  question: string;
  /** As JSON. */
  options: string;
  multiple: number;
  anonymous: number;
  closed: number;
  archived: number;
  authorId: string | null;
};
type Vote = { pollId: string; option: number; membershipId: string; name: string };

/**
 * Two queries, however many ids are asked for. Ids without a poll are missing from the map. The
 * reader decides only `mine` and `can`, not whether a poll is shown, so callers must have settled
 * that the messages are readable.
 */
function pollsFor(reader: Member, ids: readonly string[]): Map<string, Poll> {
  const rows = all<Row>(
    sql`select polls.*, authorId, archived
        from polls join messages on messages.id = polls.id join conversations on conversations.id = conversationId
        where polls.id in ${anyOf(ids)}`,
  );
  // Joined to `memberships` and not to `members`, so votes of people who have left still count.
  // The order of `rowKey` lists voters as they voted.
  const votes = Map.groupBy(
    all<Vote>(
      sql`select pollId, option, membershipId, displayName as name
          from pollVotes join memberships on memberships.id = membershipId join users on users.id = userId
          where pollId in ${anyOf(ids)} order by pollVotes.rowKey`,
    ),
    ({ pollId }) => pollId,
  );
  return new Map(rows.map((row) => [row.id, asPoll(row, votes.get(row.id) ?? [], reader)]));
}

/**
 * A vote names its answer by the place in the `options` array, starting at 0. With Ben and Leo on
 * 0 and Leo on 1 too, the answers have 2 votes and 1, while `people` is 2.
 */
function asPoll(row: Row, votes: readonly Vote[], reader: Member): Poll {
  const anonymous = row.anonymous === 1;
  const byOption = Map.groupBy(votes, ({ option }) => option);
  // An archived conversation stops voting and closing as well, though `closed` itself stays false.
  const isOpen = row.closed === 0 && row.archived === 0;
  const isTheirs = row.authorId === reader.membershipId || reader.permissions.includes('varno.manage');
  return {
    revision: row.revision,
    question: row.question,
    options: (JSON.parse(row.options) as string[]).map((text, id): PollOption => {
      const its = byOption.get(id) ?? [];
      // An anonymous poll still gives the counts and the reader's own choice, but no names.
      return {
        id,
        text,
        votes: its.length,
        mine: its.some(({ membershipId }) => membershipId === reader.membershipId),
        voters: anonymous ? [] : its.map(({ name }) => ({ name })),
      };
    }),
    people: new Set(votes.map(({ membershipId }) => membershipId)).size,
    multiple: row.multiple === 1,
    anonymous,
    closed: row.closed === 1,
    can: { vote: isOpen, close: isOpen && isTheirs },
  };
}

function pollFor(reader: Member, messageId: string): Poll {
  const poll = pollsFor(reader, [messageId]).get(messageId);
  if (!poll) throw notFound('This poll is not here any more.');
  return poll;
}

const pollCard: MessageCard<Poll> = {
  inPlaceOfText: true,
  read: pollsFor,
  post: cardPost('poll', pollMessageRule, ({ organizationId }, { poll }, _, id) => {
    const { question, multiple, anonymous } = poll;
    // The id is that of the message, whose row may come later in the same transaction: the
    // reference is checked at commit.
    insert('polls', {
      id,
      organizationId,
      question,
      options: JSON.stringify(poll.options),
      multiple,
      anonymous,
    });
    return { recordId: id, text: question };
  }),
};

/** Part of a write. `chosen`: all that the person votes for from now on. */
function vote(
  { organizationId, membershipId }: Member,
  pollId: string,
  poll: Poll,
  chosen: readonly number[],
) {
  // Asked first, because `can.vote` is false for closed polls too. Past this line, only an
  // archived conversation can be the reason.
  if (poll.closed) throw new Refusal(409, 'closed', 'This poll is closed.');
  if (!poll.can.vote) throw forbidden('This channel is archived.');
  // Depends on the stored poll: with three answers, 2 passes and 3 is refused. An empty choice
  // passes as well and takes back all votes.
  const isThere = chosen.every((id) => id < poll.options.length);
  if (!isThere || (!poll.multiple && chosen.length > 1)) {
    throw new Refusal(422, 'invalid', 'Choose one of the answers.', ['options']);
  }
  // Only what is no longer chosen goes. Somebody who had 0 and 1 and now chooses 1 and 2 loses 0,
  // keeps the row of 1 with its place among the voters, and gains 2.
  run(
    sql`delete from pollVotes
        where pollId = ${pollId} and membershipId = ${membershipId} and option not in ${anyOf(chosen)}`,
  );
  for (const option of chosen) {
    run(
      sql`insert into pollVotes (pollId, option, membershipId, organizationId)
          values (${pollId}, ${option}, ${membershipId}, ${organizationId}) on conflict do nothing`,
    );
  }
}

/** Part of the write that changed it. */
function changedPoll(member: Member, message: ReturnType<typeof readableMessage>): Poll {
  // Raised before the poll is read again, so the answer carries the new revision. It rises even if
  // a vote changed nothing.
  run(sql`update polls set revision = revision + 1 where id = ${message.id}`);
  tellOfChange(message);
  return pollFor(member, message.id);
}

const inChat = { can: 'chat.use', guests: true, sees: { message: readableMessage } } as const;

export const domain: Domain = {
  name: 'polls',
  after: ['chat'],
  tables: {
    'polls and their votes': `
    create table polls (
      id text primary key references messages (id) on delete cascade deferrable initially deferred,
      organizationId text not null references organizations on delete cascade,
      question text not null,
      options text not null,                  -- the answers, as JSON
      multiple integer not null,
      anonymous integer not null,
      closed integer not null default 0
    ) strict, without rowid;
    create table pollVotes (
      rowKey integer primary key,
      pollId text not null references polls on delete cascade,
      option integer not null,
      membershipId text not null references memberships on delete cascade,
      organizationId text not null references organizations on delete cascade,
      unique (pollId, membershipId, option)
    ) strict;`,
    'how often a poll has changed': `alter table polls add column revision integer not null default 0;`,
  },
  demo: writeDemoPoll,
  messageCards: { poll: pollCard },
  chatCommands: [
    {
      name: 'poll',
      description: wordKey('Ask everyone here a question with answers to choose'),
      usageHint: wordKey('question? answer, answer'),
    },
  ],
  atEnd: {
    // The foreign key removes a poll only along with the message row. This does so when the
    // message ends in whatever way, and the votes follow by their own cascade.
    chatMessage: ({ messageId }) => {
      run(sql`delete from polls where id = ${messageId}`);
    },
  },
  exports: {
    // One row for each answer. The left join keeps those without votes, and `count(option)` makes
    // them 0 because it skips nulls. `key` is the place in the JSON array, the same number that
    // votes store.
    Polls: (reader) =>
      sql`select polls.id as message, question, answers.value as answer, count(option) as votes,
            iif(closed, 'closed', 'open') as state
          from polls join messages using (id) join json_each(options) as answers
            left join pollVotes on pollId = polls.id and option = key
          where polls.organizationId = ${reader.organizationId} and ${readableMessages(reader)}
          group by polls.id, key order by polls.id, key`,
  },
  routes: [
    route(
      'PUT',
      '/chat/messages/:message/vote',
      { ...inChat, key: 'write', body: pollVoteRule },
      ({ member, message, body }) =>
        write(() => {
          // Read within the write, so that the poll cannot be closed between the check and the
          // votes.
          vote(member, message.id, pollFor(member, message.id), body.options);
          return { poll: changedPoll(member, message) };
        }),
    ),
    route('POST', '/chat/messages/:message/poll/close', inChat, ({ member, message }) =>
      write(() => {
        const poll = pollFor(member, message.id);
        // Before the check of `can.close`, which is false for closed polls. Closing twice thus
        // answers the poll as it is, without a new revision or news.
        if (poll.closed) return { poll };
        if (!poll.can.close) throw forbidden();
        update('polls', { closed: true }, sql`id = ${message.id}`);
        return { poll: changedPoll(member, message) };
      }),
    ),
  ],
};
