/*
 * Offers ideas in a single step, with no lookups: the day's counts give the first ones, and stock
 * ideas fill the places left.
 */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { SIBBO_ASK_LIMITS as limits } from '#shared/vocabulary/sibbo.ts';
import { wordKey } from '#shared/words.ts';
import { mentionedText, openText, unreadText } from './own-buttons.ts';

/** What is worth doing, from nothing but the day's counts. Where those say too little, it is made up, and says so. */
export function plainIdeas(day: AgentEngineInput['day']): object {
  // Without a day all counts are 0.
  const { ticketsOpen = 0, unreadChats = 0, mentionsToday = 0 } = day ?? {};
  // A text helper that returns `undefined` for its count removes the idea.
  const real = [
    { title: wordKey('Answer whoever waits longest'), detail: openText(ticketsOpen) },
    { title: wordKey('Look into your chats'), detail: unreadText(unreadChats) },
    { title: wordKey('See who mentioned you'), detail: mentionedText(mentionsToday) },
  ].filter(({ detail }) => detail !== undefined);
  const ideas = [...real, ...USUAL].slice(0, limits.ideas);
  // One stock idea among real ones is enough to mark the whole answer as invented.
  return { text: '', mood: 'idea', ideas, invented: ideas.length > real.length };
}

const USUAL = [
  { title: wordKey('Ask for a review'), detail: 'Write to a customer who thanked you lately.' },
  { title: wordKey('Save a reply'), detail: 'Keep the answer that you write most often.' },
  { title: wordKey('Plan tomorrow'), detail: 'Choose the one thing that has to be done.' },
];
