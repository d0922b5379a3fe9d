/** The chat bubble on a team's website: how it looks, what it asks first and what its assistant knows. */

import { wordKey } from '../words.ts';

export const BUBBLE_ICONS = ['chat', 'question', 'wave', 'headset', 'logo'] as const;
export const BUBBLE_SHAPES = ['round', 'pill'] as const;
export const BUBBLE_SIDES = ['left', 'right'] as const;

export const CHAT_THEMES = ['light', 'dark', 'auto'] as const;
export const CHAT_FONTS = ['system', 'classic', 'rounded', 'serif', 'mono'] as const;
export const CHAT_HEADERS = ['none', 'initials', 'logo'] as const;

export const CHAT_CORNERS = ['square', 'soft', 'round'] as const;
/** In pixels. */
export const CHAT_CORNER_RADII = {
  square: 0,
  soft: 8,
  round: 16,
} as const satisfies Record<(typeof CHAT_CORNERS)[number], number>;

export const CHAT_SIZES = ['compact', 'standard', 'tall'] as const;
/** In pixels. */
export const CHAT_WINDOW_SIZES = {
  compact: { width: 340, height: 480 },
  standard: { width: 380, height: 600 },
  tall: { width: 400, height: 720 },
} as const satisfies Record<(typeof CHAT_SIZES)[number], { width: number; height: number }>;

/** Whether a visitor is asked for a name or an e-mail address. */
export const ASK_MODES = ['required', 'optional', 'off'] as const;
export type AskMode = (typeof ASK_MODES)[number];

export const PRE_CHAT_QUESTION_KINDS = ['short', 'long', 'phone', 'choice', 'checkbox'] as const;
export type PreChatQuestionKind = (typeof PRE_CHAT_QUESTION_KINDS)[number];
export const CHOICE_STYLES = ['buttons', 'dropdown'] as const;

/** `qa`: a question and its answer; `price`: an item of the price list. */
export const KNOWLEDGE_KINDS = ['qa', 'price'] as const;

/** How the bubble looks until the organization chooses, and where its design cannot be had. */
export const STANDARD_BUBBLE = {
  color: '#1f3a5f',
  icon: 'chat',
  shape: 'round',
  words: '',
  side: 'right',
  sideOffset: 16,
  bottomOffset: 16,
  hideOnPhones: false,
} as const;

/** What the chat says until the organization writes words of its own. Everybody reads them in their language. */
export const STANDARD_WORDS = {
  greeting: wordKey('Hello! How can we help?'),
  awayText: wordKey(
    'We are away right now. Leave a message, and we will answer here as soon as we are back.',
  ),
} as const;

/** What the server tells the team of a visitor by itself, by the id of the answer. */
export const VISITOR_FACTS = {
  page: wordKey('Page'),
  organization: wordKey('Organization'),
  app: wordKey('App'),
} as const;

/** Of the website's page on which the visitor is. */
export const PAGE_ADDRESS_MAX = 500;

/** Texts in characters, distances in pixels, the rest in numbers of entries. */
export const LIVE_CHAT_LIMITS = {
  name: 60,
  greeting: 300,
  origins: 20,
  bubbleWords: 30,
  bubbleOffset: 120,
  quickStarts: 4,
  quickStart: 60,
  questions: 10,
  questionLabel: 120,
  questionHint: 200,
  questionLink: 300,
  choicesLeast: 2,
  choicesMost: 12,
  choice: 60,
  knowledge: 200,
  knowledgeTitle: 200,
  price: 60,
  visitorMessage: 4000,
} as const;
export const KNOWLEDGE_ANSWER_MAX = 4000;
export const LIVE_CHAT_LOGO_MAX_BYTES = 524_288;
/** A picture or a PDF that a visitor sends. */
export const VISITOR_FILE_MAX_BYTES = 10 * 1024 * 1024;

/** Owed to the makers of the list that tells a visitor's country. */
export const GEO_CREDIT = { text: wordKey('IP geolocation by DB-IP'), url: 'https://db-ip.com' } as const;

/** Black or white words, whichever read better on a colour written as `#` and six hex digits. */
export function textColourOn(colour: string): '#ffffff' | '#15202b' {
  const white = '#ffffff';
  const dark = '#15202b';
  if (!/^#[0-9a-f]{6}$/i.test(colour)) return white;
  const background = luminance(colour);
  return contrast(luminance(white), background) >= contrast(luminance(dark), background) ? white : dark;
}

/** Relative luminance and contrast as WCAG defines them. */
function luminance(colour: string): number {
  const channel = (start: number) => {
    const share = Number.parseInt(colour.slice(start, start + 2), 16) / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  };
  return 0.2126 * channel(1) + 0.7152 * channel(3) + 0.0722 * channel(5);
}

function contrast(one: number, other: number): number {
  return (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05);
}
