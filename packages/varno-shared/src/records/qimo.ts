import type { Priority } from '../vocabulary/tickets.ts';

/** POST /tickets/:id/ketto-ai: what it says of one ticket, or the draft that it wrote. */
export type QimoTaskResult = {
  answer?: {
    title: string;
    text: string;
    points: string[];
    /** It is not about this ticket. */
    sample: boolean;
  };
  /** Where the ticket belongs; null where it has nothing to say. */
  suggestion?: { categoryId: string | null; categoryName: string | null; priority: Priority | null };
  /** `noReply`: the text says why none is needed. */
  draft?: { noReply: boolean; text: string };
};

/** GET and PUT /ketto-ai/limit: what the AI engine may do for the team in a month, in the engine's tokens. */
export type QimoLimit = {
  /** Null: there is none. */
  monthlyTokens: number | null;
  usedTokens: number;
  /** The most that an Owner can allow. */
  mostTokens: number;
};

/** GET /ketto-ai, and what PATCH /ketto-ai and PUT /ketto-ai/consent answer: where the team and the person stand. */
export type QimoStatus = {
  enabled: boolean;
  /** Halvo Qimo can run on this server at all. */
  available: boolean;
  /** What is wrong with it just now. */
  problem: string | null;
  enabledAt: string | null;
  enabledBy: string | null;
  /** The person allowed it to work for them. */
  consented: boolean;
  /** Products whose Halvo Qimo the organization shares. */
  linked: string[];
  linkable: boolean;
  /** It gives out new tickets that nobody got. */
  autoAssign: boolean;
  /** It drafts answers to new e-mails. */
  autoDrafts: boolean;
  autoDraftsPaused: string | null;
  draftsPerDay: number;
  draftsToday: number;
  quickReplies: boolean;
};

/** GET and POST /ketto-ai/assign/offer */
export type AssignOfferState = {
  /** Many tickets end up with nobody, and nobody has decided about it yet. */
  show: boolean;
  /** How many wait now. They are given out too. */
  waiting: number;
};

/** GET and PUT /ketto-ai/assign/people answer a list of them as `people`. */
export type AssignPerson = {
  membershipId: string;
  name: string;
  /** What they take care of, in the team's own words. */
  handles: string | null;
};
