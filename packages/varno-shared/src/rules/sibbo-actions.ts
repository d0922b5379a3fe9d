/** What Sibbo can propose to do. Each becomes a card, and nothing happens until a person presses it. */
import { z } from 'zod';
import { hasEmailAddress } from '../texts/has-email-address.ts';
import { LOOKUP_VIEWS, sibboAgentLimits as limits, MEMORY_KINDS } from '../vocabulary/sibbo.ts';
import { AFTER_SENDING, PRIORITIES, TICKET_STATUSES } from '../vocabulary/tickets.ts';
import { inEnglish } from '../words.ts';
import { id, time, trimmedText } from './form.ts';
import { clientKind, clientType, filePlace, shortId } from './sibbo-lookups.ts';
import { calendarDay } from './sibbo-talk.ts';

/**
 * Counts the keys that are left after parsing. z.object drops unknown keys first, so an object
 * with nothing but unknown keys is empty here. A key with null counts as something: { assigneeId:
 * null } passes.
 */
const hasSomething = (value: object): boolean => Object.keys(value).length > 0;
export const NOTHING_TO_CHANGE = inEnglish('nothing to change');

/**
 * One ticket at the least. Repeated ids are not merged, so each of them counts toward the limit.
 */
const someTickets = z.array(id).min(1).max(limits.ticketIds);
const body = trimmedText(1, limits.body);
const subject = trimmedText(1, limits.subject);
const title = trimmedText(1, limits.title);
const then = z.enum(AFTER_SENDING);
/**
 * The key has to be there: null stands for no notes, and an empty text is accepted too. Leaving it
 * out is refused.
 */
const notes = trimmedText(0, 2000).nullable();

/** What Sibbo keeps in mind. An address in it could send somebody's words elsewhere later. */
export const memoryText = trimmedText(1, limits.memoryText).refine(
  (text) => !hasEmailAddress(text),
  inEnglish('no email address in a memory'),
);

/**
 * A memory about a client carries its id, one about the person carries none. The engine's noticed
 * memories and the rule that restores a memory use this too, so a new kind reaches them as well.
 */
export const memoryAbout = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('client'), clientId: id }),
  z.object({ kind: z.literal('me') }),
]);

/** Invoices also have lines that take something off. */
const invoiceLine = (lowestPrice: number) =>
  z.object({
    description: trimmedText(1, 500),
    quantity: z
      .number()
      .positive()
      .max(100_000)
      .refine(
        (quantity) => Math.abs(quantity * 1000 - Math.round(quantity * 1000)) < 0.000_001,
        inEnglish('at most 3 decimal places'),
      ),
    unitPriceMinor: z.int().min(lowestPrice).max(1_000_000_000),
    taxed: z.boolean(),
  });
/**
 * The lowest price holds for each line on its own, not for the sum. Invoices pass -1_000_000_000
 * and quotes pass 0, so a line of -500 is fine on an invoice and refused on a quote. The quantity
 * check leaves room for floating-point error: 1.005 * 1000 gives slightly less than 1005 and still
 * passes, while 1.2345 * 1000 is 1234.5, half away from a whole number, and fails.
 */
export const invoiceLines = (lowestPrice: number) =>
  z.array(invoiceLine(lowestPrice)).min(1).max(limits.lines);

/**
 * Who receives an email is named by a ticket or a client, never by an address in the "to" of the
 * payload.
 */
const customerOf = z.object({ kind: z.literal('ticket_customer'), ticketId: id });
const clientOf = z.object({ kind: z.literal('crm_client'), clientId: id });
/**
 * The id goes together with the place the file is kept in, as a file search returns both.
 */
const file = z.object({ fileId: id, place: filePlace });

/**
 * For the parts that can do without a heading. A list does not use this one: it must have a
 * heading of its own.
 */
const heading = trimmedText(0, limits.boardHeading).nullable();
/**
 * In a calendar part, day may be null or left out, and the two differ. The version check in
 * sibbo-engine.ts looks for the key itself, so { day: null } already counts as a version 8 part,
 * while a calendar without the key is fine in version 7.
 */
const boardPart = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('calendar'), heading, day: calendarDay.nullable().optional() }),
  z.object({ kind: z.literal('tasks'), heading }),
  z.object({
    kind: z.literal('tickets'),
    heading,
    view: z.enum(LOOKUP_VIEWS),
    words: trimmedText(0, 120).nullable(),
    ticketIds: someTickets.nullable(),
  }),
  z.object({
    kind: z.literal('list'),
    heading: trimmedText(1, limits.boardHeading),
    items: z.array(trimmedText(1, limits.boardItem)).min(1).max(limits.boardItems),
  }),
]);

/**
 * The one table behind the kinds, the payload types and proposalRule: an entry added here appears
 * in all three. A kind that older answers must not carry also needs its own version check in
 * sibbo-engine.ts, as 'board.make' has. Fields that are nullable but not optional must be sent, as
 * null if there is nothing to say.
 */
const actionRules = {
  'ticket.update': z.object({
    ticketIds: someTickets,
    set: z
      .object({
        status: z.enum(TICKET_STATUSES).optional(),
        priority: z.enum(PRIORITIES).optional(),
        assigneeId: id.nullable().optional(),
        categoryId: id.nullable().optional(),
      })
      .refine(hasSomething, NOTHING_TO_CHANGE),
  }),
  'ticket.reply': z.object({ ticketId: id, body, then }),
  'email.new': z.object({
    to: z.discriminatedUnion('kind', [customerOf, clientOf]),
    subject,
    body,
    mailboxId: id.nullable(),
    invoiceId: id.nullable(),
  }),
  'ticket.reminder': z.object({ ticketId: id, at: time }),
  'crm.task': z.object({ title, notes, dueOn: calendarDay.nullable(), clientId: id.nullable() }),
  'crm.note': z.object({ clientId: id, body: trimmedText(1, limits.note) }),
  'crm.appointment': z.object({
    title,
    start: time,
    minutes: z.int().min(15).max(480),
    clientId: id.nullable(),
    video: z.boolean(),
    reply: z.object({ ticketId: id, body }).nullable(),
  }),
  'crm.invoice': z.object({
    clientId: id,
    lines: invoiceLines(-1_000_000_000),
    dueDays: z.int().min(0).max(365).nullable(),
    notes,
    send: z.boolean(),
    message: trimmedText(0, 5000).nullable(),
  }),
  'crm.quote': z.object({
    clientId: id,
    lines: invoiceLines(0),
    validDays: z.int().min(1).max(365).nullable(),
    notes,
  }),
  'crm.client': z.object({ name: trimmedText(1, 160), kind: clientKind, fromTicketId: id.nullable() }),
  'board.from_meeting': z.object({ meetingId: id }),
  'board.make': z.object({
    title: trimmedText(1, limits.boardTitle),
    parts: z.array(boardPart).min(1).max(limits.boardParts),
  }),
  'file.send': z.object({
    file,
    to: z.discriminatedUnion('kind', [z.object({ kind: z.literal('original') }), customerOf, clientOf]),
    subject,
    body,
    mailboxId: id.nullable(),
  }),
  'file.reply': z.object({ file, ticketId: id, body, then }),
  'file.to_crm': z.object({ file, clientId: id }),
  'memory.save': z.object({ about: memoryAbout, memoryKind: z.enum(MEMORY_KINDS), text: memoryText }),
  'memory.sorted': z.object({ clientId: id, memoryId: id }),
  'crm.client_type': z.object({ clientId: id, type: clientType.nullable() }),
  'crm.contact': z
    .object({
      clientId: id,
      phone: trimmedText(1, limits.phone).nullable(),
      email: trimmedText(1, limits.email).nullable(),
    })
    .refine(({ phone, email }) => phone !== null || email !== null, inEnglish('a phone or an email')),
  'team.nickname': z.object({
    who: z.discriminatedUnion('kind', [
      z.object({ kind: z.literal('me') }),
      z.object({ kind: z.literal('teammate'), id }),
    ]),
    nickname: trimmedText(1, limits.nickname).nullable(),
  }),
};

export type ActionKind = keyof typeof actionRules;
/**
 * Object.keys gives plain strings, and z.discriminatedUnion wants a list with at least one entry.
 * The cast states both, which holds as long as the table has an entry.
 */
const ACTION_KINDS = Object.keys(actionRules) as [ActionKind, ...ActionKind[]];
/**
 * The shape after parsing, so texts are already trimmed.
 */
export type ActionPayload<Kind extends ActionKind> = z.output<(typeof actionRules)[Kind]>;

/** One of them, without the name that an answer gives it. */
export type Proposed<Kind extends ActionKind = ActionKind> = {
  /**
   * Builds one pair for each kind and then takes the union of them. That ties the payload to its
   * kind: checking kind === 'crm.note' narrows the payload to that of a note. Two separate unions
   * would let any kind go with any payload.
   */
  [Each in Kind]: { kind: Each; payload: ActionPayload<Each> };
}[Kind];

/**
 * The type of what the map in proposalRule builds for one kind. The cast there hides differences,
 * so a field added in one place must be added in the other by hand.
 */
type ProposalRule<Kind extends ActionKind> = z.ZodObject<{
  ref: typeof shortId;
  kind: z.ZodLiteral<Kind>;
  payload: (typeof actionRules)[Kind];
}>;
type ProposalRules = { [Kind in ActionKind]: ProposalRule<Kind> }[ActionKind];

/**
 * Mapping over the kinds loses which payload belongs to which kind, and the cast brings that back
 * for the types. When parsing, kind selects a single rule, so the failures are about that payload
 * alone, and an unknown kind is refused without trying the others.
 */
export const proposalRule = z.discriminatedUnion(
  'kind',
  ACTION_KINDS.map((kind) =>
    z.object({ ref: shortId, kind: z.literal(kind), payload: actionRules[kind] }),
  ) as unknown as [ProposalRules, ...ProposalRules[]],
);
export type AgentProposal = z.output<typeof proposalRule>;

/** What a person changes on a card before they press it. */
export const actionEditRule = z
  .object({
    body: body.optional(),
    subject: subject.optional(),
    title: title.optional(),
    at: time.optional(),
    dueOn: z
      .string()
      .regex(/^\d{4}-\d{2}-\d{2}$/)
      .nullable()
      .optional(),
    message: body.optional(),
    /** Those that are left as they are. */
    dropTicketIds: someTickets.optional(),
  })
  .refine(hasSomething, NOTHING_TO_CHANGE);
/**
 * A field that is left out stays as it was. For dueOn, null is a change in itself, so { dueOn:
 * null } is not empty.
 */
export type ActionEdit = z.output<typeof actionEditRule>;

/**
 * The limit equals that of the proposals in one answer, so all cards of an answer can be confirmed
 * together.
 */
export const confirmActionsRule = z.object({ ids: z.array(id).min(1).max(limits.proposals) });
