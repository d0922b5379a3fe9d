/** What the buttons of Sibbo's own screens ask, answered without an AI engine from what is true. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupData } from '#shared/rules/sibbo-lookups.ts';
import { amountText, lateText } from './clients.ts';
import { answer, daysText, found, lookInto, ticketsText, type Wanted } from './plain-answers.ts';
import { daysFrom } from './times.ts';

/**
 * In small letters both sentences match a pattern in `QUESTIONS`, and rewording one has to keep
 * that.
 */
const FOLLOW_UPS = ['What’s waiting on me?', 'Sum up my inbox'];

/**
 * The first pattern that matches wins, so order counts: "show my inbox and what was promised" goes
 * to `inbox`, not to `promises`. The patterns know small letters only, so `said` must come in
 * lower case.
 */
const QUESTIONS: readonly [RegExp, (input: AgentEngineInput) => object][] = [
  [/^(?:(?:write|make|prepare|show)(?: me)? )?(?:my|a|the) handover\b/, handover],
  [/\bclient radar\b|\bclients? needs? (?:my|our|your) attention\b/, radar],
  [/\bwaiting (?:on|for) me\b|^what (?:should|do|must) i (?:have to )?do\b|^what(?:'s| is) next$/, waiting],
  [/\bwait(?:s|ing|ed)? (?:the )?longest\b/, waitingLongest],
  [
    /^(?:sum up|summari[sz]e|how is|show(?: me)?) (?:my|the|our) inbox\b|^what(?:'s| is) (?:new|in my inbox)\b|^what did i miss\b/,
    inbox,
  ],
  [/^how many (?:open |new )?(?:tickets|emails)(?: (?:are|do|need|have|wait)\b.*)?$/, inbox],
  [/\bpromised?\b/, promises],
];

/**
 * Gives `undefined` when no pattern fits. The chosen handler is called again in the next round
 * with the same words, and has to tell from `input` how far it got.
 */
export const ownQuestions = (input: AgentEngineInput, said: string): object | undefined =>
  QUESTIONS.find(([question]) => question.test(said))?.[1](input);

/**
 * Results are found again by the tool's name, not by the view, so a handler here makes one ticket
 * search at most.
 */
const search = (view: 'mine' | 'needs_reply', limit: number): Wanted => ({
  tool: 'tickets.search',
  args: { view, words: null, clientId: null, limit },
});

/**
 * With `more`, `n` is merely how many were fetched: 25 becomes "More than 25 tickets need a
 * reply". Otherwise the verb follows the number, "needs" for 1 and "need" for the rest.
 */
const needReply = (n: number, more = false): string =>
  more ? `More than ${n} tickets need a reply` : `${ticketsText(n)} need${n === 1 ? 's' : ''} a reply`;

/**
 * The first call asks for the tickets, the second puts them into words. `undefined` stands for not
 * asked yet, which is why it is tested before the check for an empty result.
 */
function waiting(input: AgentEngineInput): object {
  const mine = found(input, 'tickets.search');
  if (mine === undefined) return lookInto(search('mine', 25));
  if (!mine || mine.data.tickets.length === 0) return answer('Nothing is waiting on you. Enjoy it!');
  const { tickets: list, more } = mine.data;
  // Sorted here, so the sentence does not depend on the order in which the search returns its
  // tickets.
  const [longest] = longestFirst(list);
  // A ticket of today has 0 waiting days, and then the whole sentence is left out.
  const since =
    longest && longest.waitingDays > 0
      ? ` #${longest.number} has waited longest: ${daysText(longest.waitingDays)}.`
      : '';
  return answer(`${needReply(list.length, more)} from you.${since}`, {
    cards: [mine.id],
    followUps: ['Sum up my inbox'],
  });
}

/**
 * Names one customer, taken from the up to 50 tickets the search may return, and points to the
 * ticket as a source instead of showing a card with the list.
 */
function waitingLongest(input: AgentEngineInput): object {
  const all = found(input, 'tickets.search');
  if (all === undefined) return lookInto(search('needs_reply', 50));
  const [longest] = longestFirst(all?.data.tickets ?? []);
  if (!all || !longest) return answer('No ticket needs a reply.');
  // A ticket may lack a customer's name, and 0 waiting days read as "since today".
  const { id, customer, waitingDays } = longest;
  const since = waitingDays > 0 ? `for ${daysText(waitingDays)}` : 'since today';
  return answer(`${customer ?? 'A customer'} has waited longest, ${since}.`, {
    sources: [{ lookupId: all.id, kind: 'ticket', id, label: '' }],
  });
}

type Tickets = LookupData<'tickets.search'>['tickets'];
/**
 * Most days first. `toSorted` copies, so the looked up list stays as it was, and tickets with
 * equal days keep their order.
 */
const longestFirst = (tickets: Tickets): Tickets =>
  tickets.toSorted((one, other) => other.waitingDays - one.waitingDays);

/**
 * Asks for the counts and the tickets in the same round. The sentences come from the counts alone;
 * the ticket search serves just the card, so the answer still works when that search fails or is
 * empty.
 */
function inbox(input: AgentEngineInput): object {
  const overview = found(input, 'inbox.overview');
  if (overview === undefined) {
    return lookInto({ tool: 'inbox.overview', args: {} }, search('needs_reply', 10));
  }
  if (!overview) return answer('You don’t have access to the inbox.', { mood: 'unsure' });
  const { counts } = overview.data;
  // `waiting` gets another name here because it is also the handler above.
  const { needsReply, mine, unassigned, waiting: onCustomers, drafts, newSinceYesterday } = counts;
  const latest = found(input, 'tickets.search');
  // Conditions that fail leave `false` in the list, which `filter(Boolean)` drops before joining.
  // The first sentence is there in either case, so the text is not empty.
  const lines = [
    needsReply === 0
      ? 'No ticket needs a reply.'
      : `${needReply(needsReply)}: ${mine} with you, ${unassigned} with nobody.`,
    onCustomers > 0 && `${ticketsText(onCustomers)} wait${onCustomers === 1 ? 's' : ''} for customers.`,
    drafts > 0 &&
      (drafts === 1 ? '1 reply draft is ready to check.' : `${drafts} reply drafts are ready to check.`),
    newSinceYesterday > 0 && `${newSinceYesterday} came in since yesterday.`,
  ];
  return answer(lines.filter(Boolean).join(' '), {
    cards: latest && latest.data.tickets.length > 0 ? [latest.id] : [],
    followUps: ['What’s waiting on me?'],
  });
}

function promises(input: AgentEngineInput): object {
  const open = found(input, 'promises.open');
  if (open === undefined) {
    return lookInto({ tool: 'promises.open', args: { who: 'anyone', clientId: null, limit: 20 } });
  }
  const list = open?.data.promises ?? [];
  if (!open || list.length === 0) return answer('Nothing that was promised in your meetings is still open.');
  // Late promises are part of the count, not added to it: three open with one late reads "3
  // promises are still open, 1 of them late."
  const late = list.filter(({ state }) => state === 'late').length;
  const count = list.length === 1 ? '1 promise is' : `${list.length} promises are`;
  return answer(`${count} still open${late > 0 ? `, ${late} of them late` : ''}.`, { cards: [open.id] });
}

/** What somebody who takes over has to know. */
function handover(input: AgentEngineInput): object {
  const { rounds, abilities, when } = input;
  // Looks at the rounds and not at one tool, since money and calendar are asked only where the
  // person's abilities allow. After the first round whatever is absent stays absent, and its
  // sentence and card fall away.
  if (rounds.length === 0) {
    return lookInto(
      search('mine', 25),
      { tool: 'promises.open', args: { who: 'me', clientId: null, limit: 20 } },
      ...(abilities.money ? [{ tool: 'crm.money', args: { clientId: null } } as const] : []),
      ...(abilities.calendar
        ? [{ tool: 'calendar.events', args: daysFrom(when.today, 0, A_WEEK - 1) } as const]
        : []),
    );
  }
  const mine = found(input, 'tickets.search');
  const open = found(input, 'promises.open');
  const money = found(input, 'crm.money');
  const booked = found(input, 'calendar.events');
  // Missing and failed lookups count as 0 here, so the lines below have to look at the result
  // itself where "none" and "not known" differ.
  const [tickets, promised, events] = [
    mine?.data.tickets.length ?? 0,
    open?.data.promises.length ?? 0,
    booked?.data.events.length ?? 0,
  ];
  const late = money?.data.overdueCount ?? 0;
  // An empty calendar that was read says that nothing is booked, while one that could not be read
  // is not mentioned, hence the `booked &&` before its sentence.
  const lines = [
    tickets === 0 ? 'No ticket needs a reply from you.' : `${needReply(tickets, mine?.data.more)} from you.`,
    promised > 0 && (promised === 1 ? 'You promised 1 thing.' : `You promised ${promised} things.`),
    money && late > 0 && lateText(money.data),
    booked &&
      (events === 0
        ? 'Nothing is booked in the next 7 days.'
        : `${events === 1 ? '1 appointment is' : `${events} appointments are`} booked in the next 7 days.`),
  ];
  // A card is shown only where its count is above 0, so no empty list appears. The order here is
  // the order on the screen's list of cards.
  const cards = [
    tickets > 0 && mine?.id,
    promised > 0 && open?.id,
    events > 0 && booked?.id,
    late > 0 && money?.id,
  ];
  return answer(lines.filter(Boolean).join(' '), { cards: cards.filter(Boolean) });
}

/**
 * The days asked for run from 0 to 6, as today is one of the seven. The sentences in `handover`
 * spell out "7 days" themselves and must change along with this.
 */
const A_WEEK = 7;

/** Who waits for an answer longest, and who is late with their money. */
function radar(input: AgentEngineInput): object {
  const { rounds, abilities } = input;
  if (rounds.length === 0) {
    return lookInto(
      search('needs_reply', 50),
      ...(abilities.money ? [{ tool: 'crm.money', args: { clientId: null } } as const] : []),
    );
  }
  // Either result may be missing, and the other is then enough for an answer.
  const money = found(input, 'crm.money');
  const tickets = found(input, 'tickets.search');
  // Reasons by name, the one key that invoices and tickets share. A name gets at most one reason
  // about money and one about tickets. The map keeps the order of insertion, which later decides
  // between names with equally many reasons: money before tickets.
  const reasons = new Map<string, string[]>();
  const add = (name: string, reason: string) => reasons.set(name, [...(reasons.get(name) ?? []), reason]);
  for (const [name, invoices] of Map.groupBy(money?.data.invoices ?? [], ({ client }) => client.name)) {
    // Sums in minor units, so 12000 and 3050 make 15050; `amountText` gets that sum as it is.
    const owed = invoices.reduce((sum, { owingMinor }) => sum + owingMinor, 0);
    // A group from `groupBy` holds at least one invoice, so `Math.max` has something to compare.
    const days = Math.max(...invoices.map(({ daysLate }) => daysLate));
    add(name, `${amountText(owed, money?.data.currency ?? '')} overdue, the oldest for ${daysText(days)}.`);
  }
  // Sorted before grouping, so the first ticket of a group is its longest waiting one, and the
  // groups themselves come in that order too.
  const byCustomer = Map.groupBy(
    longestFirst(tickets?.data.tickets ?? []),
    ({ client, customer }) => client?.name ?? customer ?? '',
  );
  for (const [name, [longest]] of byCustomer) {
    // Tickets with neither a client nor a customer share the empty name, under which no idea could
    // be shown.
    if (!name || !longest) continue;
    const { waitingDays, number, priority } = longest;
    const since = waitingDays > 0 ? `has waited ${daysText(waitingDays)}` : 'came in today';
    add(name, `${priority === 'urgent' ? 'Urgent ticket' : 'Ticket'} #${number} ${since}.`);
  }
  // Whoever has two reasons needs it most.
  const first = [...reasons].toSorted(([, one], [, other]) => other.length - one.length).slice(0, 3);
  // With A and B late in paying and C and B waiting for an answer, B comes first with both reasons
  // in one detail, then A, then C.
  return first.length > 0
    ? answer('', { mood: 'idea', ideas: first.map(([title, why]) => ({ title, detail: why.join(' ') })) })
    : answer('No client waits for an answer.');
}

export function ideas(input: AgentEngineInput): object {
  const day = found(input, 'my_day');
  if (day === undefined) return lookInto({ tool: 'my_day', args: {} });
  // Takes the first three as they come, so `my_day` decides what matters most.
  const first = (day?.data.items ?? []).slice(0, 3).map(ideaFrom);
  return first.length > 0
    ? answer('', { mood: 'idea', ideas: first })
    : answer('Nothing waits for you. A good moment for a break, or for what you always put off.');
}

/**
 * Which fields are filled depends on `kind`. A kind without a branch of its own ends at the bottom
 * and is worded as a ticket to answer, so a new kind that is no ticket needs its branch before
 * that.
 */
function ideaFrom(item: LookupData<'my_day'>['items'][number]): { title: string; detail: string } {
  const { kind, number, subject, waitingDays, count, title } = item;
  if (kind === 'overdue') {
    return {
      title: 'Remind those who are late',
      detail: count === 1 ? '1 client has not paid in time.' : `${count} clients have not paid in time.`,
    };
  }
  if (kind === 'task') return { title: title ?? '', detail: 'It is your task in Halvo CRM, and due.' };
  if (kind === 'appointment') return { title: `Be ready for “${title}”`, detail: 'It is today.' };
  if (kind === 'sort') {
    return {
      title: 'Sort the new tickets',
      detail: `${ticketsText(count ?? 0)} ${count === 1 ? 'is' : 'are'} with nobody yet.`,
    };
  }
  if (kind === 'reminder') {
    return { title: `Look at #${number}`, detail: `You wanted to be reminded of “${subject}”.` };
  }
  // Absent days and 0 days are both told as today.
  const since = waitingDays ? `It has waited ${daysText(waitingDays)}.` : 'It came in today.';
  return { title: `Answer #${number}`, detail: `“${subject}”. ${since}` };
}

/**
 * Needs no lookup and no second round, since the counts come with the input. Without them the text
 * stays empty.
 */
export function sumOfDay({ day }: Pick<AgentEngineInput, 'day'>): object {
  if (!day) return answer('');
  const { ticketsAnsweredToday, ticketsOpen, callsToday, unreadChats, mentionsToday } = day;
  // The replacement for open tickets touches the first " need" and so fits both forms: "needs a
  // reply" becomes "still needs a reply", and "need" becomes "still need".
  const lines = [
    ticketsAnsweredToday === 0
      ? 'You have answered no ticket today.'
      : `You answered ${ticketsText(ticketsAnsweredToday)} today.`,
    callsToday > 0 && (callsToday === 1 ? 'You had 1 call.' : `You had ${callsToday} calls.`),
    ticketsOpen === 0
      ? 'None is left for you.'
      : `${needReply(ticketsOpen).replace(' need', ' still need')}.`,
    unreadChats > 0 && (unreadChats === 1 ? '1 chat is unread.' : `${unreadChats} chats are unread.`),
    mentionsToday > 0 &&
      (mentionsToday === 1 ? 'You were mentioned once.' : `You were mentioned ${mentionsToday} times.`),
  ];
  return answer(lines.filter(Boolean).join(' '), { followUps: FOLLOW_UPS });
}
