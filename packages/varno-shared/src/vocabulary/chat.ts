/** How loud a conversation is for a person. */
import { DAY_MS } from './durations.ts';

export const NOTIFY_LEVELS = ['all', 'mentions', 'muted'] as const;
export type NotifyLevel = (typeof NOTIFY_LEVELS)[number];

export const REACTIONS = [
  'thumbs_up',
  'heart',
  'check',
  'eyes',
  'thanks',
  'celebrate',
  'fire',
  'question',
] as const;
export type Reaction = (typeof REACTIONS)[number];

export const REACTION_EMOJI: Record<Reaction, string> = {
  thumbs_up: '👍',
  heart: '\u2764\uFE0F',
  check: '✅',
  eyes: '👀',
  thanks: '🙏',
  celebrate: '🎉',
  fire: '🔥',
  question: '❓',
};

/** Some systems write an emoji with the mark that makes it colourful, some without. Compared are emoji without it. */
export const plainEmoji = (emoji: string): string => emoji.replaceAll('\uFE0F', '');

/**
 * What to do when someone mentioned cannot see the ticket or mailbox that a message is about: take the mention
 * out, let them see the ticket, or let them see the mailbox.
 */
export const MENTION_CHOICES = ['untag', 'ticket', 'mailbox'] as const;
export type MentionChoice = (typeof MENTION_CHOICES)[number];

/** Give a channel an e-mail address, replace the address, or take it away. */
export const CHANNEL_ADDRESS_CHANGES = ['on', 'new', 'off'] as const;
export type ChannelAddressChange = (typeof CHANNEL_ADDRESS_CHANGES)[number];

/** What someone added to a channel may read of it. */
export const MEMBER_HISTORIES = ['all', 'from_now'] as const;
export type MemberHistory = (typeof MEMBER_HISTORIES)[number];

/** The people whom somebody keeps at hand. */
export const MOST_PINNED_PEOPLE = 6;

export const MESSAGE_TEXT_LIMIT = 20_000;

/** A scheduled message is at least a minute and at most 90 days ahead. */
export const SCHEDULE_MIN_LEAD_MS = 60_000;
export const SCHEDULE_MAX_LEAD_MS = 90 * DAY_MS;

/** The hosts on which the GIF service keeps its pictures. */
const KLIPY_GIF_URL = /^https:\/\/static\d{0,2}\.klipy\.com\//;

/** Whether a picture comes from the GIF service; people's pages load none from elsewhere. `hosts`: further ones of it. */
export const isGifAddress = (url: string, hosts: readonly string[]): boolean =>
  !/[\s"'<>\\]/.test(url) && (KLIPY_GIF_URL.test(url) || hosts.some((host) => url.startsWith(`${host}/`)));

/** The form in which a channel's name is kept: `Café Menu!` becomes `cafe-menu`. */
export function channelSlug(name: string): string {
  return name
    .normalize('NFKD')
    .replace(/[\u0300-\u036F]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '')
    .slice(0, 40)
    .replace(/-$/, '');
}
