/** A short talk that nobody keeps: sums, the day, and ideas. */
import { checkNumbers } from '#server/domains/assistant/public/numbers.ts';
import type { SimpleChatEngineInput } from '#shared/rules/sibbo.ts';
import { SIBBO_ASK_LIMITS as limits } from '#shared/vocabulary/sibbo.ts';
import { wordKey } from '#shared/words.ts';
import { mentionedText, openText, sumOfDay, unreadText } from './own-buttons.ts';
import { unsure } from './plain-answers.ts';
import { numbers } from './sums.ts';

export function chatByRules({ ask, words, day }: SimpleChatEngineInput): object {
  if (ask === 'numbers' || (ask === 'chat' && checkNumbers(words).length > 0)) return numbers(words);
  // It could not answer what else one may ask there.
  if (ask === 'day') return { ...sumOfDay({ day }), followUps: [] };
  return ask === 'ideas' ? plainIdeas(day) : unsure('I can’t answer that without an AI engine.');
}

/** What is worth doing, from nothing but the day's counts. Where those say too little, it is made up, and says so. */
function plainIdeas(day: SimpleChatEngineInput['day']): object {
  const { ticketsOpen = 0, unreadChats = 0, mentionsToday = 0 } = day ?? {};
  const real = [
    { title: wordKey('Answer whoever waits longest'), detail: openText(ticketsOpen) },
    { title: wordKey('Look into your chats'), detail: unreadText(unreadChats) },
    { title: wordKey('See who mentioned you'), detail: mentionedText(mentionsToday) },
  ].filter(({ detail }) => detail !== undefined);
  const ideas = [...real, ...USUAL].slice(0, limits.ideas);
  return { text: '', mood: 'idea', ideas, invented: ideas.length > real.length };
}

const USUAL = [
  { title: wordKey('Ask for a review'), detail: 'Write to a customer who thanked you lately.' },
  { title: wordKey('Save a reply'), detail: 'Keep the answer that you write most often.' },
  { title: wordKey('Plan tomorrow'), detail: 'Choose the one thing that has to be done.' },
];
