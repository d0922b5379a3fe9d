/** What is said of requests: on their cards, and a little differently in the record. */
import type { ApprovalRequest, ApprovalType } from '#shared/records/approvals.ts';
import {
  type ApprovalAmount,
  type ApprovalDates,
  type ApprovalEventKind,
  type ApprovalFieldKind,
  type ApprovalRule,
  type ApprovalState,
  type ApprovalTab,
  type ApproverAnswer,
  approvalStateLabels,
  approverAnswerLabels,
  BUILTIN_APPROVAL_TYPES,
  type FilledApprovalField,
  isBlank,
} from '#shared/vocabulary/approvals.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { atNoon, formatAmount, formatDate } from '#web/foundation/format.ts';
import type { Tone } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';

/**
 * As a Record over all states, this fails to compile when a state is added without an entry. A
 * state without a tone has to say `undefined` outright.
 */
export const approvalStateTones: Record<ApprovalState, Tone | undefined> = {
  waiting: 'sky',
  changes_asked: 'warn',
  dates_suggested: 'warn',
  approved: 'good',
  declined: 'bad',
  cancelled: undefined,
};

export const approvalEventLabels: Record<ApprovalEventKind, Word> = {
  asked: wordKey('Asked for approval'),
  approved: wordKey('Approved'),
  declined: wordKey('Declined'),
  changes_asked: wordKey('Asked for changes'),
  resent: wordKey('Sent again'),
  dates_suggested: wordKey('Suggested other dates'),
  suggestion_withdrawn: wordKey('Withdrew the suggested dates'),
  dates_accepted: wordKey('Accepted the new dates'),
  dates_kept: wordKey('Kept the dates'),
  cancelled: wordKey('Cancelled'),
};

export const approvalTabs: Record<ApprovalTab, Word> = {
  mine: wordKey('Waiting for me'),
  requests: wordKey('My requests'),
  all: wordKey('Everyone’s'),
};

/**
 * These are keys and not finished text: the fields editor passes them to translate as it renders,
 * so the wording is looked up then and not when the module loads.
 */
export const approvalFieldKinds: Record<ApprovalFieldKind, Word> = {
  text: wordKey('Short text'),
  long_text: wordKey('Long text'),
  amount: wordKey('Amount with currency'),
  date: wordKey('Date'),
  date_range: wordKey('Dates from and to'),
  number: wordKey('Number'),
  yes_no: wordKey('Yes or no'),
  choice: wordKey('Choice from a list'),
};

/**
 * The type editor shows title and text together as one radio choice, so the text has to explain
 * the rule by itself.
 */
export const approvalRuleTexts: Record<ApprovalRule, { title: Word; text: Word }> = {
  any: {
    title: wordKey('Any one of them is enough'),
    text: wordKey('The request is approved as soon as one approver says yes.'),
  },
  all: {
    title: wordKey('All of them must approve'),
    text: wordKey('Everyone asked answers; one no declines it.'),
  },
};

/** The organization's own types are called as somebody named them. */
export const approvalTypeName = ({ kind, name }: Pick<ApprovalType, 'kind' | 'name'>): string =>
  kind === 'custom' ? name : translate(BUILTIN_APPROVAL_TYPES[kind].name);

/** A question is answered with yes or no. */
export function answerText(answer: ApproverAnswer, { kind }: Pick<ApprovalType, 'kind'>): string {
  // Only these two answers are reworded for a question; any other falls through to the common
  // label.
  if (kind === 'question' && answer === 'approved') return translate('Yes');
  if (kind === 'question' && answer === 'declined') return translate('No');
  return translate(approverAnswerLabels[answer]);
}

/** How a request stands, with those for whom it waits. */
export function approvalStatusText({
  state,
  type,
  approvers,
}: Pick<ApprovalRequest, 'state' | 'type' | 'approvers'>): string {
  // Goes through answerText, so that a settled question reads Yes or No here as well.
  if (state === 'approved' || state === 'declined') return answerText(state, type);
  if (state === 'dates_suggested') return translate('Other dates suggested');
  if (state !== 'waiting') return translate(approvalStateLabels[state]);
  // Keeps the names of those who have not answered and have not left; the empty array drops
  // everybody else. With four of them, the first two are named and the text ends in 'and 2 more'.
  const [a, b, ...others] = approvers.flatMap(({ answer, hasLeft, person }) =>
    answer === null && !hasLeft ? person.name : [],
  );
  // Reached when a request still waits but everybody asked has either answered or left.
  if (a === undefined) return translate('Waiting');
  if (b === undefined) return translate('Waiting for {a}', { a });
  if (others.length === 0) return translate('Waiting for {a} and {b}', { a, b });
  return translate('Waiting for {a}, {b} and {n} more', { a, b, n: others.length });
}

export const formatApprovalDate = (day: string): string => formatDate(atNoon(day));

const fromToText = ({ from, to }: ApprovalDates) =>
  translate('{from} to {to}', { from: formatApprovalDate(from), to: formatApprovalDate(to) });

/**
 * Equal ends shrink to a single date. The record uses fromToText directly and so names both ends
 * even for one day.
 */
export const approvalDatesText = (dates: ApprovalDates): string =>
  dates.from === dates.to ? formatApprovalDate(dates.from) : fromToText(dates);

type Filled = Pick<FilledApprovalField, 'kind' | 'value'>;

/** On the card. */
export const approvalValueText = (field: Filled): string =>
  filledText(field, approvalDatesText) ?? translate('Not given');

/** In the record. */
export const approvalFieldText = (field: Filled): string =>
  filledText(field, fromToText) ?? translate('Not filled in');

/**
 * Shared by card and record, which differ in how they word a range and in what they say for a
 * missing value. The first comes in as `datesText`; for the second, null leaves the wording to the
 * caller. The casts rely on `kind` to tell the shape of `value`, so the two have to match.
 */
function filledText({ kind, value }: Filled, datesText: (dates: ApprovalDates) => string): string | null {
  // A `false` must not count as blank, or the 'No' of a yes-or-no field below could not be
  // reached.
  if (isBlank(value)) return null;
  if (kind === 'amount') {
    // An amount of 1250 is handed to the formatter as 12.5.
    const { amount, currency } = value as ApprovalAmount;
    // Hundredths, whatever coins the currency has.
    return formatAmount(amount / 100, currency);
  }
  if (kind === 'date') return formatApprovalDate(value as string);
  if (kind === 'date_range') return datesText(value as ApprovalDates);
  if (kind === 'yes_no') return value ? translate('Yes') : translate('No');
  // Text, numbers and choices end up here. An object under one of these kinds counts as missing,
  // since String would turn it into '[object Object]'.
  return typeof value === 'object' ? null : String(value);
}
