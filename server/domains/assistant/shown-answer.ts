/** What people see of an answer. Names and links are ours: the AI engine only tells which records it means. */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import type { AnswerCard, AnswerSource, SibboAnswer } from '#shared/records/sibbo.ts';
import type { AgentAnswerReply } from '#shared/rules/sibbo-engine.ts';
import type { AgentLookupDone, NamedRef } from '#shared/rules/sibbo-lookups.ts';
import { sibboMemoryLimits } from '#shared/vocabulary/sibbo.ts';
import { ticketsIn } from './public/found-tickets.ts';
import type { Told } from './rounds.ts';

/** Its actions are read when somebody gets it: they may have been pressed since. */
export type Stored = Omit<SibboAnswer, 'actions'>;

/**
 * The reply names cards by look-up id and sources by kind and id; both are resolved against
 * `lookups`, so a name that matches nothing there is dropped. It counts as a sample only if the
 * engine is a demo and the reply is marked as invented.
 */
export function answerFrom(member: Member, { reply, lookups }: Told): Stored {
  const { text, ideas, numbers, followUps, mood, engine, invented = false } = reply;
  return {
    answer: { text, ideas, numbers, followUps, mood, sample: engine.demo && invented },
    cards: reply.cards.flatMap((id) =>
      cardOf(
        member,
        lookups.find((lookup) => lookup.id === id),
      ),
    ),
    sources: sourcesOf(reply, lookups),
    missing: [],
  };
}

/**
 * Gives a list so that `flatMap` leaves out ids without a look-up and look-ups that failed. An id
 * named twice gives two cards.
 */
function cardOf(member: Member, lookup: AgentLookupDone | undefined): AnswerCard[] {
  if (!lookup?.result.ok) return [];
  if (lookup.tool === 'meetings.search') {
    const { id: lookupId, tool, result } = lookup;
    // Each area that offers `foundMeetings` gets all the hits, and what they find is joined into
    // one list.
    const meetings = fromAreas('foundMeetings').flatMap(([, find]) => find(member, result.data.hits));
    return [{ tool, lookupId, data: result.data, meetings }];
  }
  const { id: lookupId, tool, args, result } = lookup;
  // Taken apart, `tool` and `data` no longer tell the compiler that they belong together, hence
  // the cast.
  if (tool !== 'tickets.search') return [{ tool, lookupId, data: result.data } as AnswerCard];
  const { view, words, clientId } = args;
  return [{ tool, lookupId, data: result.data, search: { view, words, clientId } }];
}

/** Of what was looked up, the records that the answer names. */
function sourcesOf({ sources }: AgentAnswerReply, lookups: readonly AgentLookupDone[]): AnswerSource[] {
  // The kind is part of the key, so equal ids of different kinds stay apart. If several look-ups
  // found the same record, the last one gives its label and link.
  const found = new Map(lookups.flatMap(recordsIn).map((record) => [`${record.kind} ${record.id}`, record]));
  // Names each record once, in the order of first mention: ticket A, client B, ticket A becomes
  // ticket A, client B.
  const named = new Set(sources.map(({ kind, id }) => `${kind} ${id}`));
  return [...named].flatMap((name) => found.get(name) ?? []);
}

/** Each as people know it. */
function recordsIn(lookup: AgentLookupDone): AnswerSource[] {
  if (!lookup.result.ok) return [];
  const record = (kind: AnswerSource['kind'], id: string, label: string, url: string | null = null) => ({
    kind,
    id,
    label,
    url,
  });
  const ofClient = ({ id, name }: NamedRef) =>
    record('client', id, name, `/app/inbox?view=all&client=${encodeURIComponent(id)}`);
  switch (lookup.tool) {
    case 'ticket.read':
    case 'tickets.search':
      return ticketsIn(lookup).map(({ id, number, subject }) =>
        record('ticket', id, `#${number} ${subject}`, `/app/tickets/${id}`),
      );
    case 'crm.client': {
      const { matches, client } = lookup.result.data;
      return [...matches, ...(client ? [client] : [])].map(ofClient);
    }
    case 'crm.money':
      // One invoice gives two records, so an answer may name the invoice or its client; a client
      // with several invoices becomes one again in the map of `sourcesOf`.
      return lookup.result.data.invoices.flatMap(({ id, number, client }) => [
        record('invoice', id, `${number} · ${client.name}`),
        ofClient(client),
      ]);
    case 'crm.tasks':
      return lookup.result.data.tasks.map(({ id, title }) => record('task', id, title));
    case 'meetings.search':
      // Several hits in one meeting share a key, so the `on` of the last one stays.
      return lookup.result.data.hits.map(({ meetingId, title, on }) => ({
        ...record('meeting', meetingId, title),
        on,
      }));
    case 'promises.open':
      return lookup.result.data.promises.map(({ id, text }) => record('promise', id, text));
    case 'files.search':
      return lookup.result.data.hits.map(({ fileId, name }) => record('file', fileId, name));
    // These give no records that an answer could name as a source.
    case 'inbox.overview':
    case 'my_day':
    case 'calendar.free':
    case 'calendar.events':
      break;
  }
  return [];
}

/** What a saved chat shows of it. */
export function savedText({ answer: { text, ideas, numbers } }: Stored): string {
  // Empty parts are filtered out before joining, so they leave no blank lines. A number reads "12
  // x 40 = 470 → 480". The cut comes last and may split a surrogate pair, which `toWellFormed`
  // then mends with a replacement character.
  return [
    text,
    ...ideas.map(({ title, detail }) => `${title}\n${detail}`),
    numbers.map(({ said, answer }) => `${said} → ${answer}`).join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n')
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
