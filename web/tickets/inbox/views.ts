/** The inbox's views and the numbers that tell how much is in them. */
import type { TicketCounts } from '#shared/records/tickets.ts';
import { type TicketListView, VIEW_LABELS, type WhoseChoice } from '#shared/vocabulary/tickets.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';

/** One of the choices, or the membership id of a single person. */
export type Whose = WhoseChoice | (string & {});

/** Two of them list e-mails, not tickets. */
export type InboxView = TicketListView | 'sent' | 'scheduled';

/**
 * A type guard: past it the compiler takes the view for one of the ticket lists, with both e-mail
 * views ruled out.
 */
export const isTicketView = (view: InboxView): view is TicketListView =>
  view !== 'sent' && view !== 'scheduled';

/**
 * The type forbids an entry for 'all', but does not ask for the others: a view that is missing
 * here compiles all the same.
 */
export const INBOX_VIEWS: readonly { value: Exclude<InboxView, 'all'>; label: Word }[] = [
  { value: 'needs_reply', label: VIEW_LABELS.needs_reply },
  { value: 'waiting', label: VIEW_LABELS.waiting },
  { value: 'sent', label: wordKey('Sent') },
  { value: 'done', label: VIEW_LABELS.done },
  { value: 'automatic', label: VIEW_LABELS.automatic },
  { value: 'spam', label: VIEW_LABELS.spam },
  { value: 'drafts', label: VIEW_LABELS.drafts },
  { value: 'scheduled', label: wordKey('Scheduled') },
  { value: 'snoozed', label: VIEW_LABELS.snoozed },
  { value: 'deleted', label: VIEW_LABELS.deleted },
];

/** One's own e-mails that no ticket has yet. */
type OwnEmails = { drafts: number; scheduled: number };

/** The number beside a view's name; undefined where none is told. */
export function viewCount(
  view: InboxView,
  whose: Whose,
  counts: TicketCounts | undefined,
  own: OwnEmails = { drafts: 0, scheduled: 0 },
): number | undefined {
  // Zero becomes undefined, so that no 0 stands beside the name. One's own e-mails need neither
  // the ticket counts nor a choice of whose, so this comes before both are asked.
  if (view === 'scheduled') return own.scheduled || undefined;
  // Drafts on tickets are added for 'all' alone: with 2 on tickets and 1 of one's own, 'all' gives
  // 3 and 'me' gives 1. The sum is made before the `||`, so undefined comes only when the whole of
  // it is 0.
  if (view === 'drafts') return (whose === 'all' ? (counts?.drafts ?? 0) : 0) + own.drafts || undefined;
  if (!counts) return undefined;
  if (view === 'needs_reply') {
    // A membership id matches none of these keys and so gives undefined, as does a count that is
    // null. A 0 is kept here, unlike that of drafts.
    const byWhose: Record<string, number | null> = {
      me: counts.mine,
      none: counts.unassigned,
      all: counts.needs_reply,
      people: counts.chosen,
    };
    return byWhose[whose] ?? undefined;
  }
  // The others are counted for everybody together only.
  if (whose !== 'all' || view === 'done' || view === 'sent' || view === 'all') return undefined;
  // The `||` belongs to the last branch alone: 0 waiting is told as 0, while 0 in spam, for one,
  // gives undefined.
  return view === 'waiting' ? counts.waiting : counts[view] || undefined;
}

/** What the inbox says under its name. */
export function inboxCountsLine({ mine, unassigned, needs_reply: n }: TicketCounts, whose: Whose): string {
  // One's own count comes first, then what nobody has: 2 and 1 give “2 need your reply. 1 is not
  // given to anyone yet.”
  if (whose === 'me') {
    const own = mine === 0 ? translate('Nothing needs your reply.') : needYourReply(mine);
    return unassigned > 0 ? `${own} ${notGivenYet(unassigned)}` : own;
  }
  if (n === 0) return translate('Nothing needs a reply. Nice.');
  // A single one has sentences of its own, since the verb changes and a share of one needs no
  // number.
  if (n === 1) {
    if (mine > 0) return translate('1 needs a reply, and it is yours.');
    if (unassigned > 0) return translate('1 needs a reply, not given to anyone yet.');
    return translate('1 needs a reply.');
  }
  const values = { n, mine, unassigned };
  // Having both must be asked first, or one of the two sentences below would be taken and leave
  // out the other number.
  if (mine > 0 && unassigned > 0) {
    return translate('{n} need a reply, {mine} of them yours, {unassigned} not given to anyone yet.', values);
  }
  if (mine > 0) return translate('{n} need a reply, {mine} of them yours.', values);
  if (unassigned > 0) return translate('{n} need a reply, {unassigned} not given to anyone yet.', values);
  return translate('{n} need a reply.', values);
}

const needYourReply = (n: number) =>
  n === 1 ? translate('1 needs your reply.') : translate('{n} need your reply.', { n });

const notGivenYet = (n: number) =>
  n === 1 ? translate('1 is not given to anyone yet.') : translate('{n} are not given to anyone yet.', { n });
