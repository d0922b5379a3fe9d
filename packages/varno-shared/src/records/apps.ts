import type { ApiKeyAccess, WebhookEvent } from '../vocabulary/apps.ts';

/** GET /apps: another tool that the team has connected. */
export type IntegrationApp = {
  id: string;
  name: string;
  description: string | null;
  /** Null when nobody knows the name any more. */
  createdBy: string | null;
  createdAt: string;
  /** Where it hears of events; null: of none. */
  eventsUrl: string | null;
  events: WebhookEvent[];
  /** The channels whose new messages it hears of. */
  eventChannels: { id: string }[];
  webhooks: IncomingWebhook[];
  commands: AppCommand[];
  /** The latest events, the newest first. */
  deliveries: AppDelivery[];
};

/** An address that posts into a channel. */
export type IncomingWebhook = {
  id: string;
  /** Without the title of a private channel that the reader is not in. */
  conversation: { title: string | null };
  createdAt: string;
  lastUsedAt: string | null;
  /** Only in the answer that made it. */
  url?: string;
};

export type AppCommand = {
  id: string;
  /** Without "/". */
  name: string;
  description: string;
  usageHint: string | null;
  url: string;
};

export type AppDelivery = {
  id: string;
  event: WebhookEvent;
  createdAt: string;
  /** `waiting`: for its first or for another try. */
  status: 'sent' | 'failed' | 'waiting';
  attempts: number;
  /** Null when the last try got no answer. */
  lastStatus: number | null;
};

/** POST /apps. The secret is told this once. */
export type NewAppAnswer = { app: IntegrationApp; signingSecret: string };

/** What an app answered to a command. */
export type CommandAnswer = {
  /** For whoever typed it. */
  note: string | null;
  /** It posted a message. */
  posted: boolean;
};

/** GET /chat/command-answers: what apps answered later, for the reader alone. It stays until they put it away. */
export type LateCommandAnswer = {
  id: string;
  conversationId: string;
  /** The thread in which it was typed. */
  parentId: string | null;
  app: string;
  text: string;
};

/** GET /api-keys */
export type ApiKey = {
  id: string;
  name: string;
  access: ApiKeyAccess;
  /** It acts as this person. */
  owner: { name: string };
  /** How it ends. */
  hint: string;
  createdAt: string;
  lastUsedAt: string | null;
};

/** POST /api-keys. The secret is told this once. */
export type NewApiKeyAnswer = { key: ApiKey; secret: string };
