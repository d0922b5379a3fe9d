export const SIBBO_ASKS = ['ideas', 'day', 'numbers', 'chat'] as const;
export type SibboAsk = (typeof SIBBO_ASKS)[number];

/** How an answer is drawn. */
export const SIBBO_MOODS = ['happy', 'idea', 'numbers', 'thinking', 'unsure'] as const;
export type SibboMood = (typeof SIBBO_MOODS)[number];

/** Lengths of texts in characters, and the most entries of each list. */
export const SIBBO_ASK_LIMITS = {
  words: 800,
  history: 12,
  historyText: 2000,
  placeMessages: 30,
  placeText: 1000,
  text: 1200,
  ideas: 3,
  ideaTitle: 120,
  ideaDetail: 400,
  numbers: 6,
  said: 200,
  working: 300,
  answer: 120,
  followUps: 3,
  followUp: 60,
} as const;
