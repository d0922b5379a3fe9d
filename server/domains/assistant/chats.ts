/**
 * Chats with Sibbo are the person's alone. A question is kept before anybody answers it, so the answer finds its chat again
 * also when the page has gone.
 */

import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, anyOf, get, insert, run, type Sql, sql, update, write } from '#server/core/database.ts';
import { repeatingJob } from '#server/core/jobs.ts';
import { recordOf } from '#server/core/records.ts';
import { notFound } from '#server/core/refusal.ts';
import { ticketLines } from '#server/domains/tickets/public/ticket-lines.ts';
import type { AskedTicket, SavedChat, SavedChatLine, SavedTurn, SibboAction } from '#shared/records/sibbo.ts';
import type { SibboChatRequest } from '#shared/rules/sibbo.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { sibboMemoryLimits as limits, type SibboAsk } from '#shared/vocabulary/sibbo.ts';
import { actionsOfTurns } from './actions/stored.ts';
import { tellPerson } from './tell-person.ts';

/** Whatever became of the question, nobody waits for its answer any more. */
const LONGEST_MS = 30 * 60_000;

/**
 * The database gives failed and sample as 0 or 1, and about as JSON text. While answer is null,
 * nothing has been said yet: whether it still may come is for isComing to tell.
 */
type TurnRow = {
  id: string;
  ask: SibboAsk;
  words: string;
  ticketId: string | null;
  at: string;
  failed: number;
  answer: string | null;
  sample: number;
  about: string | null;
};

export const ownChat = recordOf(
  sql`sibboChats`,
  ({ membershipId }) => sql`membershipId = ${membershipId}`,
  'This chat is not here any more.',
);

/**
 * Keeps the question, and answers its id: the same one for each attempt. Without a chat, the question is that of a screen of its
 * own, and is not listed among the chats.
 */
export function beginTurn(
  member: Member,
  chosen: string | undefined,
  {
    ask,
    words,
    focus,
    about,
    clientKey,
  }: Pick<SibboChatRequest, 'ask' | 'words' | 'focus' | 'about' | 'clientKey'>,
): string {
  const { organizationId, membershipId } = member;
  // Only a reply keeps the ticket in focus. For any other ask it is null, which is why the delete
  // below compares with "is": "=" would never match a null.
  const ticketId = ask === 'reply' ? focus.ticketId : null;
  return write(() => {
    const at = now();
    // An attempt without a chosen chat looks for the one that its clientKey has begun already.
    // Without that step, each new attempt would open a chat of its own and keep the question
    // twice.
    const chatId = chosen ?? chatWith(member, clientKey) ?? randomUUID();
    run(sql`insert or ignore into sibboChats (id, organizationId, membershipId, lastAt, isListed)
        values (${chatId}, ${organizationId}, ${membershipId}, ${at}, ${chosen !== undefined})`);
    // The insert is ignored where the id exists, whosever chat it is, so ownership is looked at
    // before the chat is changed. The ignored insert also leaves lastAt as it was, hence the
    // update that follows.
    ownChat(chatId, member);
    update('sibboChats', { lastAt: at }, sql`id = ${chatId}`);
    tellPerson(membershipId);
    const same = get<{ id: string }>(
      sql`select id from sibboTurns where chatId = ${chatId} and clientKey = ${clientKey}`,
    );
    // The same clientKey in the same chat is another attempt at one question. Its failure is taken
    // back and its id handed out again; an answer that it has already stays.
    if (same) {
      update('sibboTurns', { failed: false }, sql`id = ${same.id}`);
      return same.id;
    }
    // Whoever asks once more what got no answer has asked it once.
    run(sql`delete from sibboTurns where failed and words = ${words} and ask = ${ask} and ticketId is ${ticketId}
        and rowKey = (select max(rowKey) from sibboTurns where chatId = ${chatId})`);
    // The delete reaches no further than the newest turn of the chat: an older failure with the
    // same words stays where it is.
    const id = randomUUID();
    const asked = about && JSON.stringify(about);
    // Inserted before the trimming, so that the new question counts among those kept. Trimming
    // skips the newest turnsPerChat / 2 rows and drops all others, "limit -1" being no limit in
    // SQLite: were turnsPerChat 40, the 21st newest and whatever is older would go.
    insert('sibboTurns', { id, chatId, clientKey, ask, words, ticketId, at, about: asked });
    // A long chat forgets how it began. Each row is a question with its answer.
    forgetTurns(
      sql`select id from sibboTurns where chatId = ${chatId}
          order by rowKey desc limit -1 offset ${limits.turnsPerChat / 2}`,
    );
    return id;
  });
}

/** The chat that an earlier attempt has begun. */
const chatWith = ({ membershipId }: Member, clientKey: string | undefined): string | undefined =>
  get<{ id: string }>(
    sql`select sibboChats.id from sibboChats join sibboTurns on chatId = sibboChats.id
        where membershipId = ${membershipId} and clientKey = ${clientKey}`,
  )?.id;

/** Part of a write. Refuses where the person has cleared their chats meanwhile. */
export function finishTurn(member: Member, turnId: string, answer: { text: string; sample: boolean }): void {
  const { text, sample } = answer;
  // One statement both stores the answer and tells whether the turn is still there: no row comes
  // back when it has been deleted. Setting failed to 0 lets an answer that comes late replace an
  // earlier failure.
  const chat = get<{ chatId: string }>(
    sql`update sibboTurns set answer = ${text}, sample = ${sample}, failed = 0 where id = ${turnId} returning chatId`,
  );
  if (!chat) throw notFound('This chat is not here any more.');
  update('sibboChats', { lastAt: now() }, sql`id = ${chat.chatId}`);
  tellPerson(member.membershipId);
}

/** Part of a write. */
export function failTurn(turnId: string): void {
  // Only the turn is known here, so the person to tell is found through its chat.
  const chat = get<{ membershipId: string }>(
    sql`select membershipId from sibboTurns join sibboChats on sibboChats.id = chatId where sibboTurns.id = ${turnId}`,
  );
  // A turn that is gone needs no mark, and its failure is no reason to refuse as finishTurn does.
  if (!chat) return;
  // A failure reported after the answer was stored must not spoil it, hence the condition on
  // answer.
  update('sibboTurns', { failed: true }, sql`id = ${turnId} and answer is null`);
  tellPerson(chat.membershipId);
}

export const turnOf = (turnId: string): TurnRow | undefined =>
  get<TurnRow>(sql`select * from sibboTurns where id = ${turnId}`);

export function chatsOf(member: Member): SavedChatLine[] {
  const { membershipId } = member;
  // The same test as the function isComing further down, in SQL. Change both together, or the list
  // and the opened chat will disagree on whether an answer is on its way.
  const isComing = sql`answer is null and not failed and at > ${fromNow(-LONGEST_MS)}`;
  // A chat is shown with the oldest question it still has, so its title moves on once beginTurn
  // has trimmed the beginning. A chat without turns finds no partner in the join and is not
  // listed.
  const rows = all<Pick<SavedChatLine, 'id' | 'lastAt' | 'ask' | 'first'> & Line>(
    sql`select sibboChats.id, lastAt, words as first, ask, ticketId,
          exists (select 1 from sibboTurns where chatId = sibboChats.id and ${isComing}) as answering
        from sibboChats join sibboTurns on sibboTurns.rowKey =
          (select min(rowKey) from sibboTurns where chatId = sibboChats.id)
        where membershipId = ${membershipId} and isListed
        order by lastAt desc limit ${limits.recentChats}`,
  );
  const tickets = askedTickets(member, rows);
  // ticketId is taken out of the row, so a ticket that the person no longer sees leaves no trace
  // in the line.
  return rows.map(({ ticketId, answering, ...row }) => ({
    ...row,
    ...tickets(ticketId),
    answering: answering === 1,
  }));
}

type Line = { ticketId: string | null; answering: number };

/** Those that the person still sees. */
function askedTickets(member: Member, turns: readonly { ticketId: string | null }[]) {
  const ids = turns.flatMap(({ ticketId }) => ticketId ?? []);
  // One query serves all turns, and none is made where no turn has a ticket.
  const lines = ids.length > 0 ? ticketLines(member, sql`tickets.id in ${anyOf(ids)}`) : [];
  const known = new Map(
    lines.map(({ id, number, customer }) => [
      id,
      { ticket: { id, number, customer: customer?.name || customer?.email || null } },
    ]),
  );
  // For an unknown ticket this gives undefined. Callers spread the result, and spreading undefined
  // adds no ticket field at all.
  return (ticketId: string | null) => known.get(ticketId ?? '');
}

/**
 * Actions and tickets are read once for the whole chat and then dealt out turn by turn. An id
 * without turns gives an empty chat, not a refusal.
 */
export function chatFor(member: Member, id: string): SavedChat {
  const turns = all<TurnRow>(sql`select * from sibboTurns where chatId = ${id} order by rowKey`);
  const actions = actionsOfTurns(
    member,
    turns.map((turn) => turn.id),
  );
  const tickets = askedTickets(member, turns);
  return {
    id,
    turns: turns.flatMap((turn) => savedTurns(turn, actions.get(turn.id) ?? [], tickets(turn.ticketId))),
    answering: turns.some(isComing),
  };
}

/**
 * A question asked at 10:00 counts as coming until 10:30. From then on savedTurns shows it as
 * failed, though nobody has set failed in its row.
 */
const isComing = ({ answer, failed, at }: TurnRow): boolean =>
  answer === null && !failed && at > fromNow(-LONGEST_MS);

/**
 * One turn becomes one entry while it has no answer, and two afterwards: the question, then what
 * Sibbo said with its actions.
 */
function savedTurns(
  turn: TurnRow,
  actions: readonly SibboAction[],
  asked: { ticket: AskedTicket } | undefined,
): SavedTurn[] {
  const { ask, words, answer, sample, about } = turn;
  const question = {
    from: 'person' as const,
    ask,
    text: words,
    ...(about !== null && { about: JSON.parse(about) as SibboChatRequest['about'] }),
    ...asked,
  };
  if (answer === null) return [isComing(turn) ? question : { ...question, failed: true }];
  const wanted = actions.filter(({ status }) => status !== 'expired');
  return [question, { from: 'sibbo', text: answer, sample: sample === 1, actions: wanted }];
}

/** What was done stays known; what was only proposed goes with its chat. */
export function clearChats({ membershipId }: Pick<Member, 'membershipId'>): void {
  const theirs = sql`select id from sibboChats where membershipId = ${membershipId}`;
  forgetChats(all<{ id: string }>(theirs).map(({ id }) => id));
  tellPerson(membershipId);
}

/**
 * Turns have to go before their chats, since they are found by chatId and their actions in turn by
 * turnId.
 */
function forgetChats(ids: readonly string[]): void {
  forgetTurns(sql`select id from sibboTurns where chatId in ${anyOf(ids)}`);
  run(sql`delete from sibboChats where id in ${anyOf(ids)}`);
}

function forgetTurns(which: Sql): void {
  // The ids are read once, before anything is deleted, and serve both deletes. Actions in any
  // other status outlive their turn.
  const ids = anyOf(all<{ id: string }>(which).map(({ id }) => id));
  run(sql`delete from sibboActions where status in ('proposed', 'expired', 'failed') and turnId in ${ids}`);
  run(sql`delete from sibboTurns where id in ${ids}`);
}

export const beginForgetting = repeatingJob('forget-old-sibbo-chats', DAY_MS, () => {
  // Age counts from lastAt, which each question and each answer renews, so a chat in use is kept
  // however long ago it began.
  const old = fromNow(-limits.keepDays * DAY_MS);
  forgetChats(all<{ id: string }>(sql`select id from sibboChats where lastAt < ${old}`).map(({ id }) => id));
  // Here the status does not matter: this also removes the actions that forgetTurns has left
  // behind.
  run(sql`delete from sibboActions where createdAt < ${old}`);
});
