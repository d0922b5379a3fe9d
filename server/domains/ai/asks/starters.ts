/** Suggestions to begin with: what there is to do just now. */
import type { Member } from '#server/core/accounts.ts';
import { nowInMs } from '#server/core/clock.ts';
import { dayAt, daysAfter, momentOf } from '#server/core/days.ts';
import { zoneFor } from '#server/domains/settings/public/vavado-settings.ts';
import type { AskOption, AskStep } from '#shared/records/qimo-asks.ts';
import type { AskMatchRequest } from '#shared/rules/qimo-asks.ts';
import { ASK_STARTERS, type AskAction } from '#shared/vocabulary/qimo-asks.ts';
import { ALL_TICKETS } from '../public/ask-record.ts';
import { countFor } from './matching.ts';

/**
 * Offers up to four ready-made options, either for the one ticket that the talk is about or for
 * the member's whole inbox. Fixed ideas are written in order of preference, completed with default
 * conditions and counted by `countFor`. Those that fit no ticket are left out.
 */
type Idea = { label: string; steps: AskStep[]; match: Partial<AskMatchRequest> };

/**
 * Fills every field with null, so that an idea names only what its action needs. `change` comes
 * last and therefore wins.
 */
const step = (action: AskAction, change: Partial<AskStep> = {}): AskStep => ({
  action,
  assigneeId: null,
  categoryId: null,
  priority: null,
  until: null,
  words: null,
  target: null,
  ...change,
});

const MOST_STARTERS = 4;

/** `ticketId`: where the talk is about one ticket. */
export function startersFor(
  member: Member,
  ticketId: string | null | undefined,
  zone: string | null | undefined,
): AskOption[] {
  // `target` is the name that is shown for the step, while `assigneeId` is what it acts on.
  const toMe = step('assign', { assigneeId: member.membershipId, target: 'you' });
  const only = { ticketIds: ticketId ? [ticketId] : [] };
  const ideas: Idea[] = ticketId
    ? [
        { label: ASK_STARTERS.draft, steps: [step('reply')], match: only },
        { label: ASK_STARTERS.done, steps: [step('done')], match: only },
        {
          label: ASK_STARTERS.snooze,
          steps: [step('snooze', { until: tomorrow(member, zone) })],
          match: only,
        },
        { label: ASK_STARTERS.toMe, steps: [toMe], match: only },
      ]
    : [
        { label: ASK_STARTERS.mine, steps: [], match: { view: 'needs_reply', assignee: 'me' } },
        {
          label: ASK_STARTERS.drafts,
          steps: [step('reply')],
          match: { view: 'needs_reply', assignee: 'me' },
        },
        {
          label: ASK_STARTERS.nobodys,
          steps: [toMe],
          match: { view: 'needs_reply', assignee: 'none' },
        },
        {
          label: ASK_STARTERS.automatic,
          steps: [step('done')],
          match: { view: 'automatic', olderThanDays: 3 },
        },
        {
          label: ASK_STARTERS.waiting,
          steps: [step('done')],
          match: { view: 'waiting', olderThanDays: 30 },
        },
      ];
  return ideas
    .map(({ label, steps, match }) => {
      // `ALL_TICKETS` comes first, so an idea's own conditions replace the defaults and all others
      // stay open.
      const meant = { steps, match: { ...ALL_TICKETS, ...match } };
      // Ideas without tickets go before the cut to four. With five inbox ideas, the last one
      // appears only if an earlier one has nothing to offer.
      return { label, ...meant, ...countFor(member, meant), near: false, from: null };
    })
    .filter(({ count }) => count > 0)
    .slice(0, MOST_STARTERS);
}

/**
 * Nine o'clock on the next calendar day in the person's zone, not 24 hours from now, so a clock
 * change does not shift it. At 23:30 UTC on a winter Monday it is already Tuesday in Berlin, which
 * gives Wednesday at 09:00 there, stored as 08:00 UTC.
 */
function tomorrow(member: Member, asked: string | null | undefined): string {
  const zone = zoneFor(member, asked);
  const day = daysAfter(dayAt(nowInMs(), zone), 1);
  return new Date(momentOf(`${day}T09:00`, zone)).toISOString();
}
