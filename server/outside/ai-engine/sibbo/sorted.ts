/** New tickets, given out without an AI engine: by who answered their senders, what each person handles, and how much they have. */

import { ticketsIn } from '#server/domains/assistant/public/found-tickets.ts';
import { wordSearch } from '#server/domains/qimo/public/word-search.ts';
import type { ActionPayload, Proposed } from '#shared/rules/sibbo-actions.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupData, TicketBrief } from '#shared/rules/sibbo-lookups.ts';
import { inEnglish } from '../asks/in-english.ts';
import { askWhom } from './people.ts';
import { answer, found, lookInto, unsure } from './plain-answers.ts';
import { proposalsFor, readWishes, type Wish } from './ticket-changes.ts';

type Change = ActionPayload<'ticket.update'>['set'];
type Overview = LookupData<'inbox.overview'>;
/**
 * From the ticket’s id to its change. A ticket has one entry at most, so a later wish is merged
 * into it and does not stand beside it.
 */
type Plan = Map<string, Change>;

export function sortedByRules(input: AgentEngineInput): object {
  // The server has looked both up.
  const [first] = input.rounds;
  // Read by its place: the new tickets have to be the first look-up of the first round. The
  // overview is found by its name.
  const fresh = ticketsIn(first?.lookups[0]);
  const overview = found(input, 'inbox.overview');
  if (!overview) return unsure('I can’t see who is there for new tickets.');
  return input.words === ''
    ? answer('', { proposals: proposalsOf(planFor(fresh, overview.data, input)) })
    : changedPlan(input, fresh);
}

/**
 * One proposal for each ticket, even where several go to the same person, so that each can be left
 * out or changed alone.
 */
const proposalsOf = (plan: Plan): Proposed[] =>
  [...plan].map(([id, set]) => ({ kind: 'ticket.update', payload: { ticketIds: [id], set } }));

function planFor(
  fresh: readonly TicketBrief[],
  { people, categories }: Overview,
  { takers = [], answeredBefore = [] }: AgentEngineInput,
): Plan {
  // Starts with the open tickets that people have, and grows with those given out below. Without
  // that, a whole batch would go to whoever had the fewest at the start.
  const load = new Map(people.map(({ id, openTickets = 0 }) => [id, openTickets]));
  const whoHandles = wordSearch(
    people.filter(({ handles }) => handles),
    ({ handles }) => [[handles ?? '', 1]],
  );
  const plan: Plan = new Map();
  for (const { id, subject, preview, category } of fresh) {
    const text = `${subject} ${preview}`;
    // A category that the ticket has is kept. Otherwise the first one whose name stands anywhere
    // in the subject or preview is taken, whatever the capitals.
    const filed = category ?? categories.find(({ name }) => text.toLowerCase().includes(name.toLowerCase()));
    // Nobody outside this list gets the ticket, however well they fit. Where the ticket is in no
    // list, it gets no taker.
    const possible = takers.find(({ ticketIds }) => ticketIds.includes(id))?.personIds ?? [];
    const among = (ids: readonly string[]) => ids.filter((person) => possible.includes(person));
    // From the strongest reason to the weakest: who answered this sender before, whose work fits
    // the text, who had this category lately, and then whoever may take it. The first list with
    // anybody in it decides, and the lists are not mixed.
    const likely = [
      among(answeredBefore.flatMap(({ ticketId, personId }) => (ticketId === id ? personId : []))),
      among(whoHandles(text).flatMap(({ entry, fit }) => (fit >= LEAST_FIT ? entry.id : []))).slice(0, 1),
      among(people.flatMap((one) => (filed && one.recentCategories?.includes(filed.name) ? one.id : []))),
      possible,
    ].find((ids) => ids.length > 0);
    // The smallest load wins, and equals keep their order in the list. With loads of 2 and 3, the
    // first ticket goes to the 2, which becomes 3; the next is a tie and goes to whoever stands
    // first.
    const [taker] = (likely ?? []).toSorted((one, other) => (load.get(one) ?? 0) - (load.get(other) ?? 0));
    if (taker) load.set(taker, (load.get(taker) ?? 0) + 1);
    const set = { ...(taker && { assigneeId: taker }), ...(!category && filed && { categoryId: filed.id }) };
    // A ticket with neither a taker nor a new category gets no card.
    if (Object.keys(set).length > 0) plan.set(id, set);
  }
  return plan;
}

/** So much of what a ticket says has to stand in what somebody handles. */
const LEAST_FIT = 0.15;

/** "Billing to Ben" changes those lines, and leaves all others as they were. */
function changedPlan(input: AgentEngineInput, fresh: readonly TicketBrief[]): object {
  const { words, cards = [], leftOutIds = [], rounds } = input;
  // The plan is rebuilt from the cards as they are now, since nothing is kept here between two
  // questions.
  const plan: Plan = new Map(
    cards.flatMap(({ kind, payload }) =>
      kind === 'ticket.update' ? payload.ticketIds.map((id) => [id, payload.set] as const) : [],
    ),
  );
  // "Rechnungen an Ben" has no verb, so German and Arabic are tried again with their word for
  // "give" in front.
  const spoken = inEnglish(words) ?? inEnglish(`Gib ${words}`) ?? inEnglish(`أعط ${words}`);
  // The same for English: "billing to Ben" is read as it is, then as "Give the billing to Ben",
  // then as "Give tickets about billing to Ben". The first that gives a wish counts.
  const wishes = [spoken?.words ?? words, `Give the ${words}`, `Give tickets about ${words}`]
    .map((said) => readWishes({ ...input, words: said }))
    .find((read) => read.length > 0);
  // The proposals go along with the refusal, so a sentence that is not understood does not lose
  // the plan.
  const asItWas = (text: string) => unsure(text, { proposals: proposalsOf(plan) });
  if (!wishes) {
    return asItWas(
      askWhom(words, input)
        ? 'More than one person here is called that. Say the whole name.'
        : 'I did not understand that. Say it in English, like “Give the invoices to Ann”.',
    );
  }
  // The first round holds the new tickets and the overview, the second what these wishes look up.
  // Results stand in the order of the wishes, which is why `looked[place]` belongs to
  // `wishes[place]`.
  const looked = rounds[1]?.lookups;
  if (!looked) return lookInto(...wishes.map(({ look }) => look));

  // A category that is only planned counts as the ticket’s own. "Billing to Ben" can then mean
  // tickets that this plan files there and that have no category yet.
  const asPlanned = (ticket: TicketBrief): TicketBrief => {
    const categoryId = plan.get(ticket.id)?.categoryId;
    return categoryId ? { ...ticket, category: { id: categoryId, name: '' } } : ticket;
  };
  const out = new Set(leftOutIds);
  const meant = wishes.map((wish, place) => {
    // A look-up may bring older tickets too, and starting from `fresh` keeps them out. A wish
    // without words takes all new tickets to its own test, whether or not the look-up brought
    // them.
    const says = new Set(ticketsIn(looked[place]).map(({ id }) => id));
    return wish.meant(fresh.filter(({ id }) => says.has(id) || isForAll(wish)).map(asPlanned));
  });
  // Whoever means nothing but what they left out wants it back.
  const wantsBack = meant.flat().length > 0 && meant.flat().every(({ id }) => out.has(id));
  for (const [place, wish] of wishes.entries()) {
    for (const proposal of proposalsFor(wish, meant[place] ?? [], input)) {
      if (proposal.kind !== 'ticket.update') continue;
      const { ticketIds, set } = proposal.payload;
      // Merged over what was planned: `{ assigneeId: A, categoryId: C }` and a new taker B give B
      // with C. Where two wishes set the same thing, the later one wins.
      for (const id of ticketIds) if (wantsBack || !out.has(id)) plan.set(id, { ...plan.get(id), ...set });
    }
  }
  // The plan is still unchanged here, because a wish that means no ticket yields no ids in the
  // loop above.
  if (meant.flat().length === 0) return asItWas('No new ticket is about that.');
  return answer('', {
    proposals: proposalsOf(plan),
    ...(wantsBack && { backIds: meant.flat().map(({ id }) => id) }),
  });
}

/** It names no words that the ticket has to say. */
const isForAll = ({ look }: Wish): boolean => look.tool === 'tickets.search' && look.args.words === null;
