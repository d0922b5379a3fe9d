/** Somebody says what should happen to tickets. The page then changes them, by requests of its own. */
import { route } from '#server/core/routes.ts';
import {
  askOutcomeRule,
  askOwnersRule,
  askRepliesRule,
  askSortingRule,
  askStartersQuery,
  askTicketsRule,
  newAskRule,
} from '#shared/rules/qimo-asks.ts';
import { offerAnswerRule } from '#shared/rules/qimo-offers.ts';
import { answerAsk, noteOutcome } from './answering.ts';
import { answerHabit, habitsOf, ownHabit } from './habits.ts';
import { listFor } from './matching.ts';
import { ownersFor } from './owners.ts';
import { batchFor, dropBatch, ownBatch, startBatch } from './reply-batches.ts';
import { ruleOfferFor } from './rule-offers.ts';
import { startersFor } from './starters.ts';

/**
 * Spread into the options of the routes for people who work on tickets, beside what a route adds,
 * such as `body` or `sees`. Reading a batch goes without it and relies on `ownBatch`; the two
 * habit routes ask for `varno.manage` instead, since a yes there makes a rule for the
 * organization. One ask can go through several routes: `/ask` answers with options and an id,
 * `/ask/tickets` lists what an option would touch, and `/ask/outcome` reports under that id what
 * became of it. A new route for ticket work has to spread this too, as nothing adds it by itself.
 */
const forWork = { can: 'ticket.work' } as const;

/** Only what asks the AI engine needs the person's consent: pages read the rest when they open. */
export const askRoutes = [
  route('GET', '/ketto-ai/ask/starters', { ...forWork, query: askStartersQuery }, ({ member, query }) => ({
    options: startersFor(member, query.ticket, query.zone),
  })),
  route('POST', '/ketto-ai/ask', { ...forWork, body: newAskRule }, ({ member, body }) =>
    answerAsk(member, body),
  ),
  route('POST', '/ketto-ai/ask/tickets', { ...forWork, body: askTicketsRule }, ({ member, body }) =>
    listFor(member, body),
  ),
  route('POST', '/ketto-ai/ask/outcome', { ...forWork, body: askOutcomeRule }, ({ member, body }) =>
    noteOutcome(member, body),
  ),
  route('POST', '/ketto-ai/ask/replies', { ...forWork, body: askRepliesRule }, ({ member, body }) =>
    startBatch(member, body),
  ),
  route('GET', '/ketto-ai/ask/replies/:batch', { sees: { batch: ownBatch } }, ({ member, batch }) =>
    batchFor(member, batch.id),
  ),
  route(
    'POST',
    '/ketto-ai/ask/replies/:batch/drop',
    { ...forWork, sees: { batch: ownBatch } },
    ({ member, batch }) => dropBatch(member, batch.id),
  ),
  route('POST', '/ketto-ai/ask/owners', { ...forWork, body: askOwnersRule }, ({ member, body }) => ({
    people: ownersFor(member, body.ids),
  })),
  route('POST', '/ketto-ai/ask/rule', { ...forWork, body: askSortingRule }, ({ member, body }) =>
    ruleOfferFor(member, body),
  ),
  route('GET', '/ketto-ai/habits', { can: 'varno.manage' }, ({ member }) => ({
    offers: habitsOf(member.organizationId),
  })),
  route(
    'POST',
    '/ketto-ai/habits/:habit/answer',
    { can: 'varno.manage', sees: { habit: ownHabit }, body: offerAnswerRule },
    ({ member, habit, body }) => answerHabit(member.organizationId, habit, body.answer),
  ),
];
