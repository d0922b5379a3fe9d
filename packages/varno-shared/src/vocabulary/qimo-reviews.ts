import type { MemberRole } from './membership.ts';

/** The review tab of each kind of prepared work. */
export const REVIEW_KIND_VIEWS = {
  drafts: 'ready',
  owners: 'ready',
  thanks: 'ready',
  spam: 'ready',
  drafts_check: 'decide',
  owners_unclear: 'decide',
  waiting_customer: 'watch',
  waiting_member: 'watch',
  snoozed: 'watch',
  reminders: 'watch',
} as const;
export type ReviewKind = keyof typeof REVIEW_KIND_VIEWS;
export type ReviewView = (typeof REVIEW_KIND_VIEWS)[ReviewKind];

/** Who reads the weekly check-ins. */
export const CHECKIN_ROLES: readonly MemberRole[] = ['owner', 'admin', 'manager'];
/** How many check-ins a person can ask for in a day, besides the weekly one. */
export const CHECKINS_A_DAY = 3;
