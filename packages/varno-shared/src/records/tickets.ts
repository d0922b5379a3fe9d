import type { RuleActions, RuleCondition } from '../rules/sorting-rules.ts';
import type { CategoryColour } from '../vocabulary/categories.ts';
import type { RuleRunsOn } from '../vocabulary/sorting-rules.ts';
import type { WhoseChoice } from '../vocabulary/tickets.ts';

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
  people: { membershipId: string; name: string }[];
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
