/**
 * A question's way to its answer. The AI engine looks things up in rounds, and what it answers is words and cards. Strangers have
 * written into much of what it reads: so nothing of an answer happens by itself, and it holds no link but those made here.
 */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { needQimo } from '#server/domains/qimo/public/access.ts';
import { type AtWork, answerOf, engineWork } from '#server/domains/qimo/public/work.ts';
import { visibleTicket } from '#server/domains/tickets/public/access.ts';
import type { AnswerCard, AnswerSource, SibboAnswer } from '#shared/records/sibbo.ts';
import type { SibboChatRequest } from '#shared/rules/sibbo.ts';
import type { Proposed } from '#shared/rules/sibbo-actions.ts';
import type { AgentAnswerReply, AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { AgentLookup, AgentLookupDone } from '#shared/rules/sibbo-lookups.ts';
import { QIMO_WORK_ERRORS } from '#shared/vocabulary/ai-settings.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { actionsOfTurns, proposalOf } from './actions.ts';
import { type Asked, recordFor } from './agent-record.ts';
import { agentTask, RECORD_BYTES } from './agent-task.ts';
import { beginTurn, failTurn, finishTurn, turnOf } from './chats.ts';
import { fitting } from './fitting.ts';
import { lookUp, type OnlyAbout, onlyAbout } from './looking-up.ts';
import { notice } from './memories.ts';
import { proposeAll } from './proposing.ts';

/** Its actions are read when somebody gets it: they may have been pressed since. */
type Stored = Omit<SibboAnswer, 'actions'>;

const answering = engineWork(
  'sibbo',
  async ({ turnId, asked }: { turnId: string; asked: Asked }, { member, ask }) => {
    const turn = turnOf(turnId);
    if (!member || !turn) throw notFound('This chat is not here any more.');
    const { answer } = turn;
    // It came long ago, and is only asked for once more.
    if (answer !== null) return () => plainAnswer(answer, turn.sample === 1);

    const since = now();
    const card = asked.insteadOf === null ? null : proposalOf(member, asked.insteadOf);
    const only = customerOf(member, asked, card);
    const noticing = asked.typed ? notice(member, asked.words, ask) : undefined;
    const record = recordFor(member, asked, card, only !== null);
    const { reply, lookups } = await talk({ member, ask, record, only });
    const noticed = await noticing;
    return (): Stored => {
      const shown = answerFrom(reply, lookups);
      finishTurn(member, turnId, { text: savedText(shown), sample: shown.answer.sample });
      const missing = proposeAll(member, reply.proposals, { turnId, since }, asked.insteadOf);
      return { ...shown, missing, noticed: noticed?.() ?? [] };
    };
  },
  ({ turnId }) => failTurn(turnId),
);

export async function askSibbo(
  member: Member,
  chatId: string | undefined,
  request: SibboChatRequest,
): Promise<SibboAnswer> {
  needQimo(member);
  const { clientKey, ...asked } = request;
  if (asked.ask === 'reply') visibleTicket(asked.focus.ticketId ?? '', member);
  const turnId = beginTurn(member, chatId ?? randomUUID(), request);
  const stored = await answerOf(answering, { turnId, asked }, { member, key: clientKey });
  return { ...stored, actions: actionsOfTurns(member, [turnId]).get(turnId) ?? [] };
}

/** Whoever answers one customer, also in other words than before, answers with nothing of the others. */
function customerOf(member: Member, { ask, focus }: Asked, card: Proposed | null): OnlyAbout | null {
  if (card?.kind === 'ticket.reply') return onlyAbout(member, card.payload.ticketId);
  return ask === 'reply' ? onlyAbout(member, focus.ticketId ?? '') : null;
}

type Talk = {
  member: Member;
  ask: AtWork['ask'];
  record: AgentEngineInput;
  only: OnlyAbout | null;
};
type Told = { reply: AgentAnswerReply; lookups: AgentLookupDone[] };

async function talk({ member, ask, record, only }: Talk): Promise<Told> {
  const rounds: AgentEngineInput['rounds'] = [];
  const lookInto = async (wanted: readonly AgentLookup[]) => {
    const made = rounds.flatMap(({ lookups }) => lookups).length;
    const lookups: AgentLookupDone[] = [];
    for (const [place, lookup] of wanted.entries()) {
      // oxlint-disable-next-line no-await-in-loop -- one after the other, so that everybody else gets their turn
      lookups.push(await lookUp(member, { ...lookup, id: `look${made + place + 1}` }, only));
    }
    rounds.push({ lookups });
    return lookups;
  };
  const answered = (reply: AgentAnswerReply): Told => ({
    reply,
    lookups: rounds.flatMap(({ lookups }) => lookups),
  });

  if (only) {
    // Nobody answers a ticket without having read it.
    const [read] = await lookInto([{ id: 'look', tool: 'ticket.read', args: { ticketId: only.ticketId } }]);
    const isAsked = record.words !== '' || record.card;
    const draft = read?.tool === 'ticket.read' && read.result.ok ? read.result.data.draft : null;
    if (draft !== null && !isAsked) return answered(withDraft(only.ticketId, draft));
  }
  let mayFail = true;
  for (;;) {
    try {
      // oxlint-disable-next-line no-await-in-loop -- each round needs what the one before it found
      const reply = await ask(agentTask, fitting({ ...record, rounds }, RECORD_BYTES));
      if (reply.kind === 'answer') return answered(reply);
      if (rounds.length === limits.rounds) throw failed();
      // oxlint-disable-next-line no-await-in-loop
      await lookInto(reply.lookups);
    } catch (error) {
      // An answer that breaks off may come whole the next time.
      if (!mayFail || !(error instanceof Refusal) || error.code !== 'engine_failed') throw error;
      mayFail = false;
    }
  }
}

const failed = () => new Refusal(502, 'engine_failed', QIMO_WORK_ERRORS.engine_failed);

const SILENT: AgentAnswerReply = {
  version: 8,
  kind: 'answer',
  mood: 'happy',
  text: '',
  ideas: [],
  numbers: [],
  followUps: [],
  proposals: [],
  sources: [],
  cards: [],
  engine: { provider: 'none', model: '', demo: false },
  product: 'halvo_varno',
};

/** The one that waits on the ticket is there at once, and costs nothing. */
const withDraft = (ticketId: string, body: string): AgentAnswerReply => ({
  ...SILENT,
  proposals: [{ ref: 'p1', kind: 'ticket.reply', payload: { ticketId, body, then: 'waiting' } }],
});

const plainAnswer = (text: string, sample: boolean): Stored => ({
  answer: { text, ideas: [], numbers: [], followUps: [], mood: 'happy', sample },
  cards: [],
  sources: [],
  missing: [],
});

function answerFrom(reply: AgentAnswerReply, lookups: readonly AgentLookupDone[]): Stored {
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

/** Names and links are ours: the engine only tells which records it means. */
function sourcesOf({ sources }: AgentAnswerReply, lookups: readonly AgentLookupDone[]): AnswerSource[] {
  const tickets = new Map(
    lookups
      .flatMap((lookup) => {
        if (!lookup.result.ok) return [];
        if (lookup.tool === 'ticket.read') return [lookup.result.data.ticket];
        return lookup.tool === 'tickets.search' ? lookup.result.data.tickets : [];
      })
      .map((ticket) => [ticket.id, ticket]),
  );
  const told = sources.flatMap(({ kind, id }): AnswerSource[] => {
    const ticket = kind === 'ticket' ? tickets.get(id) : undefined;
    if (!ticket) return [];
    return [{ kind, id, label: `#${ticket.number} ${ticket.subject}`, url: `/app/tickets/${id}` }];
  });
  return [...new Map(told.map((source) => [source.id, source])).values()];
}

/** What a saved chat shows of it. */
function savedText({ answer: { text, ideas, numbers } }: Stored): string {
  return [
    text,
    ...ideas.map(({ title, detail }) => `${title}: ${detail}`),
    ...numbers.map(({ said, answer }) => `${said} → ${answer}`),
  ]
    .filter(Boolean)
    .join('\n');
}
