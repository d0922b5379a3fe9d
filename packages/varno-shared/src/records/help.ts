/** Help: its assistant's chat, the articles, the pictures of each step and the tutorials. */

import type { Language } from '../languages.ts';

/** GET /help/info, and for visitors /api/help/v1/info. */
export type HelpInfo = {
  /** False: the assistant cannot be asked now. */
  available: boolean;
  /** Halvo Support is there now. */
  open: boolean;
  /** First questions to choose from. */
  starters: { title: string; shotId: string }[];
  assistant: { name: string };
};

export type HelpSession = {
  id: string;
  /** The key to the chat with Halvo Support, once that has the conversation. */
  token?: string;
  /** `person`: Halvo Support answers. */
  state: 'ai' | 'person' | 'ended';
  /** Oldest first. */
  turns: HelpTurn[];
  /** Of the ticket at Halvo Support. */
  ticketNumber: number | null;
  /** How many answers did not help. */
  didntWork: number;
  assistant: { name: string };
};

export type HelpTurn = {
  id: string;
  role: 'person' | 'assistant';
  /** The assistant writes help text: `web/help/text/help-text.ts` tells what that is. */
  text: string;
  /** `team`: a person should take over. */
  route: 'self' | 'team';
  canAskPerson: boolean;
  videos: TutorialVideo[];
  shots: HelpShot[];
  articles: { slug: string; title: string; summary: string }[];
};

/** POST /help/turns */
export type HelpAnswered = { question: HelpTurn; answer: HelpTurn };

/** POST /help/ask-person */
export type HelpHandedOver = { ticketNumber: number; token?: string };

export type HelpArticle = {
  title: string;
  summary: string;
  /** Help text. */
  body: string;
  videos: TutorialVideo[];
  shots: HelpShot[];
};

/** How to do one thing, step by step, with a picture for wide and one for narrow screens. */
export type HelpShot = { id: string; title: string; desktop: string; phone: string; steps: string[] };

export type TutorialVideo = {
  /** In which the film was made, with its captions; English unless it says so. */
  language?: Language;
  id: string;
  title: string;
  seconds: number;
  poster: string;
  src: string;
  /** In English. */
  captions: string;
};

/** GET /help/videos */
export type TutorialList = { series: { id: string; title: string; videos: TutorialVideo[] }[] };

/** GET and PUT /me/intro. Null while the person has never closed the tour. */
export type IntroSeen = { seenAt: string | null };
