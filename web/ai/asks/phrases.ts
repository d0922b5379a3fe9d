/** What the steps of an option do, in words: before they run, and after. */
import type { AskOption, AskStep } from '#shared/records/qimo-asks.ts';
import { ASK_STEP_WORDS } from '#shared/vocabulary/qimo-asks.ts';
import { PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import { wordKey } from '#shared/words.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { translate, translateSaid, withinSentence } from '#web/foundation/words.ts';

export const askTicketCount = (n: number): string =>
  n === 1 ? translate('1 ticket') : translate('{n} tickets', { n });

/** Those that the server offers by itself are in English, others in the words of the person who asked. */
export const optionText = ({ label }: AskOption): string => translateSaid(label);

/**
 * Sharing the type of ASK_STEP_WORDS lets fill take either table, so both need the same keys, and
 * an action added there needs its past form here. A reply has no entry, because
 * bulkActionDonePhrase words it itself. In the unassign entry, {who} becomes a pronoun for the
 * tickets, not a person's name.
 */
const AFTER: typeof ASK_STEP_WORDS = {
  done: wordKey('Marked {them} done'),
  waiting: wordKey('Marked {them} waiting'),
  needs_reply: wordKey('Moved {them} to Needs reply'),
  spam: wordKey('Marked {them} as spam'),
  assign: wordKey('Gave {them} to {who}'),
  unassign: wordKey('Took {them} off whoever had {who}'),
  category: wordKey('Filed {them} under {category}'),
  priority: wordKey('Set {them} to {level} priority'),
  delete: wordKey('Deleted {them}'),
  snooze: wordKey('Snoozed {them} until {when}'),
  remind: wordKey('Set you a reminder about {them} {when}'),
};

/**
 * Without a count, the sentence has already named the tickets and the phrase only points back at
 * them; single then says whether that was one ticket or several.
 */
type Phrase = (step: AskStep, count?: number, single?: boolean) => string;

/**
 * Puts the details of one step into its sentence from the given table. Values the sentence has no
 * placeholder for are passed along regardless, which keeps one call enough for each action.
 */
function fill(
  phrases: typeof ASK_STEP_WORDS,
  step: AskStep,
  count: number | undefined,
  single: boolean,
): string {
  // The tables have no sentence for a reply, so it has to be ruled out before phrases[action] is
  // read. Both callers handle replies themselves and don't reach this.
  if (step.action === 'reply') return '';
  const { action, target, priority, until } = step;
  // A count of 1 matters for {who} even where {them} is a number: unassigning with count 1 gives
  // "Took 1 ticket off whoever had it", with count 3 "Took 3 tickets off whoever had them".
  const isOne = single || count === 1;
  const pronoun = single ? translate('it') : translate('them');
  const ofThem = isOne ? translate('it') : translate('them');
  return translate(phrases[action], {
    them: count === undefined ? pronoun : askTicketCount(count),
    who: action === 'unassign' ? ofThem : (target ?? translate('them')),
    category: target ?? translate('the category'),
    level: priority ? withinSentence(translate(PRIORITY_LABELS[priority])) : '',
    when: until ? formatDateTime(until) : translate('later'),
  });
}

/**
 * A reply is worded by how many drafts it makes: count 3 gives "Write 3 reply drafts", count 1 or
 * single gives "Write a reply draft", and neither gives "Write a reply draft on each". Other
 * actions go through fill.
 */
export const bulkActionPhrase: Phrase = (step, count, single = false) => {
  if (step.action !== 'reply') return fill(ASK_STEP_WORDS, step, count, single);
  if (count === undefined && !single) return translate('Write a reply draft on each');
  return count === undefined || count === 1
    ? translate('Write a reply draft')
    : translate('Write {n} reply drafts', { n: count });
};

export const bulkActionDonePhrase: Phrase = (step, count, single = false) => {
  if (step.action !== 'reply') return fill(AFTER, step, count, single);
  if (count === undefined && !single) return translate('Wrote a reply draft on each');
  return count === undefined || count === 1
    ? translate('Wrote a reply draft')
    : translate('Wrote {n} reply drafts', { n: count });
};

/**
 * Builds a describer for a whole list of steps from the phrase for one. Only the first step gets
 * the count; later ones get a pronoun, "it" when the count is 1. So marking 1 ticket done and
 * filing it reads "Marked 1 ticket done and filed it under Billing". No steps give an empty
 * string.
 */
const joined =
  (phrase: Phrase) =>
  (steps: readonly AskStep[], count: number): string =>
    steps
      .map((step, place) => {
        if (place === 0) return phrase(step, count);
        return withinSentence(phrase(step, undefined, count === 1));
      })
      .join(translate(' and '));

/** "Mark 3 tickets done and file them under Billing" */
export const describeOfferedSteps = joined(bulkActionPhrase);
export const describeDoneSteps = joined(bulkActionDonePhrase);

/**
 * A single group is described by its steps, several only by totals: groups of 3 and 2 tickets read
 * "Make 2 changes to 5 tickets". The counts are simply added, so a ticket that is in two groups
 * counts twice.
 */
export function describeAskOptions(groups: readonly { steps: readonly AskStep[]; count: number }[]): string {
  const [first] = groups;
  if (first && groups.length === 1) return describeOfferedSteps(first.steps, first.count);
  const tickets = groups.reduce((sum, { count }) => sum + count, 0);
  return translate('Make {count} changes to {what}', {
    count: groups.length,
    what: askTicketCount(tickets),
  });
}

export function alreadyDoneText({
  already: n,
  leftDone,
  steps,
}: Pick<AskOption, 'already' | 'leftDone' | 'steps'>): string {
  // Tickets left alone because they are done come before the wording about changes. With 4 matches
  // and leftDone 4, all are called done; with leftDone 1, the sentence covers both reasons and
  // gives no number.
  if (leftDone > 0) {
    if (n === 1) return translate('The one matching ticket is done, and was left alone.');
    return leftDone === n
      ? translate('All {n} matching tickets are done, and were left alone.', { n })
      : translate('The matching tickets are done, and were left alone, or have that already.');
  }
  if (n === 1) {
    return steps.length === 1
      ? translate('The one matching ticket already has that change. Nothing to change.')
      : translate('The one matching ticket already has these changes. Nothing to change.');
  }
  return steps.length === 1
    ? translate('All {n} matching tickets already have that change. Nothing to change.', { n })
    : translate('All {n} matching tickets already have these changes. Nothing to change.', { n });
}

/** What a draft should say, as it stands in a sentence. */
export function quoteInstruction(text: string): string {
  // Trimming first lets the test see the real last character. "Say yes" gets a full stop after the
  // closing quote, while "Is it there?" keeps its own mark and gets none.
  const words = text.trim();
  return translate('“{text}”', { text: words }) + (/[.!?…]$/.test(words) ? '' : '.');
}
