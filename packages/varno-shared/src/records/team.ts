/** Who is on the team, who is invited to it, and who has left. */
import type { MemberRole } from '../vocabulary/membership.ts';

/** GET /organization/members?limit=&after=: `next` is the id after which the list goes on. */
export type TeamMembers = { data: TeamMember[]; next: string | null };

export type TeamMember = {
  /** Of the membership. */
  id: string;
  userId: string;
  displayName: string;
  email: string;
  role: MemberRole;
  joinedAt: string;
  /** People from outside the company, whom only those who manage the organization find here. */
  guest: boolean;
  /** They were added with a temporary password and have not signed in yet. `expired`: they cannot any more. */
  firstSignIn?: { expired: boolean };
};

export type TeamInvitation = {
  id: string;
  email: string;
  role: MemberRole;
  createdAt: string;
  expiresAt: string;
};

/** GET /organization/invitations. `addDirectly`: people can also be added without an e-mail. */
export type TeamInvitations = { data: TeamInvitation[]; addDirectly: boolean };

/** POST /team/seats/invite. `note`: what else there is to know, in place of the usual words. */
export type TeamInvited = { invitation: { email: string }; note?: string };

/** POST /organization/members/:id/temporary-password. Nobody is told it a second time. */
export type TemporaryPassword = { temporaryPassword: string; temporaryPasswordExpiresAt: string };

/** POST /organization/members/direct */
export type AddedMember = TemporaryPassword & { member: TeamMember };

/** How much somebody is at work on, as it is handed over when they leave. */
export type WorkCounts = { tickets: number; mailboxes: number; channels: number; conversations: number };

/** GET /team/former: the counts are what still waits for somebody. */
export type FormerMember = {
  membershipId: string;
  name: string;
  leftAt: string | null;
  openTickets: number;
  channels: number;
  conversations: number;
  mailboxes: number;
  handedOver: { to: { name: string }; at: string } | null;
};

/** POST /team/former/:membershipId/handover */
export type HandoverResult = WorkCounts;

/** GET /organization/members/:id/elsewhere: one of the maker's other apps in which somebody is at work too. */
export type ElsewhereApp = {
  product: string;
  /** As that app knows the organization. */
  orgId: string;
  app: string;
  orgName: string | null;
  /** Whether that app takes them out when this one asks. */
  canRemove: boolean;
  /** It was asked already. */
  pending: boolean;
};

/** POST /organization/removals/status */
export type ElsewhereRemoval = {
  id: string;
  app: string;
  status: 'pending' | 'removed' | 'refused';
  /** Why not: `not_admin`, `owner_only`, `last_owner` or something else. */
  reason?: string;
};
