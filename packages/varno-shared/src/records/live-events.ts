/** What the server tells open pages over `/events`. An event names what changed; pages read it again. */
export type LiveEvent =
  | { type: 'typing'; conversationId: string; parentId?: string; membershipId: string }
  | { type: 'push'; push: PushPayload }
  | {
      type:
        | 'pictures'
        | 'scheduled'
        | 'scheduled_email'
        | 'support_visit'
        | 'codes'
        | 'sidebar'
        | 'settings'
        | 'notification';
    }
  | { type: 'sign_in_approval' }
  | { type: 'call'; callId: string; action: string; conversationId: string }
  | { type: 'presence'; membershipId: string; online: boolean }
  | { type: 'message'; conversationId: string; messageId: string; parentId?: string }
  | { type: 'ticket'; ticketId: string }
  | { type: 'conversation'; conversationId: string }
  | { type: 'popup'; notificationId: string; conversationId?: string; ticketId?: string }
  | { type: 'file'; fileId: string; state: string; received: number; conversationId?: string };

/** A notification as the desktop shell, the browser's push worker and the phones receive it. */
export type PushPayload = {
  url?: string;
  title?: string;
  body?: string;
  sound?: boolean;
  tone?: string;
  tag?: string;
  badge?: number;
  data?: { kind?: string };
};
