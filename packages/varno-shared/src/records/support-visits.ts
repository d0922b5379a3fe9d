/** Visits by Halvo Support: what the team knows of them, and what the visitor sees. */

import type { FileKind } from '../vocabulary/files.ts';
import type { MemberRole } from '../vocabulary/membership.ts';
import type { ShownItemKind, SupportFix, SupportMode } from '../vocabulary/support-visits.ts';
import type { TicketStatus } from '../vocabulary/tickets.ts';

/** Something that the team shows. `id`: of the showing; `itemId`: of the message, the e-mail or the file. */
export type SupportShownItem = { id: string; kind: ShownItemKind; itemId: string };

/** A visit that goes on. */
export type SupportVisit = {
  id: string;
  repFirstName: string;
  mode: SupportMode;
  expiresAt: string;
  /** Whether the reader may end it, and read the record of all visits. */
  canEnd: boolean;
  shown: SupportShownItem[];
};

/** GET /support/banner. `now`: by the server's clock, which decides when a visit or a code is over. */
export type SupportBanner = { visit: SupportVisit | null; now: string };

export type SupportCodeState = 'waiting' | 'used' | 'expired' | 'locked' | 'cancelled';

export type SupportCode = {
  id: string;
  mode: SupportMode;
  /** How long the visit may last that it opens. */
  hours: number;
  state: SupportCodeState;
  createdAt: string;
  expiresAt: string;
};

/** POST /support/codes: nobody is told the digits a second time. */
export type NewSupportCode = SupportCode & { code: string; now: string };

/** GET /support/access */
export type SupportAccess = { codes: SupportCode[]; liveVisit: SupportVisit | null; now: string };

export type VisitEnd = 'customer' | 'rep' | 'expired';

/** One line of a visit's record. `what`: the area looked at, the fix, the kind of item or the reason of the end. */
export type SupportVisitEvent = {
  id: string;
  kind: 'opened' | 'viewed' | 'change' | 'shown' | 'unshown' | 'ended';
  what: string;
  /** `count`: how many times they looked there. */
  detail: { count?: number };
  byName: string | null;
  at: string;
};

/** GET /support/visits */
export type RecordedVisit = Pick<SupportVisit, 'id' | 'repFirstName' | 'mode' | 'expiresAt'> & {
  openedAt: string;
  endedAt: string | null;
  endedBy: VisitEnd | null;
  events: SupportVisitEvent[];
  shown: (SupportShownItem & { shownAt: string; unshownAt: string | null; byName: string | null })[];
};

// What follows is for the visitor, under `/api/support/v1`.

/** GET /me. `message`: why not, for those who are not. */
export type SupportRepMe = { staff: boolean; message: string };

/** GET /vavados?email= */
export type VavadoMatch = {
  organizationId: string;
  name: string;
  /** Of the person with that address. */
  role: MemberRole;
  people: number;
  createdAt: string;
  liveVisit: boolean;
};

/** GET /visits/:id */
export type RepVisit = {
  id: string;
  organizationId: string;
  organizationName: string;
  repFirstName: string;
  mode: SupportMode;
  /** Of the staff member. Fixes need level 2. */
  level: number;
  status: 'live' | 'ended';
  openedAt: string;
  expiresAt: string;
  endedAt: string | null;
  endedBy: VisitEnd | null;
  can: { fix: boolean };
  shown: { id: string; kind: ShownItemKind; shownAt: string }[];
  now: string;
};

/** POST /visits/:id/fixes/preview. `words`: what the fix will do. */
export type FixPreview = { previewId: string; kind: SupportFix; words: string };

/** POST /visits/:id/fixes. `words`: what it has done. */
export type FixDone = { words: string };

/** GET /visits/:id/overview */
export type VisitOverview = {
  tickets: Record<'needsReply' | 'waiting' | 'done' | 'spam' | 'deleted', number>;
  conversations: Record<'channels' | 'direct' | 'groups', number>;
  people: Record<'owners' | 'admins' | 'members' | 'guests', number>;
  mailboxes: number;
  files: { count: number; bytes: number };
};

/** A page of a list. `next`: what to ask for as `before` to get the rest, if there is more. */
export type VisitPage<Item, Mark = string> = { data: Item[]; next: Mark | null };

/** GET /visits/:id/tickets */
export type VisitTicket = {
  id: string;
  number: number;
  /** Empty for what the team made itself. */
  customer: string;
  lastMessageAt: string;
  status: TicketStatus;
  mailboxName: string;
  files: number;
  deletedAt: string | null;
};

/** What nobody has shown comes `hidden`, without its subject and its text. */
export type VisitEmail = {
  id: string;
  hidden: boolean;
  from: string;
  at: string;
  files: number;
  delivery: string | null;
  subject: string | null;
  text: string | null;
};

/** GET /visits/:id/tickets/:ticketId */
export type VisitTicketThread = {
  /** As it stands now: it may have left the list. */
  ticket: VisitTicket;
  messages: VisitEmail[];
  events: { id: string; at: string; kind: string; byFirstName: string | null; detail: string | null }[];
};

/** GET /visits/:id/conversations */
export type VisitConversation = {
  id: string;
  kind: 'channel' | 'direct' | 'group';
  /** Null for a private channel. */
  name: string | null;
  members: number;
  messages: number;
  archived: boolean;
};

/** GET /visits/:id/conversations/:conversationId/messages */
export type VisitMessage = {
  id: string;
  authorFirstName: string | null;
  at: string;
  edited: boolean;
  deleted: boolean;
  hidden: boolean;
  files: number;
  text: string | null;
  replies: number;
};

/** GET /visits/:id/files */
export type VisitFile = {
  id: string;
  kind: FileKind;
  hidden: boolean;
  byFirstName: string | null;
  at: string;
  size: number;
  where: 'chat' | 'email' | 'pending';
  fileName: string | null;
  contentUrl: string | null;
};

/** GET /visits/:id/people */
export type VisitPerson = {
  membershipId: string;
  firstName: string;
  role: MemberRole;
  status: string;
  joinedAt: string;
  devices: number;
};

/** GET /visits/:id/people/:membershipId/devices */
export type VisitDevice = { sessionId: string; label: string; kind: 'app' | 'browser'; lastSeenAt: string };

/** GET /visits/:id/mailboxes */
export type VisitMailbox = {
  id: string;
  name: string;
  /** `ok`, or what keeps it from working. */
  status: string;
  lastError: string | null;
  archived: boolean;
  lastCheckedAt: string | null;
  lastReceivedAt: string | null;
};
