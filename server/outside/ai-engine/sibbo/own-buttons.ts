/** What the buttons of Sibbo's own screens ask, answered without an AI engine from what is true. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupData, TicketBrief } from '#shared/rules/sibbo-lookups.ts';
import { wordKey } from '#shared/words.ts';
import { lateText } from './clients.ts';
import { answer, filled, found, lines, lookInto, unsure, type Wanted } from './plain-answers.ts';
import { daysFrom } from './times.ts';

/**
 * These have to keep matching `QUESTIONS` when they are reworded: in small letters, the first is
 * caught by “waiting on me” and the second by “sum up my inbox”. The third matches no pattern
 * there.
 */
export const FOLLOW_UPS = {
  waiting: wordKey("What's waiting on me?"),
  inbox: wordKey('Sum up my inbox'),
  free: wordKey('When am I free this week?'),
};

/**
 * The first match wins, so the order decides where two fit: “what did i miss, and what is waiting
 * for me” goes to `waiting`, not to `inbox`. The patterns mind capitals, so `said` has to be in
 * small letters.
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
 * Undefined where no pattern fits, so that the caller can go on to other rules.
 */
export const ownQuestions = (input: AgentEngineInput, said: string): object | undefined =>
  QUESTIONS.find(([question]) => question.test(said))?.[1](input);

/**
 * `found` goes by the tool's name and not by the view. A function here must therefore keep to one
 * ticket search, or it would read the result of the latest one for both.
 */
const search = (view: 'mine' | 'needs_reply', limit: number): Wanted => ({
  tool: 'tickets.search',
  args: { view, words: null, clientId: null, limit },
});

/**
 * With `more`, the number is only how many were fetched: a full list of 25 reads “More than 25
 * tickets”. This is tested first, as the count is not the true one then.
 */
function fromYou(n: number, more = false): string {
  if (more) return `More than ${n} tickets need a reply from you.`;
  if (n === 0) return 'No ticket needs a reply from you.';
  return n === 1 ? '1 ticket needs a reply from you.' : `${n} tickets need a reply from you.`;
}

function waiting(input: AgentEngineInput): object {
  const mine = found(input, 'tickets.search');
  // Undefined alone leads to a look-up. A refused one is null and goes on to the next line, so the
  // question ends there.
  if (mine === undefined) return lookInto(search('mine', 25));
  if (!mine || mine.data.tickets.length === 0) return answer(fromYou(0));
  const { tickets: list, more } = mine.data;
  // Of many, these are the latest.
  const [longest] = more ? [] : longestFirst(list);
  // The second sentence drops out when there are more tickets than were fetched, since an older
  // one may be missing from the list. It also drops out when the longest wait is 0 days, as it
  // would tell nothing.
  return answer(
    lines(fromYou(list.length, more), longest && longest.waitingDays > 0 && longestText(longest)),
    {
      cards: [mine.id],
      followUps: [FOLLOW_UPS.inbox],
    },
  );
}

function waitingLongest(input: AgentEngineInput): object {
  const all = found(input, 'tickets.search');
  if (all === undefined) return lookInto(search('needs_reply', 50));
  // An empty list covers both a refused search and one without tickets, and leaves `longest`
  // undefined.
  const [longest] = longestFirst(all?.data.tickets ?? []);
  if (!all || !longest) return answer('No ticket needs a reply.');
  // The list has the latest tickets, so when it is cut off, the one that has waited longest may
  // not be in it. The answer then names no ticket and points to the end of the inbox.
  if (all.data.more) {
    const n = all.data.tickets.length;
    return answer(
      lines(`More than ${n} tickets need a reply.`, 'Those at the end of the inbox have waited longest.'),
    );
  }
  const { id } = longest;
  // The source ties the sentence to its ticket by the id of the look-up and that of the ticket.
  return answer(longestText(longest), { sources: [{ lookupId: all.id, kind: 'ticket', id, label: '' }] });
}

/**
 * A ticket without a customer's name goes by its number, such as “#418”.
 */
function longestText({ customer, number, waitingDays: n }: TicketBrief): string {
  const who = customer ?? `#${number}`;
  if (n === 0) return `${who} has waited longest, since today.`;
  return n === 1 ? `${who} has waited longest: 1 day.` : `${who} has waited longest: ${n} days.`;
}

type Tickets = LookupData<'tickets.search'>['tickets'];
/** They come with the latest first, and many have waited for as many days. */
const longestFirst = (tickets: Tickets): Tickets =>
  tickets.toReversed().toSorted((one, other) => other.waitingDays - one.waitingDays);

function inbox(input: AgentEngineInput): object {
  const overview = found(input, 'inbox.overview');
  if (overview === undefined) {
    // Both are asked for in one round, so checking the overview alone is enough. The tickets are
    // there for the card and not for the numbers.
    return lookInto({ tool: 'inbox.overview', args: {} }, search('needs_reply', 10));
  }
  // The overview is what the answer is made of, so a refusal ends it here. A refused ticket search
  // further down only leaves out the card.
  if (!overview) return unsure('You don’t have access to the inbox.');
  const { counts } = overview.data;
  const { needsReply: n, mine, unassigned, waiting: resting, drafts, newSinceYesterday: fresh } = counts;
  const latest = found(input, 'tickets.search');
  // The first sentence stands even at zero. The others come as false when their count is 0, and
  // `lines` drops them.
  const text = lines(
    n === 0
      ? 'No ticket needs a reply.'
      : n === 1
        ? `1 ticket needs a reply: ${mine} with you, ${unassigned} with nobody.`
        : `${n} tickets need a reply: ${mine} with you, ${unassigned} with nobody.`,
    resting > 0 &&
      (resting === 1 ? '1 ticket waits for its customer.' : `${resting} tickets wait for their customers.`),
    drafts > 0 &&
      (drafts === 1 ? '1 reply draft is ready to check.' : `${drafts} reply drafts are ready to check.`),
    fresh > 0 &&
      (fresh === 1 ? '1 ticket came in since yesterday.' : `${fresh} tickets came in since yesterday.`),
  );
  return answer(text, {
    cards: latest && latest.data.tickets.length > 0 ? [latest.id] : [],
    followUps: [FOLLOW_UPS.waiting],
  });
}

function promises(input: AgentEngineInput): object {
  const open = found(input, 'promises.open');
  if (open === undefined) {
    return lookInto({ tool: 'promises.open', args: { who: 'anyone', clientId: null, limit: 20 } });
  }
  const list = open?.data.promises ?? [];
  if (!open || list.length === 0) return answer('Nothing that was promised in your meetings is still open.');
  // With 3 open and 1 late it says “1 of them is late.”, and with a single promise that is late,
  // “It is late.”
  const [n, late] = [list.length, list.filter(({ state }) => state === 'late').length];
  const text = lines(
    n === 1 ? '1 promise is still open.' : `${n} promises are still open.`,
    late > 0 && (n === 1 ? 'It is late.' : late === 1 ? '1 of them is late.' : `${late} of them are late.`),
  );
  return answer(text, { cards: [open.id] });
}

/** What somebody who takes over has to know. */
function handover(input: AgentEngineInput): object {
  const { rounds, abilities, when } = input;
  // Here the rounds are counted instead of asking `found` for each tool. Money and calendar are
  // not always asked for, so their results would stay undefined and the question would never end.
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
  // What was refused or not asked for counts as 0, and so brings no card either.
  const [tickets, promised, events] = [
    mine?.data.tickets.length ?? 0,
    open?.data.promises.length ?? 0,
    booked?.data.events.length ?? 0,
  ];
  const late = money?.data.overdueCount ?? 0;
  // “Nothing is booked” is said only where the calendar was really read: `booked` is undefined
  // without that ability and null after a refusal, and both drop the sentence.
  const text = lines(
    fromYou(tickets, mine?.data.more),
    promised > 0 && (promised === 1 ? 'You promised 1 thing.' : `You promised ${promised} things.`),
    late > 0 && lateText(late),
    booked &&
      (events === 0
        ? 'Nothing is booked in the next 7 days.'
        : events === 1
          ? '1 appointment is booked in the next 7 days.'
          : `${events} appointments are booked in the next 7 days.`),
  );
  // A card is shown only where its list has something in it. `filter(Boolean)` takes out the false
  // and undefined entries that the others leave.
  const cards = [
    tickets > 0 && mine?.id,
    promised > 0 && open?.id,
    events > 0 && booked?.id,
    late > 0 && money?.id,
  ];
  return answer(text, { cards: cards.filter(Boolean) });
}

/**
 * The sentences in `handover` have the 7 written out, so they must change along with this.
 */
const A_WEEK = 7;

/** Who waits for an answer longest, and who is late with their money. The card says how much that is. */
function radar(input: AgentEngineInput): object {
  const { rounds, abilities } = input;
  // Counted by rounds, as in `handover`, since money is asked for only with that ability.
  if (rounds.length === 0) {
    return lookInto(
      search('needs_reply', 50),
      ...(abilities.money ? [{ tool: 'crm.money', args: { clientId: null } } as const] : []),
    );
  }
  const money = found(input, 'crm.money');
  const tickets = found(input, 'tickets.search');
  const invoices = money?.data.invoices ?? [];
  // Keyed by name, so a late payment and a waiting ticket of the same client meet in one entry. A
  // Map keeps its order and `toSorted` is stable: among clients with equally many reasons, those
  // late with money come first.
  const reasons = new Map<string, string[]>();
  const add = (name: string, reason: string) => reasons.set(name, [...(reasons.get(name) ?? []), reason]);
  // A client with several invoices gets one sentence, with the worst of them: 3 and 12 days late
  // give 12.
  for (const [name, theirs] of Map.groupBy(invoices, ({ client }) => client.name)) {
    const n = Math.max(...theirs.map(({ daysLate }) => daysLate));
    add(name, n === 1 ? 'Their payment is 1 day late.' : `Their payment is ${n} days late.`);
  }
  // Sorted before it is grouped, so the first ticket in each group is the one that has waited
  // longest. The loop below takes only that one.
  const byCustomer = Map.groupBy(
    longestFirst(tickets?.data.tickets ?? []),
    ({ client, customer }) => client?.name ?? customer ?? '',
  );
  for (const [name, [longest]] of byCustomer) {
    // Tickets with neither a client nor a customer are grouped under an empty name, and are passed
    // over here.
    if (name && longest) add(name, waitedText(longest));
  }
  // Whoever has two reasons needs it most.
  const first = [...reasons].toSorted(([, one], [, other]) => other.length - one.length).slice(0, 3);
  // Money can be read and still hold no invoices, hence the second check before its card is shown.
  return first.length > 0
    ? answer('', {
        mood: 'idea',
        ideas: first.map(([title, why]) => ({ title, detail: lines(...why) })),
        cards: money && invoices.length > 0 ? [money.id] : [],
      })
    : answer('No client waits for an answer.');
}

/**
 * Says that a ticket is urgent, but this has no part in the order: that goes by days waited and by
 * the number of reasons.
 */
function waitedText({ number, priority, waitingDays: n }: TicketBrief): string {
  const since =
    n === 0
      ? `Ticket #${number} came in today.`
      : n === 1
        ? `Ticket #${number} has waited 1 day.`
        : `Ticket #${number} has waited ${n} days.`;
  return lines(since, priority === 'urgent' && 'It is urgent.');
}

export function ideas(input: AgentEngineInput): object {
  const day = found(input, 'my_day');
  if (day === undefined) return lookInto({ tool: 'my_day', args: {} });
  // The first three are taken in the order in which the day lists them. A refused look-up gives an
  // empty list, and so the sentence for a quiet day.
  const first = (day?.data.items ?? []).slice(0, 3).map(ideaFrom);
  return first.length > 0
    ? answer('', { mood: 'idea', ideas: first })
    : answer('Nothing waits for you. A good moment for a break, or for what you always put off.');
}

type Idea = { title: string; detail: string };

/**
 * Each kind returns on its own. Whatever is left at the end is taken for a ticket to answer, so a
 * new kind needs its branch before that.
 */
function ideaFrom(item: LookupData<'my_day'>['items'][number]): Idea {
  const { kind, number, subject, waitingDays, title } = item;
  const n = item.count ?? 0;
  if (kind === 'overdue') {
    return {
      title: wordKey('Remind those who are late'),
      detail: n === 1 ? '1 client has not paid in time.' : `${n} clients have not paid in time.`,
    };
  }
  // The title is the task's own text and so has no `wordKey`, unlike the fixed titles around it.
  if (kind === 'task') return { title: title ?? '', detail: 'It is your task in Halvo CRM, and due.' };
  if (kind === 'appointment') {
    return {
      title: filled(wordKey('Be ready for “{title}”'), { title: title ?? '' }),
      detail: 'It is today.',
    };
  }
  if (kind === 'sort') {
    return {
      title: wordKey('Sort the new tickets'),
      detail: n === 1 ? '1 ticket is with nobody yet.' : `${n} tickets are with nobody yet.`,
    };
  }
  // Shared by the reminder and the last case, which both name the ticket by its number.
  const ticket = { number: number ?? 0 };
  if (kind === 'reminder') {
    return {
      title: filled(wordKey('Look at ticket #{number}'), ticket),
      detail: `You wanted to be reminded of “${subject}”.`,
    };
  }
  // `waitingDays` may be missing, and that reads the same as 0.
  const since =
    !waitingDays || waitingDays === 0
      ? 'It came in today.'
      : waitingDays === 1
        ? 'It has waited 1 day.'
        : `It has waited ${waitingDays} days.`;
  return {
    title: filled(wordKey('Answer ticket #{number}'), ticket),
    detail: lines(subject, since),
  };
}

/**
 * Needs no look-up, as the numbers come with the input. Without them the answer is empty rather
 * than a row of zeros.
 */
export function sumOfDay({ day }: Pick<AgentEngineInput, 'day'>): object {
  if (!day) return answer('');
  const { ticketsAnsweredToday: answered, ticketsOpen, callsToday: calls, unreadChats, mentionsToday } = day;
  // At zero, `openText` gives undefined and the `??` puts another sentence there, while unread
  // chats and mentions simply drop out.
  const text = lines(
    answered === 0
      ? 'You have answered no ticket today.'
      : answered === 1
        ? 'You answered 1 ticket today.'
        : `You answered ${answered} tickets today.`,
    calls > 0 && (calls === 1 ? 'You had 1 call.' : `You had ${calls} calls.`),
    openText(ticketsOpen) ?? 'No ticket waits for you.',
    unreadText(unreadChats),
    mentionedText(mentionsToday),
  );
  return answer(text, { followUps: [FOLLOW_UPS.waiting, FOLLOW_UPS.inbox] });
}

/** Each nothing where there is none. */
export const openText = (n: number): string | undefined =>
  n === 0 ? undefined : n === 1 ? '1 ticket still needs a reply.' : `${n} tickets still need a reply.`;
export const unreadText = (n: number): string | undefined =>
  n === 0 ? undefined : n === 1 ? '1 chat is unread.' : `${n} chats are unread.`;
export const mentionedText = (n: number): string | undefined =>
  n === 0 ? undefined : n === 1 ? 'You were mentioned once.' : `You were mentioned ${n} times.`;
