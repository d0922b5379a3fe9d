/** What people see of an answer. Names and links are ours: the AI engine only tells which records it means. */
import type { AnswerCard, AnswerSource, SibboAnswer } from '#shared/records/sibbo.ts';
import type { AgentAnswerReply } from '#shared/rules/sibbo-engine.ts';
import type { AgentLookupDone } from '#shared/rules/sibbo-lookups.ts';
import { sibboMemoryLimits } from '#shared/vocabulary/sibbo.ts';
import { ticketsIn } from './looking-up.ts';
import type { Told } from './rounds.ts';

/** Its actions are read when somebody gets it: they may have been pressed since. */
export type Stored = Omit<SibboAnswer, 'actions'>;

export function answerFrom({ reply, lookups }: Told): Stored {
  const { text, ideas, numbers, followUps, mood, engine, invented = false } = reply;
  return {
    answer: { text, ideas, numbers, followUps, mood, sample: engine.demo && invented },
    cards: reply.cards.flatMap((id) => cardOf(lookups.find((lookup) => lookup.id === id))),
    sources: sourcesOf(reply, lookups),
    missing: [],
  };
}

function cardOf(lookup: AgentLookupDone | undefined): AnswerCard[] {
  if (!lookup?.result.ok) return [];
  const { id: lookupId, tool, args, result } = lookup;
  if (tool !== 'tickets.search') return [{ tool, lookupId, data: result.data } as AnswerCard];
  const { view, words, clientId } = args;
  return [{ tool, lookupId, data: result.data, search: { view, words, clientId } }];
}

function sourcesOf({ sources }: AgentAnswerReply, lookups: readonly AgentLookupDone[]): AnswerSource[] {
  const tickets = new Map(lookups.flatMap(ticketsIn).map((ticket) => [ticket.id, ticket]));
  const told = sources.flatMap(({ kind, id }): AnswerSource[] => {
    const ticket = kind === 'ticket' ? tickets.get(id) : undefined;
    if (!ticket) return [];
    return [{ kind, id, label: `#${ticket.number} ${ticket.subject}`, url: `/app/tickets/${id}` }];
  });
  return [...new Map(told.map((source) => [source.id, source])).values()];
}

/** What a saved chat shows of it. */
export function savedText({ answer: { text, ideas, numbers } }: Stored): string {
  return [
    text,
    ...ideas.map(({ title, detail }) => `${title}: ${detail}`),
    ...numbers.map(({ said, answer }) => `${said} → ${answer}`),
  ]
    .filter(Boolean)
    .join('\n')
    .slice(0, sibboMemoryLimits.turnText)
    .toWellFormed();
}

/** Of an answer that came long ago. */
export const plainAnswer = (text: string, sample: boolean): Stored => ({
  answer: { text, ideas: [], numbers: [], followUps: [], mood: 'happy', sample },
  cards: [],
  sources: [],
  missing: [],
});
