/** A team's own apps: the events they hear of, their "/" commands, and the keys of the API. */

import { type Word, wordKey } from '../words.ts';

export const WEBHOOK_EVENTS = [
  'message.created',
  'ticket.created',
  'ticket.updated',
  'approval.decided',
] as const;
export type WebhookEvent = (typeof WEBHOOK_EVENTS)[number];

export const WEBHOOK_EVENT_LABELS: Record<WebhookEvent, Word> = {
  'message.created': wordKey('New messages in the channels chosen below'),
  'ticket.created': wordKey('New tickets'),
  'ticket.updated': wordKey('Ticket changes (status, who has it, priority, category, deleted or restored)'),
  'approval.decided': wordKey(
    'Approval cards decided (a final answer, including leave requests from Halvo Time)',
  ),
};

export const API_KEY_ACCESS = ['read', 'write'] as const;
export type ApiKeyAccess = (typeof API_KEY_ACCESS)[number];

/** Longest texts, in characters. */
export const APP_LIMITS = {
  name: 40,
  description: 200,
  commandDescription: 120,
  commandUsageHint: 80,
  keyName: 60,
} as const;
