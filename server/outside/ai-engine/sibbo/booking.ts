/** "Book a visit with David Okafor on Tuesday at 10 and tell him", read without an AI engine. */
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import type { TicketBrief } from '#shared/rules/sibbo-lookups.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { letterLanguage, letterTo, sentence } from './letter-samples.ts';
import { isTeammate } from './people.ts';
import { answer, capital, found, lookInto, unsure, type Wanted } from './plain-answers.ts';
import { daysIn, lengthIn, timeIn } from './times.ts';

const APPOINTMENT = String.raw`\b(?:appointment|visit|meeting|call|inspection|slot)s?\b`;
/**
 * "book", "schedule" and "arrange" are enough alone; "make", "add" and the like need a word such
 * as "visit" later in the sentence. A mere "book it" is left to other rules, for it does not say
 * what to book.
 */
const BOOKING = new RegExp(
  String.raw`^(?:(?:book|schedule|arrange)\b(?! (?:it|this|that)$)|(?:make|set up|add|plan|put in)\b(?=.*${APPOINTMENT}))(?: (?:me|us|in))*\s*`,
  'i',
);
/** "Schedule the reply" is about something else. */
const OTHERS = /\b(?:repl(?:y|ies)|answer|e-?mails?|tickets?|messages?|invoices?|inbox)\b/i;
const CHANGING = new RegExp(
  String.raw`^(?:cancel|move|reschedule|postpone|delete|change|shift)\b.*${APPOINTMENT}`,
  'i',
);
const AND_REPLY = /,? (?:and|then) (?:then )?(?:reply|answer|tell|write|let|confirm|send)\b.*$/i;
const ARTICLE = /^(?:an?|the|another|my|our|some) /i;
const PRONOUN = /^(?:him|her|them|it|this customer|the customer|this client|the client)$/i;
const EXAMPLE = 'Book a visit on Tuesday at 10';
const USUAL_MINUTES = 60;
const LONGEST_FREE = 240;
const LONGEST_NAME = 120;

type Booking = ReturnType<typeof readBooking>;

/** Without an hour, the first free time is proposed, and the others stand beside it. */
export function booking(input: AgentEngineInput): object | undefined {
  if (CHANGING.test(input.words)) {
    return unsure('I can’t change what is booked. Open it in its calendar.');
  }
  // The wish to tell somebody is cut off before OTHERS is asked: "and send an e-mail" at the end
  // must not turn a booking away. Undefined lets the next rule in answer.ts try.
  if (!BOOKING.test(input.words) || OTHERS.test(input.words.replace(AND_REPLY, ''))) return undefined;
  const wish = readBooking(input);
  const { start: wanted, minutes, who, isColleague, hasReply } = wish;
  const days = daysIn(input.words.toLowerCase(), input);
  const { ticketId } = input.focus;
  // With a ticket open, "him" or no name at all means its customer, and that ticket is read
  // instead of searching by name.
  const isOfTicket = ticketId !== null && (who === null || PRONOUN.test(who));
  const isOther = who !== null && !isOfTicket;
  const words = who?.slice(0, LONGEST_NAME) ?? '';
  const looks: Wanted[] = [
    ...(isOfTicket ? [{ tool: 'ticket.read', args: { ticketId } } as const] : []),
    ...(isOther && !isColleague && input.abilities.crm
      ? [{ tool: 'crm.client', args: { clientId: null, words } } as const]
      : []),
    ...(isOther && hasReply
      ? [{ tool: 'tickets.search', args: { view: 'all', words, clientId: null, limit: 10 } } as const]
      : []),
    ...(wanted === null && input.abilities.calendar
      ? [{ tool: 'calendar.free', args: { ...days, minutes: Math.min(minutes, LONGEST_FREE) } } as const]
      : []),
  ];
  // Whatever has no result yet is asked for in one go. A refused lookup is not undefined, so it is
  // not asked for again, and the booking goes on without it.
  const missing = looks.filter(({ tool }) => found(input, tool) === undefined);
  if (missing.length > 0) return lookInto(...missing);
  const free = found(input, 'calendar.free');
  // A time that was said wins over the first free slot. Where neither exists, the card of free
  // times is shown if there is one; else the person is asked for a time.
  const start = wanted ?? free?.data.slots[0]?.start;
  const cards = free ? [free.id] : [];
  if (!start) {
    return free ? answer('', { cards }) : unsure(`I need a time for that. Say it like “${EXAMPLE}”.`);
  }
  const ticket = found(input, 'ticket.read')?.data.ticket ?? ticketOf(input, who ?? '');
  const known = found(input, 'crm.client');
  const client = known?.data.client ?? ticket?.client ?? null;
  // Several matches and no single client: the appointment is still proposed, with `clientId` null,
  // and the text says why.
  const isUnsure = !client && (known?.data.matches.length ?? 0) > 0;
  const language = letterLanguage(input.language);
  const payload = {
    title: titleOf(wish, client !== null || isOfTicket),
    start,
    minutes,
    clientId: client?.id ?? null,
    video: /\bvideo\b/i.test(input.words),
    reply:
      hasReply && ticket
        ? { ticketId: ticket.id, body: letterTo(ticket.customer, sentence(language, 'booked'), language) }
        : null,
  };
  const text = isUnsure
    ? 'Several clients may be meant, so the appointment has none. Say the whole name to have it in their file.'
    : hasReply && !ticket
      ? 'I found no ticket of theirs to answer.'
      : '';
  return answer(text, { cards, proposals: [{ kind: 'crm.appointment', payload }] });
}

/**
 * Takes the sentence apart from its ends. In "Book a visit with David Okafor on Tuesday at 10 and
 * tell him", BOOKING takes "Book", AND_REPLY takes "and tell him", and the time goes next. That
 * leaves "a visit with David Okafor", where `kind` is "visit" and `who` is "David Okafor".
 */
function readBooking(input: AgentEngineInput) {
  const { words } = input;
  const asked = words.replace(BOOKING, '');
  const hasReply = AND_REPLY.test(asked);
  const { minutes, rest } = lengthIn(asked.replace(AND_REPLY, ''));
  const time = timeIn(rest, input);
  // Taking the time out can leave its preposition behind. The first pattern for that wants a space
  // or comma before it, so a lone "on" needs the second one.
  const what = (time ? rest.replace(time.text, ' ') : rest)
    .replaceAll(/\s+/g, ' ')
    .trim()
    .replace(/(?:[ ,]+(?:on|at|for|from|by|in|with))+$/i, '')
    .replace(/^(?:on|at|for|in)$/i, '')
    .trim();
  const [, kind = '', after] = /^(.*?) ?\b(?:with|for) (.+)$/i.exec(what) ?? [];
  // "Book Helen on Monday"
  const isName =
    after === undefined && what !== '' && !ARTICLE.test(what) && !new RegExp(APPOINTMENT, 'i').test(what);
  const who = after ?? (isName ? what : null);
  // A length that was said wins over the span between two times, and an hour is the default. "Book
  // Helen on Monday" leaves `kind` empty, so `titleOf` gives "Appointment" where the client is
  // known and "Helen" where not.
  return {
    start: time?.start ?? null,
    minutes: minutes ?? time?.minutes ?? USUAL_MINUTES,
    hasReply,
    what: what.replace(ARTICLE, ''),
    kind: after === undefined && !isName ? what.replace(ARTICLE, '') : kind.replace(ARTICLE, ''),
    who: who?.replace(/^(?:the|our|my) /i, '') ?? null,
    isColleague: who !== null && isTeammate(input, who),
  };
}

/** Where the client has a place of their own, their name need not stand in the title. */
const titleOf = ({ what, kind }: Booking, hasClient: boolean): string =>
  capital((hasClient ? kind : what) || 'Appointment').slice(0, limits.title);

function ticketOf(input: AgentEngineInput, who: string): TicketBrief | undefined {
  const name = who.toLowerCase();
  // The whole name must agree, apart from capitals. Tickets in another status than these two are
  // passed over, and one without a customer never matches.
  return found(input, 'tickets.search')?.data.tickets.find(
    ({ customer, status }) =>
      customer?.toLowerCase() === name && (status === 'needs_reply' || status === 'waiting'),
  );
}
