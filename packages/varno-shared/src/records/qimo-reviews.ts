/** What waits for a decision, as Halvo Qimo lists it, and what it writes on Mondays. */
import type { RuleCondition } from '../rules/sorting-rules.ts';
import type { ReviewKind } from '../vocabulary/qimo-reviews.ts';
import type { NamedPerson } from './people.ts';
import type { TicketLine, TicketListItem } from './tickets.ts';

/** GET /ketto-ai/review */
export type QimoReview = {
  generatedAt: string;
  groups: ReviewGroup[];
  /** Tickets that somebody should look at before all else. */
  exceptions: ReviewException[];
  /** Who can be given tickets. Only where there are owners to choose. */
  people: NamedPerson[];
  canMakeRules: boolean;
};

export type ReviewGroup = {
  kind: ReviewKind;
  items: ReviewItem[];
  /** There are more than it lists. */
  more: boolean;
  /** For `spam`: rules that would keep it away. */
  rules: SpamRuleProposal[];
};

export type ReviewException = { kind: ReviewKind; item: ReviewItem };

/** What its row tells, and what takes a change of it back. */
export type ReviewTicket = Pick<
  TicketListItem,
  | 'id'
  | 'number'
  | 'subject'
  | 'status'
  | 'automatic'
  | 'priority'
  | 'category'
  | 'customer'
  | 'assignee'
  | 'waitingOn'
  | 'liveChat'
  | 'product'
  | 'snoozedUntil'
  | 'preview'
  | 'lastMessageAt'
  | 'topClient'
>;

export type ReviewItem = {
  ticket: ReviewTicket;
  /** Why it is here, in a sentence. */
  reason: string;
  /** A person should look closely. */
  uncertain: boolean;
  /** The customer's words that decided it. */
  quote: string | null;
  /** Earlier tickets of the same sender. */
  evidence: ReviewEvidence[];
  /** Who answered the sender before. */
  candidates: ReviewCandidate[];
  owner: { person: NamedPerson } | null;
  /** When it was looked at: whatever changed since then is left alone. */
  version: string;
  /** `noReply`: the text says why none is needed. */
  draft: { id: string; updatedAt: string; noReply: boolean; text: string } | null;
  /** When it comes back, or the reminder is due. */
  at: string | null;
};

export type ReviewEvidence = {
  id: string;
  number: number;
  subject: string;
  at: string;
  assignee: { name: string } | null;
};

/** `handled`: how many of the sender's tickets they answered; `openTickets`: how many of all they have now. */
export type ReviewCandidate = { person: NamedPerson; handled: number; openTickets: number };

/** A sorting rule that would put away what a sender writes from now on. */
export type SpamRuleProposal = {
  /** Their address, or the whole domain. */
  sender: string;
  /** There is one already. */
  exists: boolean;
  conditions: RuleCondition[];
  /** What it would have caught lately. */
  matches: { ticket: Pick<TicketLine, 'id' | 'number' | 'subject' | 'customer' | 'status'>; spam: boolean }[];
  more: boolean;
};

export type CheckinMove = {
  id: string;
  state: 'open' | 'done' | 'dismissed';
  kind: 'reply' | 'look' | 'task';
  text: string;
  ticket: { id: string; number: number; subject: string } | null;
};

/** What Halvo Qimo writes of a week, for those who run the team. */
export type QimoCheckin = {
  id: string;
  status: 'writing' | 'failed' | 'ready';
  trigger: 'weekly' | 'asked';
  problem: string | null;
  title: string;
  summary: string;
  /** It is not about this inbox. */
  sample: boolean;
  /** Its first day. */
  week: string;
  readyAt: string | null;
  createdAt: string;
  /** Who asked for it. */
  requestedBy: string | null;
  moves: CheckinMove[];
};

/** GET and POST /ketto-ai/checkins, and what each change of a move answers. The newest first. */
export type QimoCheckinList = { checkins: QimoCheckin[]; canCheckIn: boolean; leftToday: number };
