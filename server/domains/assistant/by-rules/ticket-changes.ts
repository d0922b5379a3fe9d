/**
 * "Give the boiler tickets to Ben and the invoices to Cleo", read without an AI engine. It counts only where every word is
 * understood.
 */
import { clockTimeAt, momentOf, weekdayOf } from '#server/core/days.ts';
import { type AskRecord, planByRules } from '#server/domains/ai/public/said-of-tickets.ts';
import { firstNameOf } from '#server/domains/people/public/members.ts';
import type { Proposed } from '#shared/rules/sibbo-actions.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { LookupArgs, TicketBrief } from '#shared/rules/sibbo-lookups.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';

type Option = ReturnType<typeof planByRules>['options'][number];
/**
 * One instruction that was understood: what to look up, which of the tickets found it is about,
 * and what to do with them. The search takes only a view and words, so the other conditions wait
 * in `isMeant`.
 */
export type Wish = {
  /** "this" is the ticket that is open. */
  look:
    | { tool: 'tickets.search'; args: LookupArgs<'tickets.search'> }
    | { tool: 'ticket.read'; args: LookupArgs<'ticket.read'> };
  isMeant: (ticket: TicketBrief) => boolean;
  steps: Option['steps'];
};

/**
 * Each wish needs a lookup of its own.
 */
const MOST_WISHES = limits.lookups;

/** Nothing where it is about something else. */
export function readWishes(input: AgentEngineInput): Wish[] {
  const said = input.words.replace(/[.!?]+$/, '');
  // "Give the boiler tickets to Ben and the invoices to Cleo" falls into "Give the boiler tickets
  // to Ben" and "the invoices to Cleo".
  const [first = '', ...others] = said.split(/,? (?:and|then) |; /);
  const [verb = ''] = /^(?:please )?\w+/i.exec(first) ?? [];
  // The undivided sentence is tried first, since an "and" may belong to a single instruction.
  const whole = readWish(said, input);
  if (whole) return [whole];
  // A later part that can't be read alone borrows the first verb: "the invoices to Cleo" is read
  // again as "Give the invoices to Cleo".
  const wishes = [first, ...others].map(
    (part, place) => readWish(part, input) ?? (place > 0 ? readWish(`${verb} ${part}`, input) : null),
  );
  // One part that is not understood, or one wish too many, drops them all, so half an instruction
  // is never carried out.
  return wishes.length <= MOST_WISHES && wishes.every((wish) => wish !== null) ? wishes : [];
}

/**
 * The first wording that yields something to do decides. If `wishOf` then refuses it, the other
 * wordings are not tried.
 */
function readWish(said: string, input: AgentEngineInput): Wish | null {
  for (const instruction of waysToSay(said)) {
    const { kind, options } = planByRules(recordOf(instruction, input));
    const [option] = options;
    if (kind === 'do' && option && option.steps.length > 0) return wishOf(option, input);
  }
  return null;
}

/** "the boiler tickets" and "the invoices" are those about a boiler and an invoice. */
function waysToSay(said: string): string[] {
  const about = (pattern: RegExp) =>
    said.replace(pattern, (_, before: string, name: string) => `${before}tickets about ${name}`);
  // The first pattern turns "give the boiler tickets to Ben" into "give tickets about boiler to
  // Ben", the second "give the invoices to Cleo" into "give tickets about invoice to Cleo". A
  // pattern that does not fit leaves the sentence unchanged, which merely means reading it again.
  return [
    said,
    about(/^(\w+ )(?:all |the |our )*((?!about\b)[\p{L}\p{N}-]+) (?:tickets|emails|ones|stuff)\b/iu),
    about(/^(\w+ )(?:all |the |our )+([\p{L}\p{N}-]{3,}?)s?(?= (?:to|as|done|under)\b)/iu),
  ];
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

function recordOf(instruction: string, { when, team = [], rounds, focus }: AgentEngineInput): AskRecord {
  // The clock of the person's own zone, from which the weekday is taken too, so both agree near
  // midnight.
  const clock = clockTimeAt(Date.parse(when.now), when.timeZone ?? 'UTC');
  // Categories are known only from an inbox overview among the earlier lookups. Without one the
  // list is empty.
  const overview = rounds
    .flatMap(({ lookups }) => lookups)
    .find((lookup) => lookup.tool === 'inbox.overview');
  const people = team.flatMap(({ id, firstName }) => (id ? [{ id, name: firstName }] : []));
  return {
    instruction,
    earlier: [],
    clock,
    weekday: weekdayOf(clock),
    people,
    me: { id: team.find(({ me }) => me)?.id ?? '' },
    categories: overview?.result.ok ? overview.result.data.categories : [],
    mailboxes: [],
    view: null,
    picked: false,
    previous: focus.ticketId === null ? [] : [{ ...OPEN_TICKET, id: focus.ticketId }],
    tickets: [],
  };
}

/**
 * The views a search can be made for; `wishOf` refuses the rest.
 */
const VIEWS = { needs_reply: 'needs_reply', waiting: 'waiting', all: 'all' } as const;

/** Null for what Sibbo cannot look up, or cannot do. */
function wishOf({ match, steps }: Option, { team = [], focus }: AgentEngineInput): Wish | null {
  const { words, assignee, mailboxId, categoryId, priority, olderThanDays, newerThanDays } = match;
  const view = VIEWS[match.view as keyof typeof VIEWS] as (typeof VIEWS)[keyof typeof VIEWS] | undefined;
  // One step that is not possible refuses the whole option, even when its other steps are.
  const isPossible = steps.every(({ action }) => action !== 'delete' && action !== 'snooze');
  if (!view || !isPossible || mailboxId) return null;
  // About the ticket that is open: it is read by id and counts whatever its status.
  if (match.previous) {
    const { ticketId } = focus;
    return ticketId === null
      ? null
      : { look: { tool: 'ticket.read', args: { ticketId } }, steps, isMeant: () => true };
  }
  // "me" becomes an id to compare with, while "none" stays a word and asks for tickets that nobody
  // has.
  const holder = assignee === 'me' ? team.find(({ me }) => me)?.id : assignee;
  return {
    look: { tool: 'tickets.search', args: { view, words, clientId: null, limit: limits.rows } },
    steps,
    // Conditions that were not named let every ticket pass. Even in the view "all", tickets that
    // are neither waiting nor in need of a reply stay out. A limit of 3 days splits cleanly: a
    // ticket of 3 days is older, one of 2 is newer.
    isMeant: (ticket) =>
      (ticket.status === 'needs_reply' || ticket.status === 'waiting') &&
      (!holder || (holder === 'none' ? ticket.assignee === null : ticket.assignee?.id === holder)) &&
      (!categoryId || ticket.category?.id === categoryId) &&
      (!priority || ticket.priority === priority) &&
      (!olderThanDays || ticket.waitingDays >= olderThanDays) &&
      (!newerThanDays || ticket.waitingDays < newerThanDays),
  };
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
  // A step that names no priority sets it back to normal.
  priority: ({ priority }) => ({ priority: priority ?? 'normal' }),
};

export function proposalsFor(
  { steps }: Pick<Wish, 'steps'>,
  tickets: readonly TicketBrief[],
  { when }: AgentEngineInput,
): Proposed[] {
  // Keeps the order of the steps. A change covers all tickets in one proposal, while reminders and
  // replies need one for each: assigning and answering 3 tickets gives 1 + 3 = 4.
  return steps.flatMap((step): Proposed[] => {
    const set = CHANGES[step.action]?.(step);
    if (set) return [{ kind: 'ticket.update', payload: { ticketIds: tickets.map(({ id }) => id), set } }];
    if (step.action === 'remind') {
      // `until` is read as wall clock time in the person's zone and handed on in UTC.
      const at = new Date(momentOf(step.until ?? '', when.timeZone ?? 'UTC')).toISOString();
      return tickets.map(({ id }) => ({ kind: 'ticket.reminder', payload: { ticketId: id, at } }));
    }
    // Whatever is neither in `CHANGES` nor a reminder ends here as a reply, so a new kind of step
    // has to be handled above.
    return tickets.map((ticket) => ({
      kind: 'ticket.reply',
      payload: { ticketId: ticket.id, body: replyTo(ticket, step.words ?? ''), then: 'waiting' },
    }));
  });
}

const THANKS = 'Thank you for your email. We will look into it and get back to you.';

export function replyTo({ customer }: TicketBrief, words: string): string {
  // An email address is no name to greet with, so it gives a plain "Hello,".
  const name = customer && !customer.includes('@') ? ` ${firstNameOf(customer)}` : '';
  const said = words.trim() || THANKS;
  // "we come on Monday" becomes "We come on Monday."; a text that already ends with a mark gets no
  // second one.
  return `Hello${name},\n\n${said.charAt(0).toUpperCase()}${said.slice(1)}${/[.!?]$/.test(said) ? '' : '.'}`;
}
