/**
 * Sibbo without an AI engine: plain rules answer what people ask most, from what they look up like an engine would. They know English,
 * and a little German and Arabic (`inEnglish`); what they did not understand they say. Only words for a customer are made up (letter-samples.ts), and say so.
 * They are enough to try Sibbo on one's own computer, and grow no more.
 *
 * own-buttons.ts     what the buttons of Sibbo's own screens ask
 * tickets.ts         lists of tickets; ticket-changes.ts: what somebody wants done with them
 * people.ts          whom on the team they name
 * to-keep.ts         tasks, and what is worth remembering
 * clients.ts         clients, and the money that they owe; invoices.ts: invoices and quotes
 * booking.ts         appointments; plans.ts: free times, calendars, boards and meetings
 * files.ts           files by the words in them
 * sorted.ts          new tickets given out; dictated.ts: dictated words
 */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { plainWords } from '../asks/by-rules.ts';
import { inEnglish } from '../asks/in-english.ts';
import { booking } from './booking.ts';
import { aboutClients, aboutPressedClient } from './clients.ts';
import { dictatedByRules } from './dictated.ts';
import { aboutFiles, aboutPressedFile, fileSearch, meantWords } from './files.ts';
import { invoices } from './invoices.ts';
import { letterLanguage, letterTo, sentence } from './letter-samples.ts';
import { FOLLOW_UPS, ideas, ownQuestions, sumOfDay } from './own-buttons.ts';
import { withNameToldNow } from './people.ts';
import { answer, found, lookInto, unsure } from './plain-answers.ts';
import { plannedByRules } from './plans.ts';
import { smallTalk } from './small-talk.ts';
import { sortedByRules } from './sorted.ts';
import { numbers, sums } from './sums.ts';
import { ticketChanges } from './ticket-changes.ts';
import { aboutOneTicket, ticketLists } from './tickets.ts';
import { toKeep } from './to-keep.ts';

export function answerByRules(input: AgentEngineInput): object {
  const { ask, card } = input;
  if (card) return writtenAnew(card);
  if (ask === 'reply') return reply(input);
  if (ask === 'ideas') return ideas(input);
  if (ask === 'day') return sumOfDay(input);
  if (ask === 'numbers') return numbers(input.words);
  if (ask === 'sort') return sortedByRules(input);
  if (ask === 'dictate') return dictatedByRules(input);
  if (input.english !== undefined) return chat({ ...input, words: plainWords(input.english) });
  const asked = withNameToldNow(input);
  // Whoever types in a language gets letters in it.
  const { words, language } = inEnglish(asked) ?? { words: asked, language: 'en' };
  return chat({ ...input, words: plainWords(words), language });
}

/** Each answers nothing where the words are about something else. `said`: in small letters. */
const ANSWERS: readonly ((input: AgentEngineInput, said: string) => object | undefined)[] = [
  aboutPressedFile,
  aboutPressedClient,
  smallTalk,
  sums,
  ownQuestions,
  ticketChanges,
  ticketLists,
  aboutOneTicket,
  toKeep,
  booking,
  invoices,
  aboutClients,
  plannedByRules,
  aboutFiles,
];

const LONGEST_SENTENCE = 400;

function chat(input: AgentEngineInput): object {
  const said = input.words.toLowerCase().replaceAll('’', "'");
  // Every further word has more ways to be read, and everybody else waits meanwhile.
  if (said.length > LONGEST_SENTENCE) return unknown(input, said);
  for (const answerTo of ANSWERS) {
    const answered = answerTo(input, said);
    if (answered) return answered;
  }
  return unknown(input, said);
}

function reply(input: AgentEngineInput): object {
  const read = found(input, 'ticket.read');
  if (!read) return unsure('I can’t read that ticket.');
  const { ticket } = read.data;
  const language = letterLanguage(input.language);
  const body = letterTo(ticket.customer, input.words || sentence(language, 'thanks'), language);
  return answer('', {
    invented: true,
    proposals: [{ kind: 'ticket.reply', payload: { ticketId: ticket.id, body, then: 'waiting' } }],
  });
}

/** The first half of what it said. */
function writtenAnew({ kind, payload }: NonNullable<AgentEngineInput['card']>): object {
  if (!('body' in payload)) return unsure('I can’t write that anew.');
  const [greeting = '', ...rest] = payload.body.split(/\n{2,}/);
  const text = rest.length > 0 ? rest.join(' ') : greeting;
  const sentences = text.match(/[^.!?]+(?:[.!?]+|$)\s*/g) ?? [text];
  const half = sentences
    .slice(0, Math.ceil(sentences.length / 2))
    .join('')
    .trim();
  const body = rest.length > 0 ? `${greeting}\n\n${half}` : half;
  return answer('', { proposals: [{ kind, payload: { ...payload, body } }] });
}

const LONGEST_SEARCH = 120;

/** The words may stand in a ticket, or in a file. */
function unknown(input: AgentEngineInput, said: string): object {
  const { tickets, files } = input.abilities;
  const words = meantWords(said).slice(0, LONGEST_SEARCH).trim();
  const inTickets = found(input, 'tickets.search');
  const inFiles = found(input, 'files.search');
  const isSearched = inTickets !== undefined || inFiles !== undefined;
  if (words.length > 1 && !isSearched && (tickets || files)) {
    const args = { view: 'all', words, clientId: null, limit: 10 } as const;
    return lookInto(
      ...(tickets ? [{ tool: 'tickets.search', args } as const] : []),
      ...(files ? [fileSearch(words)] : []),
    );
  }
  const cards = [
    ...(inTickets && inTickets.data.tickets.length > 0 ? [inTickets.id] : []),
    ...(inFiles && inFiles.data.hits.length > 0 ? [inFiles.id] : []),
  ];
  return cards.length > 0
    ? answer('Without an AI engine I only look for your words. They stand in these.', { cards })
    : unsure(
        'I did not understand that: without an AI engine I know plain English sentences alone. Try one of these.',
        { followUps: Object.values(FOLLOW_UPS) },
      );
}
