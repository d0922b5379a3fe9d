import { wordKey } from '../words.ts';

export const NOTIFICATION_KINDS = [
  'direct',
  'mention',
  'thread_reply',
  'ticket_discussion',
  'assigned',
  'reminder',
  'bounced',
  'live_chat',
  'checkin',
  'suggestion',
  'hot_lead',
  'new_ticket',
] as const;
export type NotificationKind = (typeof NOTIFICATION_KINDS)[number];

/** All that a notification can tell of. People switch off those above, one by one. */
const NEWS_KINDS = [
  ...NOTIFICATION_KINDS,
  'product_report',
  'product_message',
  'mailbox_full',
  'mailbox_failing',
  'mailbox_request',
  'mailbox_decided',
  'approval',
  'approval_update',
  'game',
  'drafts_ready',
  /** Of meetings that they recorded: the summary waits for them, and the month's minutes come to an end. */
  'sibbo_summary',
  'sibbo_minutes',
  /** It rings for them now. What they missed is told as the message that it began with. */
  'call',
] as const;
export type NewsKind = (typeof NEWS_KINDS)[number];

/** What a colleague said to the person. */
const MENTIONS_AND_REPLIES: readonly NewsKind[] = ['mention', 'thread_reply', 'ticket_discussion'];
export const isMentionOrReply = (kind: NewsKind): boolean => MENTIONS_AND_REPLIES.includes(kind);

/** The kinds that may show as pop-up cards. */
export const POPUP_KINDS = [
  'direct',
  'mention',
  'thread_reply',
  'new_ticket',
  'assigned',
  'live_chat',
] as const satisfies readonly NotificationKind[];
export type PopupKind = (typeof POPUP_KINDS)[number];

export const POPUP_CORNERS = ['top-left', 'top-right', 'bottom-right', 'bottom-left'] as const;
export type PopupCorner = (typeof POPUP_CORNERS)[number];

export const POPUP_SIZES = ['compact', 'roomy'] as const;
export type PopupSize = (typeof POPUP_SIZES)[number];

/** With 0 a card stays until it is closed. */
export const POPUP_STAY_SECONDS = [5, 10, 30, 0] as const;
export type PopupStaySeconds = (typeof POPUP_STAY_SECONDS)[number];

/** How long something stays unread before an e-mail tells of it. */
export const DIGEST_DELAY_MINUTES = [5, 10, 30, 60] as const;
export type DigestDelayMinutes = (typeof DIGEST_DELAY_MINUTES)[number];

/** Each sounds from `/sounds/tone_{id}.m4a`. */
export const TONES = [
  { id: 'halvo_varno', label: wordKey('Halvo Varno') },
  { id: 'announcement', label: wordKey('Announcement') },
  { id: 'app_alert', label: wordKey('App alert') },
  { id: 'chat', label: wordKey('Chat') },
  { id: 'gentle', label: wordKey('Gentle') },
  { id: 'mountain', label: wordKey('Mountain') },
  { id: 'mysterious', label: wordKey('Mysterious') },
  { id: 'new_message', label: wordKey('New message') },
  { id: 'nice', label: wordKey('Nice') },
  { id: 'notification_1', label: wordKey('Notification 1') },
  { id: 'notification_2', label: wordKey('Notification 2') },
  { id: 'notification_3', label: wordKey('Notification 3') },
  { id: 'pop', label: wordKey('Pop') },
  { id: 'ting', label: wordKey('Ting') },
  { id: 'ambient_bell', label: wordKey('Ambient bell') },
  { id: 'app_alert_2', label: wordKey('App alert 2') },
  { id: 'correct', label: wordKey('Correct') },
  { id: 'device_open', label: wordKey('Device open') },
  { id: 'glock', label: wordKey('Glock') },
  { id: 'marimba', label: wordKey('Marimba') },
  { id: 'notification_effect', label: wordKey('Notification effect') },
  { id: 'sms', label: wordKey('SMS') },
  { id: 'simple_square', label: wordKey('Simple square') },
  { id: 'simple_square_melody', label: wordKey('Simple square with melody') },
  { id: 'soft_bell', label: wordKey('Soft bell') },
  { id: 'soft_media', label: wordKey('Soft media') },
  { id: 'tropical', label: wordKey('Tropical') },
] as const;
export type ToneId = (typeof TONES)[number]['id'];

export const TONE_IDS: readonly ToneId[] = TONES.map(({ id }) => id);
export const DEFAULT_TONE: ToneId = 'halvo_varno';

/** Who sets a group's tone to null hears their main one there. */
export type ChosenTones = {
  tone: ToneId;
  toneTickets: ToneId | null;
  toneChannels: ToneId | null;
  toneDirect: ToneId | null;
};

/** `channel_message`: what people hear of a channel whose every message they want to be told of. */
type ToneKind = NewsKind | 'channel_message';

export function toneForKind(kind: ToneKind, tones: ChosenTones): ToneId {
  const group = TONE_GROUPS[kind];
  return (group && tones[group]) ?? tones.tone;
}

/** Those with null sound as the person's main tone. */
const TONE_GROUPS: Readonly<Record<ToneKind, Exclude<keyof ChosenTones, 'tone'> | null>> = {
  direct: 'toneDirect',
  mention: 'toneChannels',
  thread_reply: 'toneChannels',
  channel_message: 'toneChannels',
  new_ticket: 'toneTickets',
  assigned: 'toneTickets',
  live_chat: 'toneTickets',
  reminder: 'toneTickets',
  ticket_discussion: 'toneTickets',
  bounced: 'toneTickets',
  hot_lead: 'toneTickets',
  checkin: null,
  suggestion: null,
  product_report: null,
  product_message: null,
  mailbox_full: null,
  mailbox_failing: null,
  mailbox_request: null,
  mailbox_decided: null,
  approval: null,
  approval_update: null,
  game: null,
  drafts_ready: null,
  sibbo_summary: null,
  sibbo_minutes: null,
  call: null,
};
