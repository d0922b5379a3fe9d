import { z } from 'zod';
import {
  CHANNEL_ADDRESS_CHANGES,
  channelSlug,
  KLIPY_GIF_URL,
  MEMBER_HISTORIES,
  MENTION_CHOICES,
  MESSAGE_TEXT_LIMIT,
  NOTIFY_LEVELS,
  REACTIONS,
} from '../vocabulary/chat.ts';
import { inEnglish } from '../words.ts';
import { newApprovalRule } from './approvals.ts';
import {
  clientKey,
  countFromText,
  fileIds,
  id,
  linkIds,
  neededText,
  optionalText,
  text,
  time,
  trimmedText,
} from './form.ts';
import { newPollRule } from './polls.ts';

const mentions = z.array(id).max(50);

const gifAddress = z
  .string()
  .refine((url) => url.length <= 2000 && KLIPY_GIF_URL.test(url), inEnglish('A GIF must come from KLIPY.'));

const gifRule = z.object({
  id: z.string().regex(/^[A-Za-z0-9_-]{1,160}$/),
  title: trimmedText(0, 200).default(''),
  url: gifAddress,
  /** A picture of it that does not move. */
  still: gifAddress.nullable().default(null),
  width: z.int().min(1).max(4000),
  height: z.int().min(1).max(4000),
});

const mentionAccessRule = z.object({
  membershipId: id,
  choice: z.enum(MENTION_CHOICES),
  /** Keep the choice for this person and mailbox. */
  remember: z.boolean().default(false),
});

const written = {
  text: trimmedText(0, MESSAGE_TEXT_LIMIT).default(''),
  mentions: mentions.default([]),
  /** The first message of the thread. */
  parentId: id.optional(),
  quoteId: id.optional(),
  fileIds: fileIds.default([]),
  linkIds: linkIds.optional(),
  gif: gifRule.optional(),
  urgent: z.boolean().optional(),
};

type Written = { text: string; fileIds: string[]; linkIds?: string[]; gif?: object; crmCard?: string };

const hasContent = (message: Written) =>
  Boolean(
    message.text || message.fileIds.length > 0 || message.linkIds?.length || message.gif || message.crmCard,
  );
const noContent = { path: ['text'], message: inEnglish('Write a message or attach a file.') };

const textMessageRule = z
  .object({
    ...written,
    /** The share token of a card from a CRM page. */
    crmCard: text(0, 4000).optional(),
    clientKey,
    access: z.array(mentionAccessRule).max(50).default([]),
  })
  .refine(hasContent, noContent);

const markedMessageRules = {
  ticketId: z.object({
    ticketId: id,
    text: trimmedText(0, 2000).default(''),
    mentions: mentions.default([]),
    clientKey,
  }),
  poll: z.object({ poll: newPollRule, clientKey }),
  approval: z.object({ approval: newApprovalRule, fileIds: fileIds.default([]), clientKey }),
};

type MarkedMessage = z.output<(typeof markedMessageRules)[keyof typeof markedMessageRules]>;
type NewTextMessage = z.output<typeof textMessageRule>;
export type NewMessage = NewTextMessage | MarkedMessage;

/**
 * A new message of any kind. Cards are known by the field that carries them; a message without one is a text.
 * The kind is picked first, so that its failures name the person's own fields.
 */
export const newMessageRule = z.looseObject({}).transform((body, context): NewMessage => {
  const mark = Object.entries(markedMessageRules).find(([field]) => body[field] !== undefined);
  const checked = (mark?.[1] ?? textMessageRule).safeParse(body);
  if (checked.success) return checked.data;
  for (const { path, message } of checked.error.issues) context.addIssue({ code: 'custom', path, message });
  return z.NEVER;
});

/** A message to send later. */
export const newScheduledMessageRule = z.object({ ...written, sendAt: time }).refine(hasContent, noContent);
export type NewScheduledMessage = z.output<typeof newScheduledMessageRule>;

export const scheduledMessageChangesRule = z
  .object({
    text: trimmedText(0, MESSAGE_TEXT_LIMIT).optional(),
    mentions: mentions.optional(),
    sendAt: time.optional(),
    removeFileIds: z.array(id).max(50).optional(),
  })
  .refine(
    (changes) => Object.values(changes).some((change) => change !== undefined),
    inEnglish('Nothing to change.'),
  );
export type ScheduledMessageChanges = z.output<typeof scheduledMessageChangesRule>;

export const messageEditRule = z.object({
  text: trimmedText(1, MESSAGE_TEXT_LIMIT),
  mentions: mentions.default([]),
});

export const forwardMessageRule = z.object({
  conversationId: id,
  text: trimmedText(0, MESSAGE_TEXT_LIMIT).default(''),
  clientKey,
});

/** Text still being written; it is kept as it was typed. */
export const messageDraftRule = z.object({
  /** The thread it is written in; null is the conversation itself. */
  parentId: id.nullable().default(null),
  text: text(0, MESSAGE_TEXT_LIMIT),
});

/** A page of messages. */
export const messageListQuery = z
  .object({
    before: countFromText({ least: 1, most: Number.MAX_SAFE_INTEGER }).optional(),
    after: countFromText({ least: 0, most: Number.MAX_SAFE_INTEGER }).optional(),
    limit: countFromText({ least: 1, most: 100, byDefault: 50 }),
  })
  .refine(
    ({ before, after }) => before === undefined || after === undefined,
    inEnglish('Ask for messages before or after a point, not both.'),
  );
export type MessageListQuery = z.output<typeof messageListQuery>;

/** The last message read. */
export const readMarkRule = z.object({ seq: z.int().min(0) });

export const typingRule = z.object({ parentId: id.optional() });

export const followThreadRule = z.object({ following: z.boolean() });

const emojiPicture = /[\p{Extended_Pictographic}\p{Regional_Indicator}]/u;
/** Pictures and what joins or changes them: joiner, variation selector, keycap mark. */
const emojiOnly = /^(?:[\p{Extended_Pictographic}\p{Emoji_Presentation}#*\d]|\u200D|\uFE0F|\u20E3)+$/u;
const isEmoji = (value: string) => value.length <= 32 && emojiPicture.test(value) && emojiOnly.test(value);

export const reactionRule = z.union([
  z.object({ reaction: z.enum(REACTIONS) }),
  z.object({ emoji: z.string().refine(isEmoji, inEnglish('Choose one emoji.')) }),
]);
export type NewReaction = z.output<typeof reactionRule>;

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

/** The other people of a direct conversation; nobody else opens the person's notes to self. */
export const directConversationRule = z.object({ membershipIds: z.array(id).max(7) });

const groupName = neededText(60, inEnglish('Give the group a name'));
const groupedConversations = z.array(id).max(500);

export const newChannelGroupRule = z.object({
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

export const notifyLevelRule = z.object({ notify: z.enum(NOTIFY_LEVELS) });

/** The level for everyone in a conversation; null leaves it to each person. */
export const notifyForAllRule = z.object({
  level: z.enum(NOTIFY_LEVELS).exclude(['muted']).nullable(),
  /** People may not choose another level. */
  locked: z.boolean().default(false),
});

export const searchQuery = z.object({
  q: trimmedText(2, 120),
  /** Search only there. */
  conversation: id.optional(),
});

/** The files or the links of a conversation. */
export const sharedItemListQuery = z.object({
  q: trimmedText(0, 120).default(''),
  /** The last item of the page before. */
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
