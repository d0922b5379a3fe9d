/** What the server tells open pages over `/events`. An event names what changed; pages read it again. */
/** `change`: the request of the page's own that it came from. */
export type LiveEvent = { change?: string } & (
  | { type: 'typing'; conversationId: string; parentId?: string; membershipId: string }
  | { type: 'push'; push: PushPayload }
  | {
      type:
        | 'people'
        | 'pictures'
        | 'scheduled'
        | 'scheduled_email'
        | 'email_drafts'
        | 'support_visit'
        | 'codes'
        | 'sidebar'
        | 'settings'
        | 'notification'
        | 'approvals'
        /** To the person alone, whose own it is. */
        | 'calendar'
        /** To the person alone: they keep another message for later, or one less. */
        | 'saved'
        /** To people with tasks of theirs: one of them changed. */
        | 'tasks'
        /** What became of events that connected apps were sent. */
        | 'deliveries'
        /** To the person alone: an app has answered their command later, or they have put such an answer away. */
        | 'command_answers'
        /** Words that dictation should know: the team's, or to the person alone their own. */
        | 'voice_words'
        /** To the person alone: Sibbo has answered them, or one of its cards stands otherwise than before. */
        | 'sibbo';
    }
  | { type: 'sign_in_approval' }
  /** To those who took it together. */
  | { type: 'break_over' }
  /** `stop`: it rings no more for the person. They hear of their calls whichever organization they work in. */
  | { type: 'call'; callId: string; action: 'ring' | 'stop' | 'changed'; conversationId: string }
  | { type: 'presence'; membershipId: string; online: boolean }
  /** To the person alone: their text has gone from some box of theirs, and leaves the others. */
  | { type: 'draft_sent'; draftKey: string }
  /** `onlyChanged`: it is no news, but was there before and got a reaction, say, or other words. */
  | { type: 'message'; conversationId: string; messageId: string; parentId?: string; onlyChanged?: true }
  /** To its host alone: a meeting, its notes or its summary stand otherwise than before. */
  | { type: 'meeting'; meetingId: string }
  /** `more`: others that changed in the same step. */
  | { type: 'ticket'; ticketId: string; more?: string[] }
  /** The visitor of a live chat came back to the website, or left it. */
  | { type: 'visitor'; ticketId: string }
  | { type: 'conversation'; conversationId: string }
  | { type: 'popup'; notificationId: string; conversationId?: string; ticketId?: string }
  | { type: 'file'; fileId: string; state: string; received: number; conversationId?: string }
);

/** A notification as the desktop shell, the browser's push worker and the phones receive it. */
export type PushPayload = {
  url?: string;
  title?: string;
  body?: string;
  sound?: boolean;
  tone?: string;
  tag?: string;
  badge?: number;
  /** How much of a message the person wants to see: who wrote it and what, who only, or neither. */
  preview?: 'full' | 'name' | 'none';
  /** What it is about. */
  data?: Partial<
    Record<
      | 'kind'
      | 'messageId'
      | 'notificationId'
      | 'orgId'
      | 'ticketId'
      | 'conversationId'
      | 'threadId'
      | 'meetingId'
      | 'checkinId'
      | 'offerId'
      | 'callId',
      string
    >
  >;
};

/** GET /chat/messages/:id/push-preview: what a notification may say of a message, which it does not carry itself. */
export type PushPreview = {
  senderName: string;
  body: string;
  /** In a group or channel, which is then named. */
  group: boolean;
  conversation: { title: string };
};
