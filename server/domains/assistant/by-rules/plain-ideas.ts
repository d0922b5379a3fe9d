import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { SIBBO_ASK_LIMITS as limits } from '#shared/vocabulary/sibbo.ts';

/** What is worth doing, from nothing but the day's counts. Where those say too little, it is made up, and says so. */
export function plainIdeas(day: AgentEngineInput['day']): object {
  const { ticketsOpen = 0, unreadChats = 0, mentionsToday = 0 } = day ?? {};
  const real = [
    ticketsOpen > 0 && {
      title: 'Answer whoever waits longest',
      detail: ticketsOpen === 1 ? '1 ticket needs a reply.' : `${ticketsOpen} tickets need a reply.`,
    },
    unreadChats > 0 && {
      title: 'Look into your chats',
      detail: unreadChats === 1 ? '1 chat is unread.' : `${unreadChats} chats are unread.`,
    },
    mentionsToday > 0 && {
      title: 'See who mentioned you',
      detail: mentionsToday === 1 ? 'It happened once today.' : `It happened ${mentionsToday} times today.`,
    },
  ].filter((idea) => idea !== false);
  const ideas = [...real, ...USUAL].slice(0, limits.ideas);
  return { text: '', mood: 'idea', ideas, invented: ideas.length > real.length };
}

const USUAL = [
  { title: 'Ask for a review', detail: 'Write to a customer who thanked you lately.' },
  { title: 'Save a reply', detail: 'Keep the answer that you write most often.' },
  { title: 'Plan tomorrow', detail: 'Choose the one thing that has to be done.' },
];
