/** A suggested set-up, put into sentences. */
import type { SetupApplied, SetupRule } from '#shared/records/qimo-setup.ts';
import type { VavadoHours } from '#shared/records/settings.ts';
import { SETUP_APPLIED_KINDS, SETUP_APPLIED_LABELS } from '#shared/vocabulary/qimo-setup.ts';
import type { RuleConditionOp, RuleField } from '#shared/vocabulary/sorting-rules.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { listText, weekdayText } from '#web/foundation/format.ts';
import { translate, withCommas } from '#web/foundation/words.ts';

/**
 * Typed as a `Record` over `RuleField`, so a new field does not compile until it has words here.
 * The entries are keys; `ruleSentence` turns them into the reader's language with `translate`.
 */
const conditionFieldWords: Record<RuleField, Word> = {
  from: wordKey('the sender’s address'),
  subject: wordKey('the subject'),
  body: wordKey('the message'),
  subject_or_body: wordKey('the subject or message'),
  mailbox: wordKey('the mailbox'),
};
const conditionOpWords: Record<RuleConditionOp, Word> = {
  contains: wordKey('contains'),
  ends_with: wordKey('ends with'),
  has_any_word: wordKey('has any of the words'),
  is: wordKey('is'),
};
const priorityWords: Record<Priority, Word> = {
  low: wordKey('low'),
  normal: wordKey('normal'),
  high: wordKey('high'),
  urgent: wordKey('urgent'),
};

/**
 * Builds one sentence from the rule's conditions and actions. Each part is translated by itself
 * and then set into the frame "When …, …", so the parts have to read as fragments, without a
 * capital or full stop of their own.
 */
export function ruleSentence(rule: Omit<SetupRule, 'id' | 'include' | 'why' | 'name'>): string {
  const { runsOn, conditions, category, priority, askKettoAi, status } = rule;
  // A part that does not apply leaves a value such as `false` behind, and the filter keeps only
  // strings. With `status: 'done'` and a priority of `high`, two phrases remain: the priority
  // first, then "mark it done".
  const actions = [
    category && translate('put it in “{category}”', { category }),
    priority && translate('make it {priority} priority', { priority: translate(priorityWords[priority]) }),
    askKettoAi && translate('let Halvo Qimo file it'),
    status === 'done' && translate('mark it done'),
    status === 'spam' && translate('mark it as spam'),
  ].filter((action) => typeof action === 'string');
  return translate('When {trigger} and {when}, {action}.', {
    trigger:
      runsOn === 'every_customer_email' ? translate('a customer emails') : translate('a new email arrives'),
    when: listText(
      conditions.map(({ field, op, value }) =>
        translate('{field} {op} “{value}”', {
          field: translate(conditionFieldWords[field]),
          op: translate(conditionOpWords[op]),
          value,
        }),
      ),
    ),
    action: listText(actions),
  });
}

/** "Mon to Fri, 09:00 to 17:00" */
export function hoursText({ days, start, end }: VavadoHours): string {
  // `toSorted` returns a copy, so the days in the caller's settings keep their order.
  const sorted = days.toSorted((one, other) => one - other);
  // Without days, both ends become 0, but `isRow` is then false and neither is shown.
  const [first = 0] = sorted;
  const last = sorted.at(-1) ?? first;
  // Distinct days form a row when the span equals their number less one. Days 1 to 5 give 5 - 1 =
  // 4 and 5 - 1 = 4, so they read as "first to last"; 1, 3, 5 give 4 against 2 and are listed. Two
  // days are listed even when adjacent.
  const isRow = sorted.length > 2 && last - first === sorted.length - 1;
  const named = isRow
    ? translate('{first} to {last}', { first: weekdayText(first), last: weekdayText(last) })
    : withCommas(sorted.map(weekdayText));
  return translate('{days}, {start} to {end}', { days: named, start, end });
}

export function appliedText({ added }: SetupApplied): string {
  // The order comes from `SETUP_APPLIED_KINDS`, not from `added`. A kind that is absent or zero
  // yields an empty array, which `flatMap` drops; an empty list leads to the "Nothing new"
  // sentence below.
  const list = SETUP_APPLIED_KINDS.flatMap((kind) => {
    const count = added[kind] ?? 0;
    const { one, several } = SETUP_APPLIED_LABELS[kind];
    return count > 0 ? `${count} ${translate(count === 1 ? one : several)}` : [];
  });
  return list.length > 0
    ? translate('Added {list}.', { list: withCommas(list) })
    : translate('Nothing new to add: Halvo Varno already has all of it.');
}
