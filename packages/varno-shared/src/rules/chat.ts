import { z } from 'zod';
import { MENTION_CHOICES, MESSAGE_TEXT_LIMIT, REACTIONS } from '../vocabulary/chat.ts';
import { PRIORITIES, TICKET_LIMITS } from '../vocabulary/tickets.ts';
import { inEnglish } from '../words.ts';
import { attempt, clientKey, countFromText, fileIds, id, linkIds, text, time, trimmedText } from './form.ts';

const mentions = z.array(id).max(50);

/** The server knows from where they may come. */
const gifAddress = text(1, 2000);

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
export type AccessChoice = z.output<typeof mentionAccessRule>;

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
  /** The draft that this was until now, and what the page knew of it: what another device has added stays a draft. */
  draftKey: clientKey.optional(),
  knownDraft: text(0, MESSAGE_TEXT_LIMIT).optional(),
};

type Written = { text: string; fileIds: string[]; linkIds?: string[]; gif?: object; crmCard?: string };

export const hasContent = (message: Written): boolean =>
  Boolean(
    message.text || message.fileIds.length > 0 || message.linkIds?.length || message.gif || message.crmCard,
  );
const noContent = { path: ['text'], message: inEnglish('Write a message or attach a file.') };

const textMessageRule = z
  .object({
    ...written,
    /** The share token of a card from a CRM page. */
    crmCard: text(0, 4000).optional(),
    ...attempt,
    access: z.array(mentionAccessRule).max(50).default([]),
  })
  .refine(hasContent, noContent);

export type NewTextMessage = z.output<typeof textMessageRule>;
/** What other features let people post: a poll, a ticket. */
export type NewCard = { clientKey: string; insteadOf?: readonly string[] };

/**
 * A new message of any kind. Cards are known by the field that carries them, and `cardRules` has their rules by it; a
 * message without one is a text. The kind is picked first, so that its failures name the person's own fields.
 */
export const newMessageRule = (cardRules: () => ReadonlyMap<string, z.ZodType<NewCard>>) =>
  z.looseObject({}).transform((body, context): NewTextMessage | NewCard => {
    const rule = cardRules()
      .entries()
      .find(([field]) => body[field] !== undefined)?.[1];
    const checked = (rule ?? textMessageRule).safeParse(body);
    if (checked.success) return checked.data;
    for (const { path, message } of checked.error.issues) {
      context.addIssue({ code: 'custom', path, message });
    }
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
  ...attempt,
});

/** Makes a ticket from a message. */
export const messageTicketRule = z.object({
  subject: trimmedText(1, TICKET_LIMITS.subject),
  assigneeMembershipId: id.nullish(),
  priority: z.enum(PRIORITIES).default('normal'),
});
export type MessageTicket = z.output<typeof messageTicketRule>;

/** Text still being written; it is kept as it was typed. */
export const messageDraftRule = z.object({
  /** The thread it is written in; null is the conversation itself. */
  parentId: id.nullable().default(null),
  text: text(0, MESSAGE_TEXT_LIMIT),
  /** New with every text that somebody begins. Once that text was sent, no save brings it back. */
  draftKey: clientKey.optional(),
  /** What the page knew of it: the person may have written there on another device since. */
  known: text(0, MESSAGE_TEXT_LIMIT).optional(),
});
export type MessageDraft = z.output<typeof messageDraftRule>;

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
