/** People from outside the company, who see the channels that they were invited to. */
import type { MemberHistory } from '../vocabulary/chat.ts';
import type { MemberRole } from '../vocabulary/membership.ts';

type Channel = { id: string; name: string };

export type Guest = { membershipId: string; name: string; email: string; channels: Channel[]; since: string };

/** Sent, and not accepted yet. */
export type GuestInvitation = {
  id: string;
  email: string;
  channels: Channel[];
  expiresAt: string;
  history?: MemberHistory;
};

/** POST /guests/invitations, and /:id/resend. `note`: what its sender has to know. */
export type SentInvitation = GuestInvitation & { note?: string };

/** GET /guests */
export type Guests = { guests: Guest[]; invitations: GuestInvitation[] };

/** GET /guests/preview: what the invitation behind a link is for. */
export type GuestPreview = { guest: boolean; channels: string[] };

/** GET /organizations/invitations/preview */
export type InvitationPreview = {
  organizationName: string;
  /** The address that it was sent to. */
  emailHint: string;
  role: MemberRole;
  state: 'open' | 'expired' | 'used';
};
