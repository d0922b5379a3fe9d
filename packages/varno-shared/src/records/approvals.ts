import type {
  ApprovalBuiltinKind,
  ApprovalDates,
  ApprovalEventKind,
  ApprovalField,
  ApprovalRule,
  ApprovalState,
  ApproverAnswer,
  FilledApprovalField,
} from '../vocabulary/approvals.ts';
import type { NamedPerson } from './people.ts';

/** GET /approval-types: what people can ask for. */
export type ApprovalType = {
  /** Only types of the organization's own have one. */
  id?: string;
  kind: ApprovalBuiltinKind | 'custom';
  name: string;
  fields: ApprovalField[];
  /** Asked unless somebody chooses others. */
  approvers: NamedPerson[];
  rule: ApprovalRule;
  /** Files may be attached. */
  attachments: boolean;
};

export type Approver = {
  person: NamedPerson;
  /** The team: whoever has not answered will not. */
  hasLeft: boolean;
  answer: ApproverAnswer | null;
  reason: string | null;
  answeredAt: string | null;
};
type SuggestedDates = ApprovalDates & { by: { name: string }; note: string | null };

/** A request as its message shows it. */
export type ApprovalRequest = {
  /** Rises with every change. */
  revision: number;
  title: string;
  type: Pick<ApprovalType, 'id' | 'kind' | 'name'>;
  state: ApprovalState;
  requester: { name: string };
  approvers: Approver[];
  rule: ApprovalRule;
  /** As it was asked for, whatever became of the type. */
  fields: FilledApprovalField[];
  dates: ApprovalDates | null;
  suggested: SuggestedDates | null;
  /** Rises when the requester sends it again. Approvers answer the one that they saw. */
  version: number;
  createdAt: string;
  decidedAt: string | null;
  can: Record<
    | 'approve'
    | 'decline'
    | 'changes'
    | 'suggestDates'
    | 'withdraw'
    | 'cancel'
    | 'resend'
    | 'acceptDates'
    | 'keepDates',
    boolean
  >;
};

export type ApprovalEvent = {
  id: string;
  kind: ApprovalEventKind;
  actor: { name: string } | null;
  at: string;
  reason: string | null;
};

/** A request in the record, which keeps it when its message was deleted. */
export type ApprovalRecord = Pick<ApprovalRequest, 'title' | 'state' | 'requester' | 'createdAt'> & {
  messageId: string;
  /** `readable`: the reader can open it. */
  conversation: { id: string; title: string; readable: boolean };
  type: Pick<ApprovalType, 'kind' | 'name'>;
  /** The message is gone. */
  deleted: boolean;
};
/** GET /approvals, newest first. `next` asks for the page after this one. */
export type ApprovalPage = { data: ApprovalRecord[]; next: string | null };
/** GET /approvals/:messageId */
export type ApprovalDetails = ApprovalRecord &
  Pick<ApprovalRequest, 'decidedAt' | 'rule' | 'fields' | 'approvers' | 'suggested'> & {
    events: ApprovalEvent[];
  };

declare module './chat.ts' {
  interface MessageCards {
    approval: ApprovalRequest;
  }
}
