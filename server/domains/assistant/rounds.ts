/** The talk with the AI engine about one question: it has things looked up, round by round, until it answers. */
import type { Member } from '#server/core/accounts.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { AtWork } from '#server/domains/qimo/public/work.ts';
import { zoneFor } from '#server/domains/settings/public/vavado-settings.ts';
import { answerWaits, needAnswerable } from '#server/domains/tickets/public/drafting.ts';
import { AGENT_VERSION, type AgentAnswerReply, type AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { AgentLookup, AgentLookupDone } from '#shared/rules/sibbo-lookups.ts';
import { QIMO_WORK_ERRORS } from '#shared/vocabulary/ai-settings.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { agentTask, RECORD_BYTES } from './agent-task.ts';
import { fitting } from './fitting.ts';
import { lookUp, type OnlyAbout } from './looking-up.ts';
import { ticketsIn } from './public/found-tickets.ts';
import { peopleFor, possibleChanges } from './sorting.ts';

type Talk = {
  member: Member;
  ask: AtWork['ask'];
  record: AgentEngineInput;
  only: OnlyAbout | null;
  /** Looked up before anything else. */
  first: AgentLookup | null;
};
export type Told = { reply: AgentAnswerReply; lookups: AgentLookupDone[] };

/**
 * Look-ups that are needed in any case come first, and some questions are settled by them without
 * the engine. Then the engine is asked until it answers, each time with all rounds so far. Every
 * result leaves through `answered`, so the look-ups behind it go along for cards and sources.
 */
export async function talk({ member, ask, record: asked, only, first }: Talk): Promise<Told> {
  let record = asked;
  const zone = zoneFor(member, asked.when.timeZone);
  const rounds: AgentEngineInput['rounds'] = [];
  const lookInto = async (wanted: readonly AgentLookup[]) => {
    // Ids run on across rounds and replace whatever id was wanted: after a first round of two, the
    // next look-up is `look3`. Answers point to look-ups by these ids, so they must not repeat
    // within a talk.
    const made = rounds.flatMap(({ lookups }) => lookups).length;
    const lookups: AgentLookupDone[] = [];
    for (const [place, lookup] of wanted.entries()) {
      // One after the other, so that everybody else gets their turn.
      lookups.push(await lookUp(member, { ...lookup, id: `look${made + place + 1}` }, only, zone));
    }
    // Added only when the whole round is done. If a look-up throws, none of its round is kept, and
    // the numbering goes on from the same place.
    rounds.push({ lookups });
    return lookups;
  };
  // Reads `record` when called, so proposals for sorting are held against the record that already
  // has the people added below.
  const answered = (reply: AgentAnswerReply): Told => ({
    reply: record.ask === 'sort' ? { ...reply, proposals: possibleChanges(reply, record) } : reply,
    lookups: rounds.flatMap(({ lookups }) => lookups),
  });

  const ticketId = only?.ticketId ?? null;
  if (ticketId !== null) {
    // Nobody answers a ticket without having read it.
    const [read] = await lookInto([{ id: 'look', tool: 'ticket.read', args: { ticketId } }]);
    const why = record.card?.kind === 'email.new' ? null : whyNoAnswer(ticketId);
    if (why !== null) return answered(about(ticketId, why));
    const isAsked = record.words !== '' || record.card;
    // A draft is shown as it stands only if the person added neither words nor a card; otherwise
    // the engine is asked.
    const draft = read?.tool === 'ticket.read' && read.result.ok ? read.result.data.draft : null;
    if (draft !== null && !isAsked) return answered(withDraft(ticketId, draft));
  }
  if (record.ask === 'sort') {
    const search = { view: 'new' as const, words: null, clientId: null, limit: limits.rows };
    const [found] = await lookInto([
      { id: 'look', tool: 'tickets.search', args: search },
      { id: 'look', tool: 'inbox.overview', args: {} },
    ]);
    // Only the search yields tickets; the overview is there for the engine, which gets it with the
    // rounds.
    const fresh = ticketsIn(found);
    if (fresh.length === 0) return answered(SILENT);
    record = { ...record, ...peopleFor(member, fresh) };
  }
  if (first) await lookInto([first]);
  // One second chance for the whole talk, not one for each round. It also covers the failure
  // thrown below for an empty answer or for wanting more after the last round; the engine is then
  // asked again with the rounds it had.
  let mayFail = true;
  for (;;) {
    try {
      const reply = await ask(agentTask, fitting({ ...record, rounds }, RECORD_BYTES));
      // Perhaps nobody can have the new tickets.
      if (reply.kind === 'answer' && (saysSomething(reply) || record.ask === 'sort')) return answered(reply);
      // The rounds looked up before the loop count towards the limit too.
      if (reply.kind === 'answer' || rounds.length === limits.rounds) throw failed();
      await lookInto(reply.lookups);
    } catch (error) {
      // An answer that breaks off may come whole the next time.
      if (!mayFail || !(error instanceof Refusal) || error.code !== 'engine_failed') throw error;
      mayFail = false;
    }
  }
}

/**
 * Follow-ups, sources or a mood alone are not an answer, nor is text of nothing but spaces.
 */
const saysSomething = ({ text, ideas, numbers, proposals, cards }: AgentAnswerReply): boolean =>
  text.trim() !== '' || [ideas, numbers, proposals, cards].some((list) => list.length > 0);

const failed = () => new Refusal(502, 'engine_failed', QIMO_WORK_ERRORS.engine_failed);

/**
 * The base for replies made without the engine. Spreading it copies only the top level, so its
 * lists are shared and must not be changed in place.
 */
const SILENT: AgentAnswerReply = {
  version: AGENT_VERSION,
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

/** An internal ticket has no customer, for example. */
function whyNoAnswer(ticketId: string): string | null {
  // Null means that nothing stands in the way. A refusal is turned into words for the person,
  // while other errors go on up.
  try {
    needAnswerable(ticketId);
    return answerWaits(ticketId) ? 'An answer to this customer waits to be sent. It is on the ticket.' : null;
  } catch (error) {
    if (error instanceof Refusal) return error.message;
    throw error;
  }
}

/**
 * `look1` is the ticket read at the start of `talk`, so this works only after that reading. The
 * label may stay empty because `sourcesOf` takes it from the look-up.
 */
const about = (ticketId: string, text: string): AgentAnswerReply => ({
  ...SILENT,
  mood: 'unsure',
  text,
  sources: [{ lookupId: 'look1', kind: 'ticket', id: ticketId, label: '' }],
});

/** The one that waits on the ticket is there at once, and costs nothing. */
function withDraft(ticketId: string, body: string): AgentAnswerReply {
  // Nobody sends half of it.
  if (body.length >= limits.body) {
    // A draft of exactly `limits.body` characters is turned away too.
    return about(
      ticketId,
      'The reply draft of this ticket is too long to show here. Check it on the ticket.',
    );
  }
  const reply = { ticketId, body, then: 'waiting' as const };
  return { ...SILENT, proposals: [{ ref: 'p1', kind: 'ticket.reply', payload: reply }] };
}
