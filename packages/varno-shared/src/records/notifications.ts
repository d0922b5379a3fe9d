import type {
  ChosenTones,
  DigestDelayMinutes,
  NewsKind,
  NotificationKind,
  PopupStaySeconds,
} from '../vocabulary/notifications.ts';
import type { ReportProduct } from '../vocabulary/products.ts';
import type { ChatMessage, Conversation, ConversationLine, MessageLine } from './chat.ts';
import type { PushPayload } from './live-events.ts';
import type { NamedPerson } from './people.ts';

/** `Place` and `Message`: how much it tells of these two. */
export type NotificationOf<Place, Message> = {
  id: string;
  kind: NewsKind;
  read: boolean;
  at: string;
  /** Who caused it; null where nobody of the organization did. */
  actor: NamedPerson | null;
  /** What gave the person the ticket, where no colleague and no rule did. */
  givenBy?: 'halvo_qimo';
  ticket: { id: string; number: number; subject: string; product: ReportProduct | null } | null;
  conversation: Place | null;
  message: Message | null;
  /** The first message of the thread in which it was said. */
  threadId: string | null;
  /** Halvo Qimo noticed something that a sorting rule could do. */
  offer?: object;
  checkin?: { title: string };
  /** Of which Sibbo took notes. */
  meeting?: { id: string };
  mailbox?: {
    name: string;
    /** How full it is. */
    percent?: number;
    decision?: { approved: boolean; reason: string | null };
  };
};

/** GET /notifications, the newest first. Whoever may not see any more what one tells of does not get it. */
export type NotificationItem = NotificationOf<Conversation, ChatMessage>;
/** One of them in My work. */
export type NotificationLine = NotificationOf<ConversationLine, MessageLine>;

/** GET and PUT /notifications/settings: what a person wants to be told, how and when. */
export type NotificationSettings = ChosenTones & {
  pausedUntil: string | null;
  /** Kinds that they switched off. */
  pushOff: NotificationKind[];
  preview: NonNullable<PushPayload['preview']>;
  /** While they use the app on another screen: wait a minute for them to read it there. */
  whileActive: 'wait' | 'now' | 'never';
  popups: boolean;
  /** The app's own cards, or the system's notifications. */
  popupStyle: 'own' | 'system';
  popupStaySec: PopupStaySeconds;
  popupFullScreen: boolean;
  /** Whose new tickets they hear of; null: of all that they see. */
  newTicketMailboxes: string[] | null;
  sound: boolean;
  quiet: boolean;
  /** In minutes after midnight. */
  quietFrom: number;
  quietTo: number;
  /** The days on which a quiet time begins: bit 0 is Monday. */
  quietDays: number;
  timeZone: string | null;
  /** Null counts as true. */
  urgentThrough: boolean | null;
  email: boolean;
  emailDelayMin: DigestDelayMinutes;
};

/** GET /push/web. Without a key the server sends nothing to browsers. */
export type WebPushSetup = { publicKey?: string };

/** GET /push/devices: where a person gets notifications. */
export type PushDevice = {
  id: string;
  /** Null: switched off from elsewhere. */
  active: boolean;
  label: string | null;
  platform: 'ios' | 'android' | 'desktop' | 'web';
  /** The one that asks. */
  thisSession: boolean;
  lastPushAt: string | null;
};
