/** What happens to which tickets, in the language of whoever reads it. The AI engine says it itself. */
import type { Member } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { type Say, wordsIn } from '#server/core/words.ts';
import { languageOf } from '#server/domains/people/public/language.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type { Language } from '#shared/languages.ts';
import type { AskOption, AskStep } from '#shared/records/qimo-asks.ts';
import { shorten } from '#shared/texts/shorten.ts';
import { ASK_STEP_WORDS } from '#shared/vocabulary/qimo-asks.ts';
import { PRIORITY_LABELS, VIEW_LABELS } from '#shared/vocabulary/tickets.ts';
import { labelWithin, type Word, wordKey } from '#shared/words.ts';

/**
 * Carries all that wording needs, so that once it is made the texts are built without waiting.
 */
type Teller = { say: Say; language: Language; zone: string; organizationId: string };

/**
 * The language comes from the reader's membership, while the time zone is the caller's choice.
 * `organizationId` later limits which names can be looked up.
 */
export async function tellerFor(
  { membershipId, organizationId }: Pick<Member, 'membershipId' | 'organizationId'>,
  zone: string,
): Promise<Teller> {
  const language = languageOf(membershipId);
  return { say: await wordsIn(language), language, zone, organizationId };
}

/**
 * There is no year in it, and the time zone is added where a moment is written.
 */
const MOMENT = {
  weekday: 'short',
  day: 'numeric',
  month: 'short',
  hour: 'numeric',
  minute: '2-digit',
} as const;

/**
 * `them` is the phrase for the tickets, already translated, such as "tickets" in a first step and
 * "them" in a later one.
 */
function stepText({ say, language, zone }: Teller, step: AskStep, them: string): string {
  const { action, target, priority, until } = step;
  if (action === 'reply') return say(wordKey('Write a reply draft on each'));
  // Every placeholder gets a value whatever the action is, with a fallback where the step has no
  // target, priority or time.
  return say(ASK_STEP_WORDS[action], {
    them,
    who: target ?? say(wordKey('them')),
    category: target ?? '',
    level: priority ? labelWithin(say(PRIORITY_LABELS[priority]), language) : '',
    when: until
      ? new Date(until).toLocaleString(language, { ...MOMENT, timeZone: zone })
      : say(wordKey('later')),
  });
}

/** "Mark tickets done and give them to Ben". `first`: what the first step names, `then`: the others. */
export const stepsText = (teller: Teller, steps: readonly AskStep[], first: Word, then: Word): string =>
  steps
    .map((step, place) =>
      place === 0
        ? stepText(teller, step, teller.say(first))
        : labelWithin(stepText(teller, step, teller.say(then)), teller.language),
    )
    .join(teller.say(wordKey(' and ')));

/**
 * Applies to the whole joined text, so the parts at the end are the first to go.
 */
const MOST_LETTERS = 120;

/** "Mark tickets done · “Lakeside” · Needs reply". `isThese`: the talk has been about them. */
export function optionText(
  teller: Teller,
  { steps, match }: Pick<AskOption, 'steps' | 'match'>,
  isThese: boolean,
): string {
  const { say, organizationId } = teller;
  const { words, view, assignee, categoryId, mailboxId, priority, olderThanDays: old, newerThanDays } = match;
  const which = isThese ? wordKey('these tickets') : wordKey('tickets');
  const found = isThese ? wordKey('These tickets') : wordKey('Tickets');
  // Parts that do not apply come out as false, null, undefined or empty and are filtered out
  // before joining. An `olderThanDays` of 1 has its own singular wording, 3 gives "Older than 3
  // days", and 0 or null gives nothing. A `newerThanDays` of 1 reads "From today" because matching
  // starts it at the beginning of the current day.
  const parts = [
    steps.length > 0 ? stepsText(teller, steps, which, wordKey('them')) : say(found),
    words && say(wordKey('“{text}”'), { text: words }),
    view !== 'all' && say(VIEW_LABELS[view]),
    assignee && ownerText(teller, assignee),
    nameIn(sql`categories`, organizationId, categoryId),
    nameIn(sql`mailboxes`, organizationId, mailboxId),
    priority && say(wordKey('Priority: {level}'), { level: say(PRIORITY_LABELS[priority]) }),
    old === 1 && say(wordKey('Older than 1 day')),
    old !== null && old > 1 && say(wordKey('Older than {n} days'), { n: old }),
    newerThanDays === 1 && say(wordKey('From today')),
    newerThanDays !== null &&
      newerThanDays > 1 &&
      say(wordKey('From the last {n} days'), { n: newerThanDays }),
  ];
  return shorten(parts.filter(Boolean).join(' · '), MOST_LETTERS);
}

/**
 * `none` and `me` are fixed words and need no look-up. Anything else is taken as a membership id
 * and must belong to the teller's organization; otherwise the result is undefined and the part
 * disappears.
 */
function ownerText({ say, organizationId }: Teller, assignee: string): string | undefined {
  if (assignee === 'none') return say(wordKey('Nobody on it'));
  if (assignee === 'me') return say(wordKey('With you'));
  const person = get<{ name: string }>(
    sql`select ${memberName(sql`memberships.id`)} as name from memberships
        where id = ${assignee} and organizationId = ${organizationId}`,
  );
  return person && say(wordKey('With {name}'), person);
}

/**
 * The table comes as an SQL fragment because a bound parameter cannot stand for a table name. A
 * null `id` needs no check of its own: `id = null` is not true for any row, so the result is
 * undefined.
 */
const nameIn = (
  table: ReturnType<typeof sql>,
  organizationId: string,
  id: string | null,
): string | undefined =>
  get<{ name: string }>(
    sql`select name from ${table} where id = ${id} and organizationId = ${organizationId}`,
  )?.name;
