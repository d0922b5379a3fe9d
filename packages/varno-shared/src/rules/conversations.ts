/** Rules of channels, direct conversations and groups of channels, and of looking for what is in them. */
import { z } from 'zod';
import {
  CHANNEL_ADDRESS_CHANGES,
  channelSlug,
  MEMBER_HISTORIES,
  MENTION_CHOICES,
  NOTIFY_LEVELS,
} from '../vocabulary/chat.ts';
import { SEARCH_LENGTH } from '../vocabulary/search.ts';
import { inEnglish } from '../words.ts';
import { countFromText, id, neededText, optionalAttempt, optionalText, trimmedText } from './form.ts';

const channelName = z
  .string()
  .transform(channelSlug)
  .refine((slug) => slug !== '', inEnglish('Use lower-case letters, numbers and dashes (up to 40).'));

export const newChannelRule = z.object({
  name: channelName,
  description: optionalText(500),
  private: z.boolean().default(false),
  memberIds: z.array(id).max(200).optional(),
});
export type NewChannel = z.output<typeof newChannelRule>;

export const conversationChangesRule = z.object({
  name: channelName.optional(),
  description: optionalText(500),
  archived: z.boolean().optional(),
  announceJoins: z.boolean().optional(),
  private: z.boolean().optional(),
});
export type ConversationChanges = z.output<typeof conversationChangesRule>;

export const channelAddressRule = z.object({ address: z.enum(CHANNEL_ADDRESS_CHANGES) });

export const newMembersRule = z.object({
  membershipIds: z.array(id).min(1).max(200),
  history: z.enum(MEMBER_HISTORIES).default('from_now'),
});

/** The other people of a direct conversation; an empty list opens the person's notes to self. */
export const directConversationRule = z.object({ membershipIds: z.array(id).max(7) });

const groupName = neededText(60, inEnglish('Give the group a name'));
const groupedConversations = z.array(id).max(500);

export const newChannelGroupRule = z.object({
  ...optionalAttempt,
  name: groupName,
  conversationIds: groupedConversations.default([]),
});

export const channelGroupChangesRule = z.object({
  name: groupName.optional(),
  move: z.enum(['up', 'down']).optional(),
});

export const groupedChannelsRule = z.object({ conversationIds: groupedConversations });

/** What to do from now on when this person is mentioned about this mailbox's tickets. */
export const mentionMemoryRule = z.object({
  mailboxId: id,
  membershipId: id,
  choice: z.enum(MENTION_CHOICES).exclude(['mailbox']),
});
export type MentionMemory = z.output<typeof mentionMemoryRule>;

export const notifyLevelRule = z.object({ notify: z.enum(NOTIFY_LEVELS) });

/** The level for everyone in a conversation; null leaves it to each person. */
export const notifyForAllRule = z.object({
  level: z.enum(NOTIFY_LEVELS).exclude(['muted']).nullable(),
  /** People may not choose another level. */
  locked: z.boolean().default(false),
});

export const searchQuery = z.object({
  q: trimmedText(SEARCH_LENGTH.least, SEARCH_LENGTH.most),
  /** Search only there. */
  conversation: id.optional(),
});

/** The files or the links of a conversation. */
export const sharedItemListQuery = z.object({
  q: trimmedText(0, 120).default(''),
  /** The message of the last item on the page before. */
  before: id.optional(),
  limit: countFromText({ least: 1, most: 50, byDefault: 30 }),
});
export type SharedItemListQuery = z.output<typeof sharedItemListQuery>;

/** Files of all conversations, to show in a call. */
export const chatFileListQuery = sharedItemListQuery.extend({
  /** The conversation whose files come first. */
  first: id.optional(),
  /** Only files that a call can present. */
  presentable: z.literal('1').optional(),
});
export type ChatFileListQuery = z.output<typeof chatFileListQuery>;
