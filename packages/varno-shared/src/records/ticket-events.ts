import type { Priority, TicketStatus } from '../vocabulary/tickets.ts';

/** Why Halvo Qimo gave a ticket to someone. */
export type AssignReason = 'named' | 'their_work' | 'handled_before' | 'owner';

/**
 * What can happen to a ticket, with what its history tells of it. People, clients and categories are kept by the names
 * they had then; `from` or `to` is missing where there was nobody or nothing.
 */
export type TicketHappening =
  | {
      kind: 'created';
      detail: {
        /** `email`: the customer wrote; `new_email`: the team did, to `to`. */
        from: 'email' | 'new_email' | 'chat' | 'live_chat' | 'inbox' | 'report' | 'product' | 'crm_answer';
        to?: string;
        product?: string;
      };
    }
  | { kind: 'rule'; detail: { rule?: string } }
  | {
      kind: 'status';
      detail: {
        to: TicketStatus;
        /** Whom it waits on. */
        on?: 'customer' | 'client' | 'member';
        onName?: string;
        /** Answered from the mailbox's own e-mail app. */
        how?: 'outside';
      };
    }
  | {
      kind: 'assigned';
      detail: {
        from?: string;
        to?: string;
        how?: 'halvo_qimo' | 'shared' | 'mailbox' | 'replied';
        why?: AssignReason;
      };
    }
  | { kind: 'category'; detail: { from?: string; to?: string } }
  | { kind: 'client'; detail: { from?: string; to?: string; how?: 'matched' | 'created' } }
  | { kind: 'reopened'; detail: { how?: 'product' | 'live_chat' | 'bounced' } }
  | { kind: 'deleted' | 'restored'; detail: Record<string, never> }
  | { kind: 'recalled'; detail: { withdrawn?: 'link' } }
  | { kind: 'priority'; detail: { to: Priority } }
  | {
      kind: 'snooze';
      detail: { action: 'snoozed'; until: string } | { action: 'woken'; how?: 'customer' | 'time' };
    }
  | { kind: 'filed'; detail: { category?: string; priority?: Priority } }
  | { kind: 'acknowledged'; detail: { how?: 'out_of_hours' } }
  | {
      kind: 'draft';
      detail: {
        action: 'drafted' | 'written' | 'sent' | 'dropped';
        how?: 'automatic';
        /** Whose draft was sent or dropped. */
        by?: 'ketto_ai';
      };
    };

/** One line of a ticket's history. */
export type TicketEvent = TicketHappening & {
  id: string;
  at: string;
  /** Null when nobody of the organization did it. */
  actor: { name: string } | null;
  /** The sorting rule that did it. */
  rule: string | null;
};
