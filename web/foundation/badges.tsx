/** Badges of tickets, the same in every list, and the product's mark. */
import type { CategoryColour } from '#shared/vocabulary/categories.ts';
import { STATUS_LABELS, type TicketStatus } from '#shared/vocabulary/tickets.ts';
import { Badge, type Tint, type Tone } from './ui/badge.tsx';
import { translate } from './words.ts';

/**
 * As a `Record` over `TicketStatus` it must name each status: a new one does not compile until it
 * has a tone.
 */
const STATUS_TONES: Record<TicketStatus, Tone> = {
  needs_reply: 'warn',
  waiting: 'sky',
  done: 'good',
  spam: 'bad',
};

/** A normal priority is not worth a badge. */
export const PRIORITY_TONES = { low: 'sky', high: 'warn', urgent: 'bad' } as const;

/** Whom a ticket waits on, in words; `onYou`: the signed-in person. */
export type WaitingOn = { text: string; onYou: boolean };

type StatusBadgeProps = {
  status: TicketStatus;
  /**
   * Wins over all the others except the status `spam`.
   */
  automatic?: boolean;
  /**
   * Changes the words only, and only for the status `waiting` when no `waiting` text is given.
   */
  internal?: boolean;
  /**
   * Replaces the words and the tone of the status; null or missing leaves both to the status.
   */
  waiting?: WaitingOn | null;
  quiet?: boolean;
};

export function StatusBadge({ status, automatic, internal, waiting, quiet }: StatusBadgeProps) {
  if (automatic && status !== 'spam') {
    return (
      <Badge tone="lilac" quiet={quiet}>
        {translate('Automatic')}
      </Badge>
    );
  }
  // A ticket with `needs_reply` that waits on somebody else is therefore `sky`, not `warn`: whom
  // it waits on counts more than its status.
  const tone = waiting ? (waiting.onYou ? 'warn' : 'sky') : STATUS_TONES[status];
  return (
    <Badge tone={tone} dot quiet={quiet}>
      {waiting?.text ??
        (internal && status === 'waiting'
          ? translate('Waiting on team member')
          : translate(STATUS_LABELS[status]))}
    </Badge>
  );
}

/**
 * Green and teal share `mint`, so the tint alone does not tell categories apart; the name beside
 * it does.
 */
const CATEGORY_TINTS: Record<CategoryColour, Tint> = {
  plum: 'lilac',
  blue: 'sky',
  green: 'mint',
  amber: 'lemon',
  red: 'rose',
  teal: 'mint',
  grey: 'peach',
};

export const CategoryBadge = ({ name, color }: { name: string; color: CategoryColour }) => (
  <Badge tone={CATEGORY_TINTS[color]} dot quiet>
    {name}
  </Badge>
);

/**
 * The empty `alt` makes screen readers skip the picture, so a name that they should read has to
 * stand beside it.
 */
export const ProductMark = ({ className }: { className?: string }) => (
  <img className={className} src="/brand/varno-logo-light.svg" alt="" />
);
