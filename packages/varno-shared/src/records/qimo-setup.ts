/** A set-up of the inbox that Halvo Qimo suggests, and the business profile that it reads for it. */
import type { BusinessProfile } from '../rules/qimo-setup.ts';
import type { RuleCondition } from '../rules/sorting-rules.ts';
import type { QimoWorkError } from '../vocabulary/ai-settings.ts';
import type { CategoryColour } from '../vocabulary/categories.ts';
import type { SetupAppliedKind } from '../vocabulary/qimo-setup.ts';
import type { RuleRunsOn, RuleStatus } from '../vocabulary/sorting-rules.ts';
import type { Priority } from '../vocabulary/tickets.ts';
import type { VavadoHours } from './settings.ts';

/** `updatedBy`: who changed it last. */
export type SavedProfile = BusinessProfile & { updatedAt: string; updatedBy: string | null };

/** Which of it the person keeps, and why it is suggested. */
type Suggested = { id: string; include: boolean; why: string };

/** A category by its name, as the rule's editor would choose one. The value of a mailbox is its name, too. */
export type SetupRule = Suggested & {
  name: string;
  conditions: RuleCondition[];
  category: string | null;
  priority: Priority | null;
  askKettoAi: boolean;
  status: RuleStatus | null;
  runsOn: RuleRunsOn;
};

/** What is set where nothing is set yet. Empty texts are none. */
export type SetupSettings = Suggested & {
  shareEvenly: boolean;
  signature: string;
  hours: VavadoHours | null;
  acknowledgement: string;
  acknowledgementOutOfHours: string;
};

export type SetupContent = {
  varnoCategories: (Suggested & { name: string; color: CategoryColour })[];
  varnoRules: SetupRule[];
  savedReplies: (Suggested & { name: string; text: string })[];
  varno: SetupSettings | null;
  /** Steps that only the person can do. */
  forYou: string[];
  notPossible: { asked: string; answer: string }[];
};

export type SetupApplied = {
  added: Partial<Record<SetupAppliedKind, number>>;
  notes: string[];
};

export type SetupStatus = 'draft' | 'approved' | 'archived';
export type SetupWork = 'generating' | 'failed' | 'idle';

/** GET /ketto-ai/setups: the newest first. */
export type SetupInList = { id: string; status: SetupStatus; work: SetupWork };

export type QimoSetup = SetupInList & {
  workError: QimoWorkError | null;
  /** `extending`: saved replies and the welcome reply are still being written. */
  stage?: 'extending' | 'complete';
  /** How often it was rewritten. */
  revision: number;
  title: string;
  summary: string;
  /** `demo`: made without an AI engine. */
  engine: { demo: boolean };
  questions: string[];
  profileDraft: BusinessProfile | null;
  content: SetupContent;
  varnoApplied: SetupApplied | null;
  varnoAppliedAt: string | null;
};
