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
