import { z } from 'zod';
import { API_KEY_ACCESS, APP_LIMITS, WEBHOOK_EVENTS } from '../vocabulary/apps.ts';
import { inEnglish } from '../words.ts';
import { id, neededText, trimmedText, webUrl } from './form.ts';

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
});
export type NewApp = z.output<typeof newAppRule>;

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
export const newWebhookRule = z.object({ conversationId: id });

export const newCommandRule = z.object({
  name: commandName(inEnglish('Use 2 to 32 small letters, numbers, - or _, starting with a letter.')),
  description: neededText(APP_LIMITS.commandDescription, inEnglish('Say what the command does.')),
  usageHint: trimmedText(0, APP_LIMITS.commandUsageHint).nullish(),
  url: appAddress,
});
export type NewCommand = z.output<typeof newCommandRule>;

/** A command typed in a conversation, and what follows it. */
export const runCommandRule = z.object({
  name: commandName(),
  text: trimmedText(0, 4000).default(''),
  /** The thread it was typed in. */
  parentId: id.optional(),
});
export type RunCommand = z.output<typeof runCommandRule>;

export const apiKeySchema = z.object({
  name: neededText(APP_LIMITS.keyName, inEnglish('Give the key a name, such as what will use it.')),
  access: z.enum(API_KEY_ACCESS),
});
