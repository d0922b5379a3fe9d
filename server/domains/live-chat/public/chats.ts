/** Live chats for the areas that begin them or answer in them. What changes something is part of a write. */
import { createHmac, randomUUID } from 'node:crypto';
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { attempt, get, insert, sql } from '#server/core/database.ts';
import type { VisitorWords } from '#server/core/domain.ts';
import { hashOf } from '#server/core/keys.ts';
import { everyoneWho, thoseWho } from '#server/domains/people/public/members.ts';
import { liveChatAccess } from '#server/domains/qimo/public/access.ts';
import { settingsOf, timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import {
  handToTeam,
  nameVisitor,
  noteAnswer,
  openLiveChat,
  sayInChat,
} from '#server/domains/tickets/public/live-chats.ts';
import type { LiveChatAssistant } from '#shared/records/live-chat-assistant.ts';
import type { ChatHandOver, Ticket } from '#shared/records/tickets.ts';
import type { CollectedField } from '#shared/vocabulary/chat-flow.ts';
import { VISITOR_FACTS } from '#shared/vocabulary/live-chat.ts';
import { isWithinHours } from '#shared/vocabulary/vavado-hours.ts';
import { widgetOf } from '../settings.ts';

export type Chat = { ticketId: string; organizationId: string };

/** The chat of whoever brings this key, which only its visitor has. */
export const chatWithKey = (key: string): Chat | undefined =>
  get<Chat>(sql`select ticketId, organizationId from visitorChats where keyHash = ${hashOf(key)}`);

/** Made from something that nobody else knows, so that a request that comes again leads to the same chat. */
export const keyFrom = (clientKey: string): string =>
  createHmac('sha256', clientKey).update('visitor-chat').digest('base64url');

/** Somebody of the team is there. Without hours, always. */
export function isOpen(organizationId: string): boolean {
  const { hours } = settingsOf(organizationId);
  return !hours || isWithinHours(hours, timezoneOf(organizationId), new Date(now()));
}

export function liveChatOf(organizationId: string): {
  name: string;
  assistant: LiveChatAssistant;
  isOpen: boolean;
} {
  const { name, assistant } = widgetOf(organizationId);
  return {
    name,
    assistant: { access: liveChatAccess(organizationId), ...assistant },
    isOpen: isOpen(organizationId),
  };
}

type NewChat = {
  organizationId: string;
  name: string | null;
  email: string | null;
  text: string;
  /** Of the website, where they are. */
  page?: string | null | undefined;
  answers?: Ticket['answers'];
  /** Known to the visitor alone. With the same one, the answer is the same chat and a key that works. */
  clientKey?: string;
  /** That they solved for it. */
  puzzle?: string;
};

/** Opens a ticket with the visitor's first words. `token` lets its holder read and write under `/api/lc/chat`. */
export function openVisitorChat({
  page,
  answers = [],
  clientKey = randomUUID(),
  puzzle,
  ...words
}: NewChat): { ticketId: string; number: number; token: string } {
  const { organizationId, text } = words;
  const token = keyFrom(clientKey);
  let ticketId = chatWithKey(token)?.ticketId;
  if (!ticketId) {
    const where = page ? [{ id: 'page', label: VISITOR_FACTS.page, value: page }] : [];
    const opened = openLiveChat({ ...words, answers: [...answers, ...where] });
    ticketId = opened.ticketId;
    const keyHash = hashOf(token);
    insert('visitorChats', { ticketId, organizationId, keyHash, puzzle, createdAt: now() });
    tellWords({ organizationId, ...opened, text, first: true });
  }
  const ticket = get<{ number: number }>(sql`select number from tickets where id = ${ticketId}`);
  return { ticketId, number: ticket?.number ?? 0, token };
}

/**
 * Lets whoever answers by itself hear what a visitor wrote, unless the team took it for spam. Their words are there for the
 * team even when that fails.
 */
export function tellWords(words: VisitorWords): void {
  if (get(sql`select 1 from tickets where id = ${words.ticketId} and status = 'spam'`)) return;
  for (const [, take] of fromAreas('takeVisitorWords')) attempt(() => take(words));
}

/** Halvo Qimo's words, on the ticket and on the visitor's page. `choices`: buttons that answer for the visitor. */
export function sayAsQimo(
  ticketId: string,
  { text, choices = [] }: { text: string; choices?: readonly string[] },
): string {
  const messageId = sayInChat(ticketId, text);
  if (choices.length > 0) {
    const chat = get<Chat>(sql`select organizationId from tickets where id = ${ticketId}`);
    const { organizationId = '' } = chat ?? {};
    insert('visitorChoices', { messageId, organizationId, choices: JSON.stringify(choices) });
  }
  return messageId;
}

/** A detail that the visitor was asked for. Their name and address also name the ticket's customer. */
export function noteDetail(
  ticketId: string,
  { field, ...answer }: Ticket['answers'][number] & { field: CollectedField },
): void {
  noteAnswer(ticketId, answer);
  const value = String(answer.value);
  if (field === 'name') nameVisitor(ticketId, { name: value });
  if (field === 'email') nameVisitor(ticketId, { email: value });
}

/** A hot lead: those who watch for them are told, or else the Owners and Administrators. */
export function passToTeam({ ticketId, organizationId }: Chat, reason: ChatHandOver['reason']): void {
  const { watchers } = widgetOf(organizationId).assistant;
  const present = thoseWho('ticket.view', watchers);
  handToTeam(ticketId, reason, present.length > 0 ? present : everyoneWho('varno.manage', organizationId));
}

/** From then on nobody else answers. */
export const hasPersonAnswered = (ticketId: string): boolean =>
  get(
    sql`select 1 from ticketMessages where ticketId = ${ticketId} and kind = 'out' and not byQimo and not autoReply`,
  ) !== undefined;
