/** What the visitors of a website send: people without an account, whose words are never trusted. */
import { z } from 'zod';
import { stepIdPattern } from '../vocabulary/chat-flow.ts';
import { LIVE_CHAT_LIMITS } from '../vocabulary/live-chat.ts';
import { uploadHeaders } from './files.ts';
import { countFromText, emailAddress, id, looseClientKey, text, trimmedText } from './form.ts';

const message = trimmedText(1, LIVE_CHAT_LIMITS.visitorMessage);
const sha256 = z.string().regex(/^[0-9a-f]{64}$/);

/** The answer to a puzzle that costs a visitor's browser a moment and a spammer's machine many. */
const proof = z.object({
  challenge: sha256,
  salt: text(1, 120),
  signature: sha256,
  number: z.int().min(0).max(10_000_000),
});
export type VisitorProof = z.output<typeof proof>;

/** The chat's form sends what is left empty. */
const orAbsent = (value: string) => value || undefined;

/** The chat's first message. */
export const startVisitorChatRule = z.object({
  name: trimmedText(0, 80).transform(orAbsent).optional(),
  email: z.string().trim().transform(orAbsent).pipe(emailAddress.optional()).optional(),
  text: message,
  /** The address of the website's page that the visitor is on. */
  page: trimmedText(0, 500).optional(),
  answers: z.record(z.string().regex(stepIdPattern), z.union([text(0, 1000), z.boolean()])).optional(),
  proof: proof.optional(),
});
export type StartVisitorChat = z.output<typeof startVisitorChatRule>;

export const visitorMessageRule = z.object({ text: message, clientKey: looseClientKey });

export const visitorFileHeaders = z.looseObject({
  ...uploadHeaders.shape,
  'x-varno-client-key': looseClientKey.optional(),
});

/** `begun`: the visitor has a chat already. */
export const bubbleDesignQuery = z.object({ begun: z.literal('1').optional() });

/** Waits for news: the last message that the visitor has, and for how many seconds at most. */
export const visitorNewsQuery = z.object({
  after: id.optional(),
  wait: countFromText({ least: 0, most: 25, byDefault: 0 }),
});
