import { z } from 'zod';
import { API_KEY_ACCESS, APP_LIMITS, WEBHOOK_EVENTS } from '../vocabulary/apps.ts';
import { MESSAGE_TEXT_LIMIT } from '../vocabulary/chat.ts';
import { inEnglish } from '../words.ts';
import { clientKey, id, neededText, trimmedText, webUrl } from './form.ts';

const description = trimmedText(0, APP_LIMITS.description).nullish();

/** The server posts to these addresses. */
const appAddress = webUrl(500, inEnglish('Enter a full address, starting with https://'));

const commandName = (otherwise?: string) =>
  z
    .string()
    .trim()
    .toLowerCase()
    .regex(/^[a-z][a-z0-9_-]{1,31}$/, otherwise);

export const newAppRule = z.object({
  name: neededText(APP_LIMITS.name, inEnglish('Give the app a name.')),
  description,
  clientKey: clientKey.optional(),
});

export const appChangesRule = z.object({
  name: trimmedText(1, APP_LIMITS.name).optional(),
  description,
  /** Null: the app hears of nothing. */
  eventsUrl: appAddress.nullish(),
  events: z.array(z.enum(WEBHOOK_EVENTS)).max(WEBHOOK_EVENTS.length).optional(),
  /** The channels whose new messages are sent. */
  eventChannels: z.array(id).max(100).optional(),
});
export type AppChanges = z.output<typeof appChangesRule>;

/** An address that posts into one channel. */
export const newWebhookRule = z.object({ conversationId: id, clientKey: clientKey.optional() });

export const newCommandRule = z.object({
  name: commandName(inEnglish('Use 2 to 32 small letters, numbers, - or _, starting with a letter.')),
  description: neededText(APP_LIMITS.commandDescription, inEnglish('Say what the command does.')),
  usageHint: trimmedText(0, APP_LIMITS.commandUsageHint).nullish(),
  url: appAddress,
  clientKey: clientKey.optional(),
});

/** A command typed in a conversation, and what follows it. */
export const runCommandRule = z.object({
  name: commandName(),
  text: trimmedText(0, 4000).default(''),
  /** The thread it was typed in. */
  parentId: id.optional(),
  clientKey: clientKey.optional(),
});
export type RunCommand = z.output<typeof runCommandRule>;

/** What comes to the address of an incoming webhook. */
export const hookMessageRule = z.object({
  text: neededText(MESSAGE_TEXT_LIMIT, inEnglish('Send a text, such as {"text": "Hello"}.')),
  /** A message, in whose thread it answers. */
  threadId: id.nullish(),
});

/** What an app answers to a command, at once or later. Others know the second way to say who reads it. */
export const appAnswerRule = z.object({
  text: neededText(MESSAGE_TEXT_LIMIT, inEnglish('Send a text, such as {"text": "Hello"}.')),
  visibility: z.enum(['channel', 'me']).nullish(),
  response_type: z.enum(['in_channel', 'ephemeral']).nullish(),
});
export type AppAnswer = z.output<typeof appAnswerRule>;

export const apiKeySchema = z.object({
  name: neededText(APP_LIMITS.keyName, inEnglish('Give the key a name, such as what will use it.')),
  access: z.enum(API_KEY_ACCESS),
  clientKey: clientKey.optional(),
});
