/** The chat on an organization's website: its settings, and what the website and its visitors get of them. */
import type { LiveChatDesign, PreChatQuestion } from '../rules/live-chat.ts';
import type { FileKind } from '../vocabulary/files.ts';
import type { AskMode } from '../vocabulary/live-chat.ts';
import type { LiveChatAssistant } from './live-chat-assistant.ts';

/** GET and PUT /live-chat, and the answer to a new logo. */
export type LiveChatSettings = {
  /** The bubble is shown on the websites. */
  enabled: boolean;
  name: string;
  greeting: string;
  /** Said outside of the team's hours. */
  awayText: string;
  /** The websites that may show the chat, as origins. Without any, only our own pages do. */
  origins: string[];
  /** Countries whose visitors may chat, by their two letters; null until the organization has chosen. */
  allowedCountries: string[] | null;
  /** The organization's own. */
  defaultCountry: string;
  /** `not_loaded`: the server cannot tell yet where a visitor is, and lets everyone in. `off`: it never will. */
  countryCheck: 'ok' | 'not_loaded' | 'off';
  askName: AskMode;
  askEmail: AskMode;
  questions: PreChatQuestion[];
  /** Rises whenever other questions are saved. */
  questionsVersion: number;
  design: LiveChatDesign;
  assistant?: LiveChatAssistant;
  logoPath: string | null;
  /** The chat as a page of its own. Its origin is the server's public one. */
  pageUrl: string;
  previewUrl: string;
  /** The line that a website adds. */
  snippet: string;
};

/** GET /api/lc/w/{widget}/design: what the bubble on a website needs. */
export type BubbleDesign = {
  enabled: true;
  design: LiveChatDesign;
  /** A small picture. */
  logoPath: string | null;
};

/** GET /api/lc/w/{widget}: what the visitor's page shows before the chat begins. */
export type VisitorPage = Pick<
  LiveChatSettings,
  'name' | 'greeting' | 'awayText' | 'askName' | 'askEmail' | 'questions' | 'design' | 'logoPath'
> & {
  /** Somebody of the team is there, as far as their hours tell. */
  open: boolean;
};

/** What the settings page posts to its preview. */
export type LiveChatPreviewMessage = VisitorPage & {
  halvovarno: 'lc-preview';
  screen: 'start' | 'chat';
};

/** GET /api/lc/w/{widget}/puzzle: a chat begins with its answer, the number that makes `challenge` of `salt`. */
export type VisitorPuzzle = { challenge: string; salt: string; signature: string; maxnumber: number };

/** A message as the visitor reads it. */
export type PersonChatMessage = {
  id: string;
  from: 'visitor' | 'person' | 'assistant';
  /** Who of the team wrote it, where the organization shows that. */
  name: string | null;
  at: string;
  text: string;
  files: { id: string; name: string; size: number; kind: FileKind; picture: boolean }[];
  /** Answers to choose from, for as long as nothing follows. */
  choices: string[];
  /** Under which the visitor's page sent it. */
  clientKey: string | null;
};

/** GET /api/lc/chat: what came after the message that the page has. */
export type PersonChatNews = { messages: PersonChatMessage[] };

/** POST /api/lc/w/{widget}/chats: `token` is the visitor's key to the chat. */
export type StartedVisitorChat = PersonChatNews & { token: string };
