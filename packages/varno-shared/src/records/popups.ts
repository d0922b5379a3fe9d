import type { PopupCorner, PopupKind, PopupSize, PopupStaySeconds } from '../vocabulary/notifications.ts';

/** GET /notifications/:id/popup: one piece of news, to be read and answered without leaving one's work. */
export type PopupCard = {
  notificationId: string;
  /** Whom it tells, by membership. */
  readerId: string;
  kind: PopupKind;
  who: { membershipId: string; name: string } | null;
  whoName: string | null;
  /** The channel, conversation or inbox it happened in. */
  where: string | null;
  /** Of a ticket. */
  subject: string | null;
  text: string | null;
  conversationId: string | null;
  messageId: string | null;
  /** The first message of the thread that an answer belongs to. */
  threadId: string | null;
  ticketId: string | null;
  /** What opening the card shows. */
  url: string;
  canAssign: boolean;
};

export type PopupPrefs = {
  corner: PopupCorner;
  size: PopupSize;
  staySec: PopupStaySeconds;
  /** Also over apps that fill the screen. */
  fullScreen: boolean;
};
