/** Halvo Qimo in a website's chat: what it may do there, the steps it takes visitors through and what it knows. */
import type { LiveChatFlow } from '../vocabulary/chat-flow.ts';
import type { KNOWLEDGE_KINDS } from '../vocabulary/live-chat.ts';

/** Part of the live chat's settings. */
export type LiveChatAssistant = {
  /** Anything but `ok` keeps it from working; `qimo_off`: the organization has not switched it on. */
  access: 'ok' | 'qimo_off';
  enabled: boolean;
  /** It may tell what stands in the price list. */
  prices: boolean;
  /** Outside of the team's hours it takes the visitor's details. */
  afterHours: boolean;
  /** The memberships of those who are told of a hot lead. Nobody: Owners and Administrators are. */
  watchers: string[];
};

/** GET and PUT /live-chat/tree. Null while nothing was saved. */
export type SavedChatFlow = { tree: LiveChatFlow | null; version: number | null };

/** GET and PUT /live-chat/knowledge answer a list of them as `items`. */
export type KnowledgeRow = {
  id: string;
  kind: (typeof KNOWLEDGE_KINDS)[number];
  /** The question, or what has the price. */
  title: string;
  /** The answer, or a note. */
  body: string;
  /** Null for questions. */
  price: string | null;
};
