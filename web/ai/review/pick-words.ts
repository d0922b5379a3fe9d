/** What the lists of tickets to tick say, by their kind. */
import type { DismissReview } from '#shared/rules/qimo-reviews.ts';
import { translate } from '#web/foundation/words.ts';
import { askTicketCount } from '../asks/phrases.ts';
import { messageCountText, ownerRecommendationCountText, type ReviewRow } from './review-rows.ts';

/**
 * Texts are functions and not strings, so they are translated when the list is drawn and not once
 * when the module loads.
 */
type PickWords = {
  button: (n: number) => string;
  /** What was done, to so many. */
  outcome: (n: number) => string;
  /**
   * Null leaves the paragraph below the list out.
   */
  note: () => string | null;
  /** As what the server knows a "no" to one of them. */
  dismissed: DismissReview['kind'];
};

/**
 * Both kinds with owners report in the same words. There is no full stop, as the notice adds one
 * to each outcome.
 */
const assigned = (n: number) => translate('{what} assigned', { what: askTicketCount(n) });

/**
 * The satisfies clause checks each entry against PickWords, while the keys stay exact, so PickKind
 * below grows with a new entry.
 */
export const pickListWords = {
  thanks: {
    button: (n) => translate('Mark {what} done', { what: askTicketCount(n) }),
    outcome: (n) => translate('{what} marked done', { what: askTicketCount(n) }),
    note: () =>
      translate(
        'Done keeps them, with their emails, in Done and in search. Halvo Varno has no separate Archive.',
      ),
    dismissed: 'no_action',
  },
  spam: {
    button: (n) => translate('Move {what} to spam', { what: messageCountText(n) }),
    outcome: (n) => translate('{what} moved to spam', { what: messageCountText(n) }),
    note: () => null,
    dismissed: 'spam',
  },
  owners: {
    button: (n) => translate('Apply {what}', { what: ownerRecommendationCountText(n) }),
    outcome: assigned,
    note: () =>
      translate(
        'This assigns these tickets only. Mail that comes later is routed by sorting rules or routing suggestions.',
      ),
    dismissed: 'owner',
  },
  owners_unclear: {
    button: (n) => translate('Assign {what}', { what: askTicketCount(n) }),
    outcome: assigned,
    note: () =>
      translate('Choose someone for each ticket you want to assign. This assigns these tickets only.'),
    dismissed: 'owner',
  },
} as const satisfies Record<string, PickWords>;

export type PickKind = keyof typeof pickListWords;

/**
 * Only own keys count, so a name inherited from Object.prototype does not pass as a kind.
 */
export const isPickKind = (kind: ReviewRow['kind']): kind is PickKind => Object.hasOwn(pickListWords, kind);
/**
 * A kind that assigns people must be added here too, or its rows offer no choice and its picks
 * carry no person.
 */
export const hasOwners = (kind: PickKind): boolean => kind === 'owners' || kind === 'owners_unclear';
