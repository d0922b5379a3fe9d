import { wordKey } from '../words.ts';

/** Who new tickets go to, for the whole organization. */
export const ORGANIZATION_ASSIGNMENTS = ['none', 'share_evenly'] as const;
export type OrganizationAssignment = (typeof ORGANIZATION_ASSIGNMENTS)[number];

/** Seconds that a reply waits, with Undo, before it is sent. */
export const REPLY_HOLD_CHOICES = [10, 30, 60, 120, 300] as const;

/** Who may open internal tickets. */
export const INTERNAL_TICKETS_CHOICES = ['everyone', 'chosen'] as const;
export type InternalTicketsChoice = (typeof INTERNAL_TICKETS_CHOICES)[number];

/** In the order of `Date.getDay()`. */
export const WEEKDAY_NAMES = [
  wordKey('Sunday'),
  wordKey('Monday'),
  wordKey('Tuesday'),
  wordKey('Wednesday'),
  wordKey('Thursday'),
  wordKey('Friday'),
  wordKey('Saturday'),
] as const;

export const WELCOME_TEXT_MAX = 200;
