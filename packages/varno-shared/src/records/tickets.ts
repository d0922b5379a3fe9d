import type { RuleActions, RuleCondition } from '../rules/sorting-rules.ts';
import type { CategoryColour } from '../vocabulary/categories.ts';
import type { ReportProduct } from '../vocabulary/products.ts';
import type { RuleRunsOn } from '../vocabulary/sorting-rules.ts';
import type { Priority, TicketStatus, WhoseChoice } from '../vocabulary/tickets.ts';
import type { DraftMaker, TicketDraft, TicketHold, TicketMessage } from './messages.ts';
import type { NamedPerson } from './people.ts';
import type { TicketEvent } from './ticket-events.ts';

/** Whom a waiting ticket waits on. */
export type WaitingOn = { kind: 'customer' | 'client' } | { kind: 'member'; person: NamedPerson };

/** What the inbox and the ticket's own page both tell. */
export type TicketHead = {
  id: string;
  /** Shown as #1042. */
  number: number;
  subject: string;
  status: TicketStatus;
  /** A machine wrote it. */
  automatic: boolean;
  /** Made by the team, without a customer. */
  internal: boolean;
  priority: Priority;
  category: Pick<Category, 'id' | 'name' | 'color'> | null;
  customer: { name: string | null; email: string | null } | null;
  /** The customer's record in the CRM. */
  client: { id: string; name: string; url: string | null } | null;
  mailbox: { id: string; name: string; address: string | null } | null;
  assignee: NamedPerson | null;
  waitingOn: WaitingOn | null;
  liveChat: boolean;
  hotLead: boolean;
  /** The maker's other app that it came from. */
  product: ReportProduct | null;
  snoozedUntil: string | null;
  deleted: { at: string; by: { name: string } | null } | null;
};

/** A ticket as lists outside of the inbox tell of it. */
export type TicketLine = Pick<
  TicketHead,
  | 'id'
  | 'number'
  | 'subject'
  | 'status'
  | 'automatic'
  | 'internal'
  | 'priority'
  | 'customer'
  | 'product'
  | 'liveChat'
>;

/** GET /tickets: one row of the inbox. */
export type TicketListItem = TicketHead & {
  preview: string;
  lastMessageAt: string;
  messageCount: number;
  /** The client is among the organization's best. */
  topClient: boolean;
  /** Who wrote the draft that waits to be checked. */
  draftBy: DraftMaker | null;
  draftNoReply: boolean;
};

/** GET /tickets. `next`: the `cursor` with which the list goes on; null where it ends. */
export type TicketListPage = { data: TicketListItem[]; next: string | null };

/** GET /tickets/{id}, and the answer of every change of a ticket. */
export type Ticket = TicketHead & {
  /** `not_connected`, `unreachable`; anything else works. */
  crm: string;
  /** Clients in the CRM with the customer's address. */
  suggestions: { id: string; name: string }[];
  /** Who can be given this mailbox's tickets; null when everyone can. */
  mailboxPeople: string[] | null;
  visitor: { online: boolean; lastSeenAt: string } | null;
  lead: ChatHandOver | null;
  productTicket: ProductTicketInfo | null;
  /** What a live-chat visitor answered before the chat began. */
  answers: { id: string; label: string; value: string | boolean }[];
  createdAt: string;
  /** The reader's own. */
  reminders: TicketReminder[];
  guests: TicketGuest[];
  /** Oldest first. */
  events: TicketEvent[];
  /** What the reader may do: answer the customer, change and discuss the ticket, manage its mailbox. */
  can: { reply: boolean; discuss: boolean; manage: boolean };
  /** Oldest first. */
  messages: TicketMessage[];
  /** The one that came here last, whenever it was written. Whoever answers says it, and with it what they have seen. */
  newestMessageId: string | null;
  holds: TicketHold[];
  draft: TicketDraft | null;
  /** Present while a draft waits to be checked, also for those who may not read it. */
  draftBy?: DraftMaker;
  /** Where a reply goes unless the person chooses somebody else. */
  replyTo: { email: string; name: string | null } | null;
  /** The others whom Reply all copies. */
  replyAll: string[];
  /** Everyone a reply may go to. */
  replyPeople: string[];
  /** The AI service may work on it. */
  kettoAi: boolean;
};

/** When and why Halvo Qimo passed a live chat to the team. */
export type ChatHandOver = {
  reason: 'tree_end' | 'asked_person' | 'unsure' | 'prices' | 'after_hours' | 'qimo_failed' | 'too_long';
  at: string;
};

/** What one of the maker's other apps told along with its customer's message. */
export type ProductTicketInfo = {
  kind: string;
  area: string;
  screen: string | null;
  app: {
    platform: string;
    version: string;
    build: string;
    deviceModel: string;
    osVersion: string;
    locale: string;
  };
  contactEmail: string | null;
  contactEmailVerified: boolean;
  /** `added`, `waiting`; anything else means that none was sent. */
  screenshot: string;
};

export type TicketReminder = { id: string; at: string };

/** Someone who was let in to this one ticket. */
export type TicketGuest = NamedPerson & { byName: string | null; at: string };

export type SkippedTicket = { id: string; number: number; reason: string };

/** POST /tickets/bulk */
export type TicketBulkResult = {
  changed: number;
  /** Those left as they were; `reason` is a sentence for the person. */
  skipped: SkippedTicket[];
  /** The server's time after it, for the `versions` of what follows. */
  at: string;
};

/** GET /tickets/share-unassigned: how many tickets wait with nobody. */
export type WaitingUnassigned = { waiting: number };

/** POST /tickets/share-unassigned */
export type SharedOut = {
  shared: number;
  /** Their mailbox gives new tickets to nobody. */
  left: number;
};

/** GET /tickets/counts */
export type TicketCounts = {
  /** These four count tickets that need a reply: with the person, with nobody, and all there are. */
  mine: number;
  unassigned: number;
  needs_reply: number;
  /** Under the person's own choice of whose tickets the inbox shows; null until they chose. */
  chosen: number | null;
  drafts: number;
  waiting: number;
  automatic: number;
  spam: number;
  snoozed: number;
  deleted: number;
};

/** GET and PUT /inbox-whose: whose tickets the person's inbox shows. */
export type InboxWhose = {
  whose: WhoseChoice;
  people: NamedPerson[];
  /** With chosen people: also the tickets that nobody has. */
  unassigned: boolean;
};

export type Category = { id: string; name: string; color: CategoryColour; openCount: number };

/** A rule that files incoming e-mail. */
export type SortingRule = {
  id: string;
  name: string;
  enabled: boolean;
  /** Rules run in this order. */
  position: number;
  /** `halvo_qimo_habit`: set up by Halvo Qimo from a habit of the team. */
  source: string;
  runsOn: RuleRunsOn;
  keepChecking: boolean;
  conditions: RuleCondition[];
  actions: RuleActions;
  /** How many tickets it has sorted. */
  matched: number;
};

export type SavedReply = { id: string; name: string; text: string };
