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
