/**
 * A check-in of true counts, for teams without an AI engine. Several people read it, so it is in English, with each sentence on a line
 * of its own, and pages translate it.
 */
import type { CheckinEngineInput } from '#shared/rules/qimo-reviews.ts';
import { fillPlaceholders, type Word, type WordValues, wordKey } from '#shared/words.ts';

/** What counts of the engine's answer. */
export type CheckinWords = {
  title: string;
  summary: string;
  moves: readonly { ref: string | null; kind: 'reply' | 'look' | 'task'; text: string }[];
};

/**
 * Only exactly 1 takes the singular, so 0 reads "0 emails began new tickets."
 */
const counted = (n: number, one: Word, several: Word, values?: WordValues): string =>
  fillPlaceholders(n === 1 ? one : several, { n, ...values });

/**
 * Builds the same kind of reply that the engine is asked for, so finishCheckin takes either. It
 * reads nothing but the record, so equal records give equal words.
 */
export function plainCheckin(record: CheckinEngineInput): CheckinWords {
  const { week, weekBefore, now, waitingLongest, goneQuiet } = record;
  // weekRecord sorts by the oldest last message, so the first has waited longest. With nobody
  // waiting it is undefined and its sentence drops out.
  const [longest] = waitingLongest;
  // Sentences that do not apply are false or undefined here and are filtered out before the rest
  // are joined by line breaks. The comparison has to follow the count of arrivals, because its
  // "That" refers to it.
  const sentences = [
    counted(week.arrived, wordKey('1 email began a new ticket.'), wordKey('{n} emails began new tickets.')),
    compared(week.arrived - weekBefore.arrived),
    counted(week.answered, wordKey('Your team sent 1 answer.'), wordKey('Your team sent {n} answers.')),
    counted(week.done, wordKey('Your team finished 1 ticket.'), wordKey('Your team finished {n} tickets.')),
    longest && longestText(longest),
    now.withNobody > 0 &&
      counted(
        now.withNobody,
        wordKey('1 ticket that needs a reply is with nobody.'),
        wordKey('{n} tickets that need a reply are with nobody.'),
      ),
    goneQuiet.length > 0 &&
      counted(goneQuiet.length, wordKey('1 customer went quiet.'), wordKey('{n} customers went quiet.')),
  ];
  const move = (kind: CheckinWords['moves'][number]['kind'], text: string, ref: string | null) => ({
    ref,
    kind,
    text,
    taskTitle: null,
  });
  // At most 3 replies, 2 looks and 1 task, which makes 6, the same limit that checkinTask gives
  // the engine. Their order is the order in which they are shown.
  return {
    title:
      now.needReply === 0
        ? wordKey('Nobody waits for your team')
        : counted(now.needReply, wordKey('1 ticket needs a reply'), wordKey('{n} tickets need a reply')),
    summary: sentences.filter(Boolean).join('\n'),
    moves: [
      ...waitingLongest.slice(0, 3).map((one) => move('reply', answerText(one), one.ref)),
      ...goneQuiet.slice(0, 2).map((one) => move('look', quietText(one), one.ref)),
      ...(now.withNobody > 0
        ? [move('task', wordKey('Give out the tickets that are with nobody.'), null)]
        : []),
    ],
  };
}

/**
 * The sign picks the sentence and the number is shown without it: 5 arrivals after 8 give -3, so
 * "That is 3 fewer than the week before."
 */
function compared(more: number): string {
  if (more === 0) return wordKey('That is as many as the week before.');
  return fillPlaceholders(
    more > 0
      ? wordKey('That is {n} more than the week before.')
      : wordKey('That is {n} fewer than the week before.'),
    { n: Math.abs(more) },
  );
}

type Waiting = CheckinEngineInput['waitingLongest'][number];

/**
 * `counted` knows just one and several, so the wording for 0 days is passed as the several form. 0
 * gives "since today", 1 the singular, and 4 gives "4 days".
 */
const longestText = (one: Waiting): string =>
  counted(
    one.days,
    wordKey('{who} has waited longest: 1 day.'),
    one.days === 0
      ? wordKey('{who} has waited longest, since today.')
      : wordKey('{who} has waited longest: {n} days.'),
    { who: whoIn(one) },
  );

const answerText = (one: Waiting): string =>
  counted(
    one.days,
    wordKey('Answer {who}, who has waited for 1 day.'),
    one.days === 0
      ? wordKey('Answer {who}, who has waited since today.')
      : wordKey('Answer {who}, who has waited for {n} days.'),
    { who: whoIn(one) },
  );

/**
 * Needs no wording for today, since weekRecord lists a customer as quiet after more than seven
 * days without a message.
 */
const quietText = (one: Waiting): string =>
  counted(
    one.days,
    wordKey('Quiet for 1 day: {who}. Is it over?'),
    wordKey('Quiet for {n} days: {who}. Is it over?'),
    { who: whoIn(one) },
  );

/**
 * A ticket without a customer name is called by its subject in quotation marks. Only null or
 * undefined falls back so.
 */
const whoIn = ({ customer, subject }: Pick<Waiting, 'customer' | 'subject'>): string =>
  customer ?? `“${subject}”`;
