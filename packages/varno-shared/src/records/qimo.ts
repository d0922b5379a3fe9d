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
