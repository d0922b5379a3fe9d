/**
 * The short replies that people often send in team chat. They are counted each night, without names in them, and only the
 * person sees their own.
 */

import { randomUUID } from 'node:crypto';
import { fromNow, now, nowInMs } from '#server/core/clock.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import { dueJob, schedule, scheduleIn } from '#server/core/jobs.ts';
import { firstNameOf } from '#server/domains/people/public/members.ts';
import { isQimoDoing } from '#server/domains/qimo/public/access.ts';
import type { ChatGif } from '#shared/records/chat.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { isCallNotice, normaliseReplyText } from '#shared/vocabulary/quick-replies.ts';
import { isRude } from './rude-words.ts';

/**
 * Counting relies on the unique pair of person and `plain`: the second use of a reply meets the
 * first one's row and adds to it. A GIF has an empty text, and its id stands in `plain`.
 */
export const usualReplyTables = {
  'the replies that people often send': `
  create table usualReplies (
    id text primary key,
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    plain text not null,                      -- as it is compared
    text text not null,                       -- empty for a GIF
    gif text,                                 -- as JSON
    uses integer not null,
    toQuestions integer not null,             -- how many of them answered a question
    lastAt text not null,
    saveAnsweredAt text,                      -- whether to save it was asked once
    unique (membershipId, plain)
  ) strict, without rowid;`,
};

export type UsualReply = {
  id: string;
  text: string;
  gif: string | null;
  uses: number;
  toQuestions: number;
  saveAnsweredAt: string | null;
};

/** Once or twice is a whim. */
const USUAL_FROM = 3;

/**
 * The most used come first, and toSave relies on that order. Replies with fewer than three uses
 * stay in the table and may still get there.
 */
export const usualRepliesOf = (membershipId: string): UsualReply[] =>
  all<UsualReply>(
    sql`select id, text, gif, uses, toQuestions, saveAnsweredAt from usualReplies
        where membershipId = ${membershipId} and uses >= ${USUAL_FROM} order by uses desc, lastAt desc limit 30`,
  );

/** So few at a time that nobody waits for it. */
const STEP = 100;
/**
 * Pause between two steps of one night, in which other writes get their turn.
 */
const REST_MS = 100;
const LONGEST = 120;
/**
 * A reply not used for this long is deleted, however often it was sent before. The shorter time
 * below is for those used a single time.
 */
const KEPT_DAYS = 90;
const SEEN_ONCE_DAYS = 14;
/** The hour of the server's clock at which most people are asleep. */
const NIGHT = 3;
/** On the first night, so many messages count. */
const FIRST_NIGHT = 20_000;

/** `from`: the last message that was counted. */
const countNext = dueJob('count-usual-replies', ({ from }: { from: number }) => {
  const counted = countReplies(from);
  // Any progress means that there may be more, so the next step follows shortly. With 250 new
  // messages the steps take 100, 100 and 50, and the fourth finds nothing and goes on to the
  // clearing below.
  if (counted > from) {
    scheduleIn(countNext, REST_MS, { from: counted });
    return;
  }
  run(
    sql`delete from usualReplies
        where lastAt < ${fromNow(-KEPT_DAYS * DAY_MS)} or (uses = 1 and lastAt < ${fromNow(-SEEN_ONCE_DAYS * DAY_MS)})`,
  );
  // The place reached is handed to the next night, so no message is counted twice or left out.
  schedule(countNext, nextNight(), { from });
});

export function beginCounting(): void {
  // A waiting job knows how far it has counted. Scheduling another one would count messages again.
  if (get(sql`select 1 from jobs where job = ${countNext.name}`)) return;
  const { newest } = get<{ newest: number | null }>(sql`select max(rowKey) as newest from messages`) ?? {};
  // With 50,000 as the newest key, counting begins after 30,000. With fewer than 20,000, or no
  // messages at all, it begins at 0.
  write(() => schedule(countNext, now(), { from: Math.max(0, (newest ?? 0) - FIRST_NIGHT) }));
}

function nextNight(): string {
  const night = new Date(nowInMs());
  night.setHours(NIGHT, 0, 0, 0);
  // At one in the morning it is still today at three. At three sharp it is already tomorrow, so
  // the job does not follow directly on itself. Adding a day this way also gets past the end of a
  // month.
  if (night.getTime() <= nowInMs()) night.setDate(night.getDate() + 1);
  return night.toISOString();
}

type Sent = {
  rowKey: number;
  organizationId: string;
  authorId: string | null;
  text: string;
  extras: string;
  at: string;
  answeredBy: string | null;
  answered: string | null;
};

/** Part of a write. Answers the last message that it looked at. */
export function countReplies(from: number): number {
  // Each message comes with the one just before it in the same conversation and thread. Messages
  // with none before them are kept by the left join, so the last key can move past them.
  const rows = all<Sent>(
    sql`select messages.rowKey, messages.organizationId, messages.authorId, messages.text, messages.extras,
          messages.at, before.authorId as answeredBy, before.text as answered
        from messages
          left join messages as before on before.rowKey = (select rowKey from messages as earlier
            where earlier.conversationId = messages.conversationId and earlier.parentId is messages.parentId
              and earlier.seq < messages.seq order by earlier.seq desc limit 1)
        where messages.rowKey > ${from} order by messages.rowKey limit ${STEP}`,
  );
  // Names and the switch are looked up once for each organization in a step, and not for every
  // message.
  const names = new Map<string, RegExp | null>();
  const isWanted = new Map<string, boolean>();
  for (const { organizationId, authorId, text, extras, at, answeredBy, answered } of rows) {
    // What nobody had said anything before is no reply.
    if (authorId === null || answeredBy === null || answeredBy === authorId || text.length > LONGEST)
      continue;
    if (!isWanted.has(organizationId)) {
      isWanted.set(organizationId, isQimoDoing(organizationId, 'quickReplies'));
      names.set(organizationId, namesIn(organizationId));
    }
    // What nobody wants suggested is not kept either.
    if (!isWanted.get(organizationId)) continue;
    const { gif } = JSON.parse(extras) as { gif?: ChatGif };
    const known = names.get(organizationId) ?? null;
    const reply = gif && text === '' ? '' : withoutNames(text, known);
    // The prefix keeps the id of a GIF apart from a text that happens to read the same.
    const plain = gif && text === '' ? `gif ${gif.id}` : normaliseReplyText(reply);
    // Names are checked again after withoutNames, which takes them off the start and the end only.
    // "Ask Ben first" still has one and is dropped.
    if (plain === '' || (!gif && (!isUsable(reply) || namesSomebody(reply, known)))) continue;
    const toQuestion = isQuestion(answered ?? '');
    // The condition is in the insert itself, so people who said no get no row. A second use in
    // reply to a question makes uses 2 and adds 1 to `toQuestions`. The latest wording replaces
    // the earlier one.
    run(
      sql`insert into usualReplies (id, membershipId, organizationId, plain, text, gif, uses, toQuestions, lastAt)
          select ${randomUUID()}, ${authorId}, ${organizationId}, ${plain}, ${reply},
            ${gif && text === '' ? JSON.stringify(gif) : null}, 1, ${toQuestion}, ${at}
          where not exists (select 1 from quickReplyPrefs where membershipId = ${authorId} and usual = 'no')
          on conflict do update set uses = uses + 1, toQuestions = toQuestions + excluded.toQuestions,
            text = excluded.text, lastAt = excluded.lastAt`,
    );
  }
  // The last key counts even if its message was skipped, otherwise a step full of skipped messages
  // would be repeated for ever. Without rows `from` comes back, which tells the job that it is
  // done.
  return rows.at(-1)?.rowKey ?? from;
}

/**
 * The mark must stand at the very end, though closing quotes, brackets and spaces may follow.
 * "Ready?" is a question, "Ready? Thanks." is not.
 */
export const isQuestion = (text: string): boolean => /[?？؟;]["'”’)\s]*$/u.test(text);

/** Numbers, links and people's names belong to one matter. */
const isUsable = (text: string): boolean =>
  !/\d{3}|@|:\/\/|\n|^\//.test(text) && !isCallNotice(text) && !isRude(text);

/** People are called by their first names, too. */
function namesIn(organizationId: string): RegExp | null {
  const people = all<{ name: string }>(
    sql`select displayName as name from members join users on users.id = userId
        where organizationId = ${organizationId} limit 500`,
  );
  // Longer names go first, because the expression takes the first one that matches. Single letters
  // are left out, and signs with a meaning in expressions are escaped.
  const names = people
    .flatMap(({ name }) => [name, firstNameOf(name)])
    .filter((name) => name.length > 1)
    .toSorted((one, other) => other.length - one.length)
    .map((name) => name.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'));
  // With no names the group would be empty and match everywhere, hence null. The brackets around
  // the names are needed because others build on this source.
  return names.length === 0 ? null : new RegExp(`(?:${names.join('|')})`, 'u');
}

/** What still names somebody is about one matter. "Will do" names nobody. */
export function namesSomebody(text: string, names: RegExp | null): boolean {
  if (!names) return false;
  // No letter may touch the name on either side, so "Ben" is not found in "Benefits".
  const found = new RegExp(`(?<!\\p{L})${names.source}(?!\\p{L})`, 'u').exec(text);
  // These names are also words that begin a sentence. Further on in the text, as in "Ask Will",
  // they still count as names.
  return found !== null && !(found.index === 0 && /^(?:Will|May|Mark)\s/.test(text));
}

/** "Thanks, Ben!" and "@Ben Marlow thanks!" are both "Thanks!". */
export function withoutNames(text: string, names: RegExp | null): string {
  if (!names) return text.trim();
  // Without an @ a name at the start needs a comma or colon after it. Otherwise "Will do" would
  // turn into "Do".
  const atStart = new RegExp(`^@${names.source}[,:]?\\s+|^${names.source}[,:]\\s+`, 'u');
  // Only the name goes, with the comma and space before it. The closing signs are looked at but
  // not taken, so "Thanks, Ben!" keeps its "!".
  const atEnd = new RegExp(`,?\\s+@?${names.source}(?=[\\s.!?…]*$)`, 'u');
  const rest = text.trim().replace(atStart, '').replace(atEnd, '');
  // "Ben, on it" leaves "on it", which gets its capital back here. An empty rest stays empty.
  return rest.charAt(0).toLocaleUpperCase() + rest.slice(1);
}
