/** What Halvo Qimo answers to somebody who says what should happen to tickets. */

import type { AskMatchRequest, AskStepRequest } from '../rules/qimo-asks.ts';
import type { NewSortingRule } from '../rules/sorting-rules.ts';
import type { AskKind, OfferAnswer } from '../vocabulary/qimo-asks.ts';
import type { NamedPerson } from './people.ts';
import type { TicketHead, TicketListItem } from './tickets.ts';

/** `target`: the name in the step's words, such as the person's. Only for display. */
export type AskStep = AskStepRequest & { target: string | null };

/** One thing that the person can choose: which tickets, and what happens to them. Without steps it only finds them. */
export type AskOption = {
  label: string;
  /** In their order. */
  steps: AskStep[];
  match: AskMatchRequest;
  /** How many tickets match and would still change; `more`: more than that. */
  count: number;
  more: boolean;
  /** How many have the change already. */
  already: number;
  /** Of those, how many are done instead, and were left alone. */
  leftDone: number;
  loose: boolean;
  near: boolean;
  /** Its place among the options of the answer; null for one that the page made. */
  from: number | null;
};

export type AskTicketList = {
  tickets: TicketListItem[];
  /** None had all of the words, so these have some. */
  loose: boolean;
  more: boolean;
  /** The server's time: what somebody changes from then on, the person has not seen. */
  at: string;
};

/** POST /ketto-ai/ask */
export type QimoAskAnswer = {
  kind: AskKind;
  say: string;
  options: AskOption[];
  /** Suggestions. */
  starters: AskOption[];
  /** For `sort`, one for each option. */
  lists?: AskTicketList[];
  /** For `do`, of its first option. */
  first?: AskTicketList;
  /** It was made without an AI engine. */
  sample: boolean;
  /** For reports of what became of it. */
  ask: string | null;
};

export type ReplyBatchState = 'waiting' | 'writing' | 'drafted' | 'no_reply' | 'skipped' | 'failed';

export type ReplyBatchItem = {
  ticketId: string;
  number: number | null;
  subject: string;
  state: ReplyBatchState;
  /** Halvo Qimo thinks that a person should look closely. */
  unsure: boolean;
  reason: string | null;
  /** The server's time when Halvo Qimo read the ticket: it knows nothing of what came later. */
  readAt: string | null;
};

/** Reply drafts that are written for several tickets. */
export type ReplyBatch = {
  id: string;
  items: ReplyBatchItem[];
  done: boolean;
  /** How many drafts were dropped again; null while nobody has asked for that. */
  dropped: number | null;
};

/** Somebody who answered the senders of some tickets before. */
export type OwnerSuggestion = {
  person: NamedPerson;
  /** Their e-mails to these senders. */
  handled: number;
  /** Of those asked about. */
  tickets: number;
  /** What they have from these senders and still have to answer. */
  openTickets: number;
};

/** Something that people on the team do again and again, offered as a rule. */
export type HabitOffer = { id: string; text: string };

/** POST /ketto-ai/habits/{id}/answer */
export type HabitAnswered = { state: 'accepted' | Exclude<OfferAnswer, 'yes'> };

/** A sorting rule that would do by itself what somebody just did. */
export type RuleOffer = {
  rule: Pick<NewSortingRule, 'name' | 'conditions' | 'actions'> | null;
  exists: boolean;
  habit: HabitOffer | null;
  said: string;
  /** Tickets that it would have caught lately. */
  matches: Pick<TicketHead, 'id' | 'number' | 'subject' | 'customer' | 'product' | 'liveChat'>[];
  more: boolean;
  canSave: boolean;
};
