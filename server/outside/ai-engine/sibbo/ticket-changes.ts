/**
 * "Give the boiler tickets to Ben and the invoices to Cleo", read without an AI engine. It counts only where every word is
 * understood.
 */
import { clockTimeAt, momentOf, weekdayOf } from '#server/core/days.ts';
import type { AskRecord } from '#server/domains/ai/public/ask-record.ts';
import { ticketsIn } from '#server/domains/assistant/public/found-tickets.ts';
import type { Proposed } from '#shared/rules/sibbo-actions.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupArgs, TicketBrief } from '#shared/rules/sibbo-lookups.ts';
import { type LookupView, sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { planByRules } from '../asks/by-rules.ts';
import { letterLanguage, letterTo, sentence } from './letter-samples.ts';
import { askWhom, teammates, withAnyOfThem } from './people.ts';
import { answer, found, lookInto, unsure } from './plain-answers.ts';
import { waysToSay } from './ways-to-say.ts';

type Option = ReturnType<typeof planByRules>['options'][number];
/**
 * One thing that is wanted of tickets. `look` goes out in one round, and when its result is back,
 * `meant` picks from it and `steps` become proposals for what was picked.
 */
export type Wish = {
  /** "this" is the ticket that is open. */
  look:
    | { tool: 'tickets.search'; args: LookupArgs<'tickets.search'> }
    | { tool: 'ticket.read'; args: LookupArgs<'ticket.read'> };
  /** Of those that the look-up found, the ones that are meant. */
  meant: (found: readonly TicketBrief[]) => TicketBrief[];
  /** Nothing for whoever only wants to see them. */
  steps: Option['steps'];
  /** That the tickets have to have. */
  words: string | null;
};

/**
 * Each wish needs a look-up of its own, so there can be no more wishes than look-ups.
 */
const MOST_WISHES = limits.lookups;

/** What the words want done with tickets. Nothing where they are about something else. */
export function ticketChanges(input: AgentEngineInput): object | undefined {
  // Read anew in each round from the same words, as nothing is kept in between. The first call
  // ends in look-ups, and a later one finds their results in `rounds`.
  const wishes = readWishes(input);
  if (wishes.length === 0) {
    // "Put the boiler tickets under Repairs" cannot be read before the categories are known.
    // Undefined means that they were not asked for yet; a result of any other kind is not asked
    // for twice.
    const mayBeFiling = FILING.test(input.words) && found(input, 'inbox.overview') === undefined;
    return mayBeFiling ? lookInto({ tool: 'inbox.overview', args: {} }) : whyNot(input);
  }
  // The overview belongs to no wish. Left in, it would shift the places, and each wish would get
  // the tickets of another.
  const results = input.rounds
    .flatMap(({ lookups }) => lookups)
    .filter(({ tool }) => tool !== 'inbox.overview');
  if (results.length === 0) return lookInto(...wishes.map(({ look }) => look));
  const proposals = wishes.flatMap((wish, place) => {
    const meant = wish.meant(ticketsIn(results[place]));
    return meant.length > 0 ? proposalsFor(wish, meant, input) : [];
  });
  // A reply without words is filled with ready thanks, which nobody here said, so the answer is
  // marked as invented.
  const invented = wishes.some(({ steps }) =>
    steps.some(({ action, words }) => action === 'reply' && !words),
  );
  const most = limits.proposals;
  const isMore = results.some(({ result }) => result.ok && 'more' in result.data && result.data.more);
  if (proposals.length === 0) {
    // Whoever only mentions a newsletter is not one.
    const mentioned = results.find((result) => ticketsIn(result).some(isOpen));
    // Nothing is changed where the words stand only somewhere in a ticket. It is shown instead, as
    // long as there is one wish and it names words; with several it would be unclear which of them
    // the card belongs to.
    return wishes.length === 1 && mentioned && wishes[0]?.words
      ? unsure('No open ticket is called that. In these, the words stand somewhere.', {
          cards: [mentioned.id],
        })
      : unsure(
          isMore
            ? `None of the latest ${limits.rows} tickets is like that.`
            : 'I found no open ticket like that.',
        );
  }
  const text =
    proposals.length > most
      ? `These are the first ${most} of ${proposals.length}.`
      : isMore
        ? 'There are more tickets like that. These are the latest.'
        : '';
  return answer(text, { proposals, invented });
}

/** Categories are known only once they were looked up. */
const FILING = /^(?:file|put|move|sort|tag|label|categori[sz]e) .+ (?:under|in|into|to|as|with) /i;

/** Understood, and still not done. */
function whyNot(input: AgentEngineInput): object | undefined {
  const { focus, words } = input;
  // All ways to say it are planned, also those that led to no wish, because the reason is sought
  // in what was understood and then turned down.
  const plans = waysToSay(words, input).map((said) => planByRules(recordOf(said, input)));
  const whom = askWhom(words, input);
  // It is worth asking whom only where the rest of the sentence is clear. That is tried by reading
  // it once more with any of the people in place of the name.
  const isClearOtherwise = () =>
    plans.some(({ kind }) => kind === 'choose') ||
    readWishes({ ...input, words: withAnyOfThem(words, input) }).length > 0;
  if (whom && isClearOtherwise()) return whom;
  // Read as though some ticket were open; the id is never looked up. If "Give this to Ben" makes
  // sense then, an open ticket is all that it lacks.
  const ofOpenOne = waysToSay(words, input).map((said) =>
    planByRules(recordOf(said, { ...input, focus: { ...focus, ticketId: 'any' } })),
  );
  if (
    focus.ticketId === null &&
    ofOpenOne.some(({ options: [one] }) => one?.match.previous && one.match.words === null)
  ) {
    return unsure('Open the ticket, and ask me there.');
  }
  // Deleting and putting off are understood by the rules and turned down in wishOf, so it is said
  // plainly instead of "not understood".
  const steps = plans.flatMap(({ options }) => options.flatMap((option) => option.steps));
  return steps.some(({ action }) => action === 'delete' || action === 'snooze')
    ? unsure('I don’t delete tickets, and I don’t put them off. You can do both in the inbox.')
    : undefined;
}

/** "#1041, #1042 and #1043" */
const NUMBERS = /#?\d{1,9}(?:(?:,? and |, ?| (?=#))#?\d{1,9})+/;

/** Nothing where it is about something else. */
export function readWishes(input: AgentEngineInput): Wish[] {
  // Three attempts, from the whole to its parts: the sentence as one wish, a list of ticket
  // numbers, and pieces between "and", "then" or semicolons.
  const said = input.words.replace(/[.!?]+$/, '');
  const [first = '', ...others] = said.split(/,? (?:and|then) |; /);
  const [verb = ''] = /^(?:please )?\w+/i.exec(first) ?? [];
  // The whole goes first, so a reply "that we come and bring the part" stays one letter and is not
  // cut at its "and".
  const whole = readWish(said, input);
  if (whole) return [whole];
  const [numbers] = NUMBERS.exec(said) ?? [];
  // The whole list is replaced by one number at a time: "Mark #1 and #3 as done" is read as "Mark
  // #1 as done" and "Mark #3 as done".
  const each = numbers?.match(/\d+/g)?.map((number) => readWish(said.replace(numbers, `#${number}`), input));
  if (each && each.length <= MOST_WISHES && each.every((wish) => wish !== null)) return each;
  if (others.length >= MOST_WISHES) return [];
  // Later pieces may lack their verb. In "Give the boiler tickets to Ben and the contract ticket
  // to me", the second is tried as it stands and then as "Give the contract ticket to me".
  const wishes = [first, ...others].map(
    (part, place) => readWish(part, input) ?? (place > 0 ? readWish(`${verb} ${part}`, input) : null),
  );
  // One piece that is not understood discards all of them, so that nobody gets half of what they
  // said.
  return wishes.every((wish) => wish !== null) ? wishes : [];
}

function readWish(said: string, input: AgentEngineInput): Wish | null {
  // The first way to say it that leads to something to do is final, even where wishOf then turns
  // it down with null.
  for (const instruction of waysToSay(said, input)) {
    const { kind, options } = planByRules(recordOf(instruction, input));
    const [option] = options;
    if (kind === 'do' && option && option.steps.length > 0) {
      const steps = option.steps.map((step) => ({ ...step, words: step.words && wholeOf(step.words, said) }));
      return wishOf({ ...option, steps }, instruction, input);
    }
  }
  return null;
}

/** Asks keep the beginning of a long answer alone, and customers get all of it. */
const wholeOf = (words: string, said: string): string => {
  // Shorter words are complete and stay as they are. From 300 characters on, the place where they
  // begin is sought in the sentence, and all from there to its end is taken. Where they cannot be
  // found there, the cut ones are kept.
  const from = words.length < LONGEST_ASKED ? -1 : said.lastIndexOf(words);
  return from < 0 ? words : said.slice(from);
};
const LONGEST_ASKED = 300;

/**
 * Tickets named without a verb: "open tickets", "#12" or "Helen’s tickets". readList puts "show"
 * before them, so the rules have a sentence to read.
 */
const NAMED = /^(?:all|the|my|our|new|open|urgent|unassigned|tickets?)\b|^#\d+$|^\S+(?: \S+)?['’]s \w+$/i;

/** The tickets that somebody wants to see or to count. "Helen's tickets" says enough. */
export function readList(input: AgentEngineInput): Wish | null {
  const said = NAMED.test(input.words) ? `show ${input.words}` : input.words;
  for (const instruction of waysToSay(said, input)) {
    const { kind, options } = planByRules(recordOf(instruction, input));
    const [option] = options;
    // Only readings without steps count here, so a list never changes a ticket. A way that has
    // steps is passed over, and the next one is tried.
    if ((kind === 'do' || kind === 'answer') && option?.steps.length === 0) {
      return wishOf(option, instruction, input);
    }
  }
  return null;
}

/** Rules only want to know that there is one. */
const OPEN_TICKET = {
  number: 0,
  subject: '',
  from: '',
  view: 'needs_reply',
  priority: 'normal',
  assigneeId: null,
  categoryId: null,
  days: 0,
};

/**
 * Puts what is known into the form that planByRules reads. No tickets go in, because the words
 * alone are read here and the tickets are matched later by `meant`.
 */
function recordOf(instruction: string, input: AgentEngineInput): AskRecord {
  const { when, rounds, focus } = input;
  const clock = clockTimeAt(Date.parse(when.now), when.timeZone ?? 'UTC');
  // Until the overview was looked up there are no categories, and a sentence that names one is
  // read without them.
  const overview = rounds
    .flatMap(({ lookups }) => lookups)
    .find((lookup) => lookup.tool === 'inbox.overview');
  const people = teammates(input);
  return {
    instruction,
    earlier: [],
    clock,
    weekday: weekdayOf(clock),
    people,
    me: { id: people.find(({ me }) => me)?.id ?? '' },
    categories: overview?.result.ok ? overview.result.data.categories : [],
    mailboxes: [],
    view: null,
    picked: false,
    previous: focus.ticketId === null ? [] : [{ ...OPEN_TICKET, id: focus.ticketId }],
    tickets: [],
  };
}

const isOpen = ({ status }: TicketBrief): boolean => status === 'needs_reply' || status === 'waiting';
/**
 * What can be opened again. These are the tickets meant where somebody wants them back among those
 * that need a reply.
 */
const isRested = ({ status }: TicketBrief): boolean => status === 'waiting' || status === 'done';
/** How each view is looked up, and what of it is meant. */
const VIEWS = {
  needs_reply: { view: 'needs_reply', isMeant: isOpen },
  waiting: { view: 'waiting', isMeant: isOpen },
  all: { view: 'all', isMeant: isOpen },
  done: { view: 'all', isMeant: ({ status }: TicketBrief) => status === 'done' },
  spam: { view: 'all', isMeant: ({ status }: TicketBrief) => status === 'spam' },
} as const;

/** Null for what Sibbo cannot look up, or cannot do. */
function wishOf(
  { match, steps }: Option,
  instruction: string,
  { team = [], focus }: AgentEngineInput,
): Wish | null {
  const { words, assignee, mailboxId, categoryId, priority, olderThanDays, newerThanDays } = match;
  // The cast allows for views that VIEWS does not have. Those give undefined, and the wish is
  // turned down below.
  const view = VIEWS[match.view as keyof typeof VIEWS] as (typeof VIEWS)[keyof typeof VIEWS] | undefined;
  const isPossible = steps.every(({ action }) => action !== 'delete' && action !== 'snooze');
  // A mailbox is turned down too, since the look-up has no argument for it, and leaving it out
  // would mean tickets of other mailboxes.
  if (!view || !isPossible || mailboxId) return null;
  // "This" is read by its id and taken whatever its status, without the tests for holder, category
  // or age below.
  if (match.previous) {
    const { ticketId } = focus;
    return ticketId === null
      ? null
      : { look: { tool: 'ticket.read', args: { ticketId } }, steps, words, meant: (all) => [...all] };
  }
  const holder = assignee === 'me' ? team.find(({ me }) => me)?.id : assignee;
  // Whoever wants tickets opened again means those that wait or are done, and not the open ones
  // that the view would give.
  const isOpened = match.view === 'all' && steps.some(({ action }) => action === 'needs_reply');
  const isMeant = isOpened ? isRested : view.isMeant;
  // A condition that was not named lets each ticket pass. "none" asks for tickets that nobody has.
  // For 3 days, a ticket that waits 3 counts as older and one that waits 2 as newer, so none is
  // both.
  const fitting = ({ assignee: taker, category, ...ticket }: TicketBrief): boolean =>
    (!holder || (holder === 'none' ? taker === null : taker?.id === holder)) &&
    (!categoryId || category?.id === categoryId) &&
    (!priority || ticket.priority === priority) &&
    (!olderThanDays || ticket.waitingDays >= olderThanDays) &&
    (!newerThanDays || ticket.waitingDays < newerThanDays);
  const isReply = steps.some(({ action }) => action === 'reply');
  const isOfOne = isReply || steps.some(({ action }) => action === 'remind');
  // Numbers are compared whole, so "#1" does not mean #12.
  const isNumber = words !== null && /^#\d+$/.test(words);
  const isFrom = words !== null && isSender(instruction, words);
  // Newsletters and what is settled wait for no answer, unless somebody names them.
  const looked = isReply && !isNumber && !isFrom ? 'needs_reply' : (lookupView(match, steps) ?? view.view);
  return {
    look: { tool: 'tickets.search', args: { view: looked, words, clientId: null, limit: limits.rows } },
    steps,
    words,
    meant: (all) => {
      // Whoever looks for words wants to see all that has them.
      if (steps.length === 0 && words !== null && match.view === 'all') return all.filter(fitting);
      // The look-up searches more loosely than people mean it, so status and conditions are tested
      // first, and then the number, the sender or the name.
      const theirs = all.filter((ticket) => isMeant(ticket) && fitting(ticket));
      if (words === null) return theirs;
      if (isNumber) return theirs.filter(({ number }) => `#${number}` === words);
      return isFrom ? sentBy(theirs, words, isOfOne) : calledSo(theirs, words);
    },
  };
}

/** What there is a view for is found whole, however many tickets there are. */
function lookupView(
  { assignee, view, words }: Option['match'],
  steps: Option['steps'],
): LookupView | undefined {
  // Only for plain lists, with nothing to do and no words. Undefined leaves the choice to the view
  // in VIEWS.
  if (steps.length > 0 || words !== null || (view !== 'all' && view !== 'needs_reply')) return undefined;
  return assignee === 'me' ? 'mine' : assignee === 'none' ? 'new' : undefined;
}

/**
 * Looks at how the words were introduced: "close everything from Helen" means a sender, while
 * "close the boiler tickets" means what tickets are called.
 */
const isSender = (instruction: string, words: string): boolean =>
  ['from', 'by', 'from the', 'by the'].some((before) =>
    instruction.toLowerCase().includes(`${before} ${words.toLowerCase()}`),
  );

/**
 * Small letters, without punctuation: "No hot-water!" gives "no", "hot" and "water". Marks are
 * kept, so a letter written with a separate accent does not split its word.
 */
const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}\p{M}]+/gu) ?? [];

/** Others may only mention the words in their e-mails. */
function calledSo(tickets: readonly TicketBrief[], words: string): TicketBrief[] {
  const wanted = wordsOf(words);
  return tickets.filter(({ subject, customer, client, category }) => {
    // Each wanted word has to begin one of the ticket’s own: "invoice" finds "Invoices", while
    // "boiler quote" needs both. A missing client or category adds nothing.
    const own = wordsOf([subject, customer, client?.name, category?.name].join(' '));
    return wanted.every((word) => own.some((one) => one.startsWith(word)));
  });
}

/**
 * Others may write about whoever is meant, and must not get their answer. Of one customer, the latest ticket is answered, or
 * comes back as a reminder.
 */
function sentBy(tickets: readonly TicketBrief[], words: string, isOfOne: boolean): TicketBrief[] {
  const wanted = wordsOf(words);
  const theirs = tickets.filter(({ customer, client }) => {
    // Whole words here, unlike in calledSo: "Ben" must not reach the customer Benedict, who would
    // get a letter meant for somebody else.
    const own = wordsOf([customer, client?.name].join(' '));
    return wanted.every((word) => own.includes(word));
  });
  if (!isOfOne) return theirs;
  // One ticket for each customer: the first that needs a reply, or else the first of all. "Latest"
  // therefore rests on the order in which the look-up brings them, which the filters keep.
  return [...Map.groupBy(theirs, ({ customer }) => customer).values()].flatMap(
    (own) => own.find(({ status }) => status === 'needs_reply') ?? own[0] ?? [],
  );
}

type Step = Option['steps'][number];
type Change = Extract<Proposed, { kind: 'ticket.update' }>['payload']['set'];

/** What a step changes of each ticket. */
const CHANGES: Partial<Record<Step['action'], (step: Step) => Change>> = {
  done: () => ({ status: 'done' }),
  waiting: () => ({ status: 'waiting' }),
  needs_reply: () => ({ status: 'needs_reply' }),
  spam: () => ({ status: 'spam' }),
  assign: ({ assigneeId }) => ({ assigneeId }),
  unassign: () => ({ assigneeId: null }),
  category: ({ categoryId }) => ({ categoryId }),
  priority: ({ priority }) => ({ priority: priority ?? 'normal' }),
};

/**
 * A change is one proposal for all tickets together, while reminders and letters are one for each,
 * as each has its own ticket or customer. Steps keep their order.
 */
export function proposalsFor(
  { steps }: Pick<Wish, 'steps'>,
  tickets: readonly TicketBrief[],
  { when, language: asked }: AgentEngineInput,
): Proposed[] {
  const language = letterLanguage(asked);
  return steps.flatMap((step): Proposed[] => {
    const set = CHANGES[step.action]?.(step);
    if (set) return [{ kind: 'ticket.update', payload: { ticketIds: tickets.map(({ id }) => id), set } }];
    if (step.action === 'remind') {
      // The time is meant on the clock of whoever asks, and in UTC where no zone is known. The
      // payload carries it as UTC.
      const at = new Date(momentOf(step.until ?? '', when.timeZone ?? 'UTC')).toISOString();
      return tickets.map(({ id }) => ({ kind: 'ticket.reminder', payload: { ticketId: id, at } }));
    }
    // Words that are missing or blank give way to a sentence of thanks, which is the case that
    // ticketChanges marks as invented.
    const said = step.words?.trim() || sentence(language, 'thanks');
    return tickets.map(({ id, customer }) => ({
      kind: 'ticket.reply',
      payload: { ticketId: id, body: letterTo(customer, said, language), then: 'waiting' },
    }));
  });
}
