/** The kinds of work that wait, in words, and the rows that the review makes of them. */
import type { CheckinMove, QimoReview, ReviewGroup } from '#shared/records/qimo-reviews.ts';
import { REVIEW_KIND_VIEWS, type ReviewKind, type ReviewView } from '#shared/vocabulary/qimo-reviews.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { agoText, shortDateTime } from '#web/foundation/format.ts';
import { translate, withCommas, withDots } from '#web/foundation/words.ts';

/** Two kinds come from elsewhere: habits that could be rules, and the moves of the weekly check-in. */
type RowKind = ReviewKind | 'routing' | 'checkin';

/**
 * What the list and the panel need to know of one kind. The count is what arrived, so with more
 * set it is a lower bound.
 */
export type ReviewRow = {
  kind: RowKind;
  view: ReviewView;
  count: number;
  /** There are more than that. */
  more: boolean;
  /**
   * Null for routing and checkin, which are counted from the offers and moves and have no items
   * here. Code that reads items has to allow for that.
   */
  group: ReviewGroup | null;
};

/**
 * The three headings in order, each with the sentence for when it has no rows. The words are keys
 * here and still have to go through translate.
 */
export const reviewViews: readonly { view: ReviewView; label: Word; empty: Word }[] = [
  {
    view: 'ready',
    label: wordKey('Ready to review'),
    empty: wordKey(
      'Nothing prepared right now. Halvo Qimo adds drafts and suggestions here as mail comes in.',
    ),
  },
  { view: 'decide', label: wordKey('Needs a decision'), empty: wordKey('Nothing needs a decision.') },
  { view: 'watch', label: wordKey('Watching'), empty: wordKey('Nothing is waiting.') },
];

/**
 * one is a whole phrase for exactly one, while several carries the {n} that rowTitle fills,
 * possibly with "100+".
 */
type Kind = { one: Word; several: Word; reason: Word; action: Word };

/** In the order in which they are listed. */
const reviewKinds: Record<RowKind, Kind> = {
  drafts: {
    one: wordKey('1 reply prepared'),
    several: wordKey('{n} replies prepared'),
    reason: wordKey('Halvo Qimo drafted answers to customer emails. Nothing is sent until you send it.'),
    action: wordKey('Review drafts'),
  },
  owners: {
    one: wordKey('1 owner recommendation'),
    several: wordKey('{n} owner recommendations'),
    reason: wordKey('Each goes to whoever answered that sender before.'),
    action: wordKey('Review assignments'),
  },
  thanks: {
    one: wordKey('1 message looks finished'),
    several: wordKey('{n} messages look finished'),
    reason: wordKey('Short thank-yous after your reply, with no question.'),
    action: wordKey('Review messages'),
  },
  spam: {
    one: wordKey('1 message looks like spam'),
    several: wordKey('{n} messages look like spam'),
    reason: wordKey('From senders your team marked as spam before.'),
    action: wordKey('Review spam'),
  },
  routing: {
    one: wordKey('1 routing suggestion'),
    several: wordKey('{n} routing suggestions'),
    reason: wordKey('Habits Halvo Qimo noticed. Yes makes a sorting rule for future mail.'),
    action: wordKey('Review rules'),
  },
  drafts_check: {
    one: wordKey('1 draft needs a person'),
    several: wordKey('{n} drafts need a person'),
    reason: wordKey('Halvo Qimo is unsure, or the customer wrote again.'),
    action: wordKey('Review drafts'),
  },
  owners_unclear: {
    one: wordKey('1 ticket has no clear owner'),
    several: wordKey('{n} tickets have no clear owner'),
    reason: wordKey('Several people answered these senders before.'),
    action: wordKey('Choose owners'),
  },
  checkin: {
    one: wordKey('1 suggestion from the weekly check-in'),
    several: wordKey('{n} suggestions from the weekly check-in'),
    reason: wordKey('Next moves Halvo Qimo suggested for the team.'),
    action: wordKey('Review suggestions'),
  },
  waiting_customer: {
    one: wordKey('1 ticket waits for customers'),
    several: wordKey('{n} tickets wait for customers'),
    reason: wordKey('Oldest first.'),
    action: wordKey('Review waiting'),
  },
  waiting_member: {
    one: wordKey('1 ticket waits for teammates'),
    several: wordKey('{n} tickets wait for teammates'),
    reason: wordKey('Internal tickets someone still has to answer.'),
    action: wordKey('Review waiting'),
  },
  reminders: {
    one: wordKey('1 reminder you set'),
    several: wordKey('{n} reminders you set'),
    reason: wordKey('Follow-ups you promised yourself.'),
    action: wordKey('Review reminders'),
  },
  snoozed: {
    one: wordKey('1 ticket snoozed'),
    several: wordKey('{n} tickets snoozed'),
    reason: wordKey('They come back by themselves, or when the customer writes.'),
    action: wordKey('Review snoozed'),
  },
};
/**
 * Object.keys returns string keys like these in the order they were written, so moving an entry in
 * reviewKinds moves its row in the list.
 */
const KIND_ORDER = Object.keys(reviewKinds);

/** A number of which there may be more: "100+". */
export const countOf = ({ count, more }: Pick<ReviewRow, 'count' | 'more'>): string =>
  more ? `${count}+` : String(count);

/**
 * The singular needs an exact 1. A count of 1 with more becomes "1+" and takes the plural, as does
 * 0: "0 replies prepared".
 */
export function rowTitle({ kind, count, more }: Pick<ReviewRow, 'kind' | 'count' | 'more'>): string {
  const { one, several } = reviewKinds[kind];
  return count === 1 && !more ? translate(one) : translate(several, { n: countOf({ count, more }) });
}

export const rowAction = ({ kind }: Pick<ReviewRow, 'kind'>): string => translate(reviewKinds[kind].action);

/**
 * Makes one row for each known group, adds the two kinds counted elsewhere and sorts the lot. A
 * review that is still undefined gives no group rows, but offers and moves show all the same.
 */
export function buildReviewRows(
  review: Pick<QimoReview, 'groups'> | undefined,
  offers: number,
  moves: number,
): ReviewRow[] {
  // A newer server may know kinds that this page does not.
  const groups = (review?.groups ?? []).filter(({ kind }) => Object.hasOwn(REVIEW_KIND_VIEWS, kind));
  // Empty groups keep their row with a count of 0; whoever wants them hidden has to filter
  // afterwards. The lookup by kind relies on the filter above, since an unknown kind would have no
  // view.
  const rows: ReviewRow[] = groups.map((group) => ({
    kind: group.kind,
    view: REVIEW_KIND_VIEWS[group.kind],
    count: group.items.length,
    more: group.more,
    group,
  }));
  // Unlike the groups, these two get a row only when there is something in them. Their counts are
  // complete, so more is false.
  if (offers > 0) rows.push({ kind: 'routing', view: 'ready', count: offers, more: false, group: null });
  if (moves > 0) rows.push({ kind: 'checkin', view: 'decide', count: moves, more: false, group: null });
  // Sorting by position puts routing and checkin among the groups although they were pushed last.
  // Rows of the same kind would keep the order in which they came.
  return rows.toSorted((one, other) => KIND_ORDER.indexOf(one.kind) - KIND_ORDER.indexOf(other.kind));
}

/**
 * Starts from the fixed reason of the kind and makes it more exact where the items allow it: a
 * time for waiting, snoozed and reminder rows, a number of unticked items for thanks and spam.
 */
export function reviewRowReason({ kind, group }: Pick<ReviewRow, 'kind' | 'group'>): string {
  const reason = translate(reviewKinds[kind].reason);
  const [first] = group?.items ?? [];
  // Without a first item there is no time to name and nothing to count, so routing, checkin and
  // empty groups keep the general sentence.
  if (!group || !first) return reason;
  // Reads the first item alone, so "Longest since" holds as long as the items come oldest first.
  if (kind === 'waiting_customer') {
    return translate('Longest since {time}.', { time: agoText(first.ticket.lastMessageAt) });
  }
  // Again the first item stands for the next one due. If it has no time, the row falls through to
  // its general reason.
  if ((kind === 'snoozed' || kind === 'reminders') && first.at) {
    return translate('Next {time}.', { time: shortDateTime(first.at) });
  }
  // Counts among the items that arrived, even when there are more. Two uncertain spam items add "2
  // left unticked for you to check."; for owners the same flag adds nothing, because only thanks
  // and spam get the sentence.
  const unsure = group.items.filter(({ uncertain }) => uncertain).length;
  if ((kind !== 'thanks' && kind !== 'spam') || unsure === 0) return reason;
  return `${reason} ${translate('{n} left unticked for you to check.', { n: unsure })}`;
}

type ReviewCounts = Record<ReviewView, { count: number; more: boolean }>;

/**
 * Adds up the rows of each view. One row with more is enough to make the whole sum open-ended:
 * 100+ and 1 give a count of 101 with more set, shown as "101+".
 */
export function countRows(rows: readonly ReviewRow[]): ReviewCounts {
  const sum = (view: ReviewView) => {
    const its = rows.filter((row) => row.view === view);
    return { count: its.reduce((all, { count }) => all + count, 0), more: its.some(({ more }) => more) };
  };
  return { ready: sum('ready'), decide: sum('decide'), watch: sum('watch') };
}

const decideText = (counted: ReviewCounts['decide']) =>
  counted.count === 1
    ? translate('1 needs a decision')
    : translate('{n} need a decision', { n: countOf(counted) });

/**
 * A view with a count of 0 gives false and is filtered out. With all three gone the joined text is
 * empty, and the fallback takes its place.
 */
export function countsText({ ready, decide, watch }: ReviewCounts): string {
  const parts = [
    ready.count > 0 && translate('{n} ready to review', { n: countOf(ready) }),
    decide.count > 0 && decideText(decide),
    watch.count > 0 && translate('{n} watching', { n: countOf(watch) }),
  ].filter(Boolean);
  return withDots(parts) || translate('Nothing to review');
}

/** Of what is with one person. Empty where nothing waits for them. */
export function stripText(urgent: number, { ready, decide }: ReviewCounts): string {
  // Watching is left out, since those tickets wait for somebody else or for their time. Urgent
  // comes first and is a plain number without a plus. With 1 urgent, 101+ ready and 3 to decide
  // this reads "1 needs attention now, 101+ ready to review, 3 need a decision".
  return withCommas([
    urgent === 1 && translate('1 needs attention now'),
    urgent > 1 && translate('{n} need attention now', { n: urgent }),
    ready.count > 0 && translate('{n} ready to review', { n: countOf(ready) }),
    decide.count > 0 && decideText(decide),
  ]);
}

export const isOpenMove = ({ state }: CheckinMove): boolean => state === 'open';

// Phrases that count, for sentences around them.
export const messageCountText = (n: number): string =>
  n === 1 ? translate('1 message') : translate('{n} messages', { n });
export const ownerRecommendationCountText = (n: number): string =>
  n === 1 ? translate('1 owner recommendation') : translate('{n} owner recommendations', { n });
export const emailCountText = (n: number): string =>
  n === 1 ? translate('1 email') : translate('{n} emails', { n });
