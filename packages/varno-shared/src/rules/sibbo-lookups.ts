/** What Sibbo can look up before it answers. Nothing here changes anything. */
import { z } from 'zod';
import { CLIENT_KINDS } from '../vocabulary/crm.ts';
import {
  CALENDAR_SOURCES,
  CLIENT_TYPES,
  LOOKUP_VIEWS,
  sibboAgentLimits as limits,
  lookupRefusals,
  MEMORY_KINDS,
} from '../vocabulary/sibbo.ts';
import { PRIORITIES, TICKET_STATUSES } from '../vocabulary/tickets.ts';
import { id, time, trimmedText } from './form.ts';
import { calendarDay, count, timeZoneName } from './sibbo-talk.ts';

/** By which the records of one question name each other. */
export const shortId = z.string().regex(/^[a-z0-9]{1,12}$/);
/**
 * Whole minor units, and negative amounts are allowed. The bound is a thousand times the highest
 * unit price of an invoice line.
 */
const money = z.int().min(-1_000_000_000_000).max(1_000_000_000_000);
/**
 * Checks the form only: three capital letters, so "eur" is refused.
 */
const currency = z.string().regex(/^[A-Z]{3}$/);
/**
 * Whole days and never below zero, so an invoice that is not late yet cannot be given as a
 * negative daysLate.
 */
const days = z.int().min(0).max(100_000);
/**
 * Starts at 1, so 0 cannot stand for "no ticket". Where there may be none, the field is nullable
 * instead.
 */
const ticketNumber = z.int().min(1).max(2_000_000_000);
/**
 * May be empty, so whoever shows it has to cope with a person without a first name.
 */
const firstName = trimmedText(0, 80);
/**
 * Also used by the action that creates a client, so what can be read about a client and what can
 * be proposed share the same values.
 */
export const clientKind = z.enum(CLIENT_KINDS);
/**
 * Used in the result of a client look-up and in the action that sets the type. Both allow null,
 * for a client without one.
 */
export const clientType = z.enum(CLIENT_TYPES);
/**
 * Travels with a file id from a search hit into the file actions. A place added here is accepted
 * there at once.
 */
export const filePlace = z.enum(['email', 'chat', 'crm']);
/**
 * Both a filter in the arguments of a file search, where it may be null, and a fixed property of
 * each hit, where it may not.
 */
const fileSort = z.enum(['pdf', 'picture', 'document', 'sheet', 'slides', 'text', 'sound', 'video', 'other']);
/**
 * Can be null in a hit too, so a file need not have a direction.
 */
const fileWay = z.enum(['sent', 'received']);

/**
 * An id with the name to show for it. The client look-up extends it with how well a match fits, so
 * a field added here turns up in those matches as well.
 */
const namedRef = z.object({ id, name: trimmedText(0, 160) });
export type NamedRef = z.output<typeof namedRef>;

/**
 * Shared by the ticket search and the reading of one ticket, so a new required field must be
 * filled by both. customer and client are null independently of each other: a ticket can have a
 * customer's name and no client.
 */
const ticketBrief = z.object({
  id,
  number: ticketNumber,
  subject: trimmedText(0, 300),
  status: z.enum(TICKET_STATUSES),
  priority: z.enum(PRIORITIES),
  assignee: z.object({ id, firstName }).nullable(),
  category: namedRef.nullable(),
  customer: trimmedText(0, 80).nullable(),
  client: namedRef.nullable(),
  waitingDays: days,
  hasDraft: z.boolean(),
  preview: trimmedText(0, limits.preview),
});
export type TicketBrief = z.output<typeof ticketBrief>;

/**
 * Part of a client's look-up result, where the whole list is optional. A missing list and an empty
 * one are therefore both valid and have to be handled.
 */
const clientMemory = z.object({
  id,
  kind: z.enum(MEMORY_KINDS),
  text: trimmedText(0, limits.memoryText),
  on: calendarDay,
  open: z.boolean(),
  pinned: z.boolean(),
  noticed: z.boolean(),
});

/**
 * For look-ups that ask for nothing. The args must still be an object, and unknown keys in it are
 * dropped rather than refused.
 */
const nothing = z.object({});
/**
 * Null and an empty text both pass, so code that reads it has to expect either. searchWords is the
 * stricter one.
 */
const words = trimmedText(0, 120).nullable();
/**
 * Nullable but not optional: the key must be sent even when no client is meant. Look-ups that
 * leave it out are refused.
 */
const clientId = id.nullable();
/**
 * Needs a character that survives trimming, so a search of meetings or files with just spaces is
 * refused.
 */
const searchWords = trimmedText(1, 200);
/**
 * Used in arguments and in results. Each day is checked on its own; the order of from and to is
 * not compared here.
 */
const dayOrNull = calendarDay.nullable();

/** What each look-up is asked. */
const lookupArgRules = {
  'tickets.search': z.object({
    view: z.enum(LOOKUP_VIEWS),
    words,
    clientId,
    limit: z.int().min(1).max(limits.rows),
  }),
  'ticket.read': z.object({ ticketId: id }),
  'inbox.overview': nothing,
  my_day: nothing,
  'calendar.free': z.object({
    from: calendarDay,
    to: calendarDay,
    minutes: z.int().min(15).max(240),
    with: z.array(id).min(1).max(limits.calendarWith).optional(),
  }),
  'crm.client': z.object({ clientId, words }),
  'crm.money': z.object({ clientId }),
  'crm.tasks': z.object({ scope: z.enum(['mine_open', 'mine_today', 'client']), clientId }),
  'meetings.search': z.object({
    words: searchWords,
    from: dayOrNull,
    to: dayOrNull,
    limit: z.int().min(1).max(10),
  }),
  'promises.open': z.object({ who: z.enum(['me', 'anyone']), clientId, limit: z.int().min(1).max(20) }),
  'files.search': z.object({
    words: searchWords,
    from: dayOrNull,
    to: dayOrNull,
    place: filePlace.nullable(),
    sort: fileSort.nullable(),
    way: fileWay.nullable(),
    clientId,
    limit: z.int().min(1).max(10),
    /** This one alone, whatever the words say. */
    fileId: id.optional(),
  }),
  'calendar.events': z.object({ from: calendarDay, to: calendarDay }),
};

/** What each look-up finds. */
const lookupResultRules = {
  'tickets.search': z.object({ tickets: z.array(ticketBrief).max(limits.rows), more: z.boolean() }),
  'ticket.read': z.object({
    ticket: ticketBrief,
    messages: z
      .array(
        z.object({
          from: z.enum(['customer', 'team', 'note']),
          who: trimmedText(0, 80).nullable(),
          at: time,
          text: trimmedText(0, limits.messageText),
        }),
      )
      .max(limits.messages),
    draft: trimmedText(0, limits.body).nullable(),
    reminders: z.array(z.object({ at: time })).max(10),
  }),
  'inbox.overview': z.object({
    counts: z.object({
      needsReply: count,
      mine: count,
      unassigned: count,
      waiting: count,
      drafts: count,
      newSinceYesterday: count,
    }),
    people: z
      .array(
        z.object({
          id,
          firstName,
          me: z.boolean(),
          /** What they usually take care of. */
          handles: trimmedText(0, limits.handles).nullable().optional(),
          openTickets: count.optional(),
          recentCategories: z.array(trimmedText(0, 80)).max(limits.recentCategories).optional(),
        }),
      )
      .max(limits.team),
    categories: z.array(namedRef).max(50),
    mailboxes: z.array(namedRef).max(50),
  }),
  my_day: z.object({
    items: z
      .array(
        z.object({
          kind: z.enum(['reply', 'sort', 'reminder', 'task', 'appointment', 'overdue']),
          ticketId: id.nullable(),
          number: ticketNumber.nullable(),
          subject: trimmedText(0, 300).nullable(),
          waitingDays: days.nullable(),
          count: count.nullable(),
          client: namedRef.nullable(),
          title: trimmedText(0, limits.title).nullable(),
          at: time.nullable(),
          dueOn: dayOrNull,
          amountMinor: money.nullable(),
          currency: currency.nullable(),
        }),
      )
      .max(8),
  }),
  'calendar.free': z.object({
    timeZone: timeZoneName,
    slots: z.array(z.object({ start: time, end: time })).max(12),
    hours: z.enum(['yours', 'vavado', 'usual']).optional(),
    people: z
      .array(z.object({ id, firstName, me: z.boolean(), calendar: z.boolean() }))
      .max(5)
      .optional(),
  }),
  'calendar.events': z.object({
    timeZone: timeZoneName,
    calendars: z.array(z.enum(CALENDAR_SOURCES)).max(5),
    events: z
      .array(
        z.object({
          start: time,
          end: time,
          allDay: z.boolean(),
          title: trimmedText(0, limits.title),
          where: trimmedText(0, limits.eventWhere).nullable(),
          from: z.enum(CALENDAR_SOURCES),
          client: namedRef.nullable(),
        }),
      )
      .max(limits.events),
    /** How many were left out. */
    more: count,
  }),
  'crm.client': z.object({
    matches: z.array(namedRef.extend({ match: z.enum(['exact', 'close']).optional() })).max(5),
    client: z
      .object({
        id,
        name: trimmedText(0, 160),
        kind: clientKind,
        status: z.enum(['prospect', 'active', 'inactive']),
        since: calendarDay,
        lastContactDays: days.nullable(),
        openTickets: count,
        openTasks: count,
        lookedAfterBy: trimmedText(0, 80).nullable(),
        nextAppointment: z.object({ title: trimmedText(0, limits.title), at: time }).nullable(),
        notes: z.array(z.object({ on: calendarDay, text: trimmedText(0, 500) })).max(3),
        type: clientType.nullable().optional(),
        memories: z.array(clientMemory).max(limits.memories).optional(),
      })
      .nullable(),
  }),
  'crm.money': z.object({
    currency,
    outstandingMinor: money,
    overdueMinor: money,
    overdueCount: count,
    invoices: z
      .array(
        z.object({
          id,
          number: trimmedText(0, 40),
          client: namedRef,
          totalMinor: money,
          owingMinor: money,
          dueOn: calendarDay,
          daysLate: days,
          reminders: count,
        }),
      )
      .max(20),
  }),
  'crm.tasks': z.object({
    tasks: z
      .array(
        z.object({
          id,
          title: trimmedText(0, limits.title),
          dueOn: dayOrNull,
          client: namedRef.nullable(),
          done: z.boolean(),
        }),
      )
      .max(30),
  }),
  'meetings.search': z.object({
    hits: z
      .array(
        z.object({
          meetingId: id,
          title: trimmedText(0, limits.title),
          on: calendarDay,
          part: z.enum(['summary', 'note', 'line']),
          seq: z.int().min(0).max(10_000_000).nullable(),
          minute: z
            .string()
            .regex(/^\d{2}:\d{2}$/)
            .nullable(),
          who: trimmedText(0, 80).nullable(),
          text: trimmedText(0, 600),
        }),
      )
      .max(10),
  }),
  'promises.open': z.object({
    promises: z
      .array(
        z.object({
          id,
          meetingId: id,
          on: calendarDay,
          text: trimmedText(0, 400),
          owner: trimmedText(0, 80).nullable(),
          dueOn: dayOrNull,
          state: z.enum(['open', 'kept', 'late']),
          client: namedRef.nullable(),
        }),
      )
      .max(20),
  }),
  'files.search': z.object({
    hits: z
      .array(
        z.object({
          fileId: id,
          place: filePlace,
          name: trimmedText(0, limits.fileName),
          sort: fileSort,
          on: calendarDay,
          way: fileWay.nullable(),
          who: trimmedText(0, 80).nullable(),
          where: trimmedText(0, 160).nullable(),
          client: namedRef.nullable(),
          ticketId: id.nullable(),
          matched: z.enum(['name', 'inside', 'both']),
          fromPicture: z.boolean(),
          line: trimmedText(0, limits.fileLine).nullable(),
        }),
      )
      .max(10),
    more: z.boolean(),
    /** Files that nobody has read yet. */
    unread: count,
  }),
};

/**
 * Taken from the table of arguments, which decides what tools there are. LookupData looks up the
 * same names in the table of results, so a tool without a result rule does not type-check. A
 * result rule without arguments would just never be used.
 */
export type LookupTool = keyof typeof lookupArgRules;
/**
 * The cast gives back the exact names that Object.keys loses, and states that there is at least
 * one, as z.discriminatedUnion requires.
 */
const LOOKUP_TOOLS = Object.keys(lookupArgRules) as [LookupTool, ...LookupTool[]];
/**
 * Optional arguments can be missing altogether, such as with in 'calendar.free'. Code may test for
 * the key, as the version check in sibbo-engine.ts does.
 */
export type LookupArgs<Tool extends LookupTool> = z.output<(typeof lookupArgRules)[Tool]>;
/**
 * Just the data of a look-up that worked. The wrapper that can hold a refusal instead comes from
 * resultRule.
 */
export type LookupData<Tool extends LookupTool> = z.output<(typeof lookupResultRules)[Tool]>;

/**
 * ok decides which half applies: true needs the data, false needs a refusal from the fixed list.
 * Data sent along with a refusal is dropped in parsing, so a result never holds both.
 */
const resultRule = <Data>(data: z.ZodType<Data>) =>
  z.discriminatedUnion('ok', [
    z.object({ ok: z.literal(true), data }),
    z.object({ ok: z.literal(false), refusal: z.enum(lookupRefusals) }),
  ]);

/**
 * The type of one entry that lookupRule builds in its map. The cast there skips the comparison, so
 * the two have to be changed together.
 */
type LookupRule<Tool extends LookupTool> = z.ZodObject<{
  /**
   * Chosen within one question, not a database id. The sources and cards of an answer refer to a
   * look-up by such a short id.
   */
  id: typeof shortId;
  /**
   * The literal lets a check of tool narrow args to those of that tool.
   */
  tool: z.ZodLiteral<Tool>;
  args: (typeof lookupArgRules)[Tool];
}>;
/**
 * The counterpart for lookupDoneRule: the same three fields and the result. Here too the cast
 * hides a difference between this type and the objects in the map.
 */
type DoneRule<Tool extends LookupTool> = z.ZodObject<{
  id: typeof shortId;
  tool: z.ZodLiteral<Tool>;
  args: (typeof lookupArgRules)[Tool];
  /**
   * Asks for what resultRule returns when given the data of this tool, so the wrapper is described
   * in one place and a change to it carries over.
   */
  result: ReturnType<typeof resultRule<LookupData<Tool>>>;
}>;
/**
 * Turns a map from tool to rule into the non-empty list type that z.discriminatedUnion takes. With
 * two tools whose rules are A and B it gives [A | B, ...(A | B)[]]. The constraint requires an
 * entry for each tool, so none can be forgotten in the map.
 */
type EachTool<Rules extends { [Tool in LookupTool]: unknown }> = [Rules[LookupTool], ...Rules[LookupTool][]];

/** One look-up, as the AI engine asks for it. */
export const lookupRule = z.discriminatedUnion(
  'tool',
  LOOKUP_TOOLS.map((tool) =>
    z.object({ id: shortId, tool: z.literal(tool), args: lookupArgRules[tool] }),
  ) as unknown as EachTool<{ [Tool in LookupTool]: LookupRule<Tool> }>,
);
/**
 * A union over the tools. Once tool is compared with 'calendar.free', args is known to be that
 * tool's, which lets the version check in sibbo-engine.ts ask whether with is in it.
 */
export type AgentLookup = z.output<typeof lookupRule>;

/** The same with what it found. */
export const lookupDoneRule = z.discriminatedUnion(
  'tool',
  LOOKUP_TOOLS.map((tool) =>
    z.object({
      id: shortId,
      tool: z.literal(tool),
      args: lookupArgRules[tool],
      result: resultRule<unknown>(lookupResultRules[tool]),
    }),
  ) as unknown as EachTool<{ [Tool in LookupTool]: DoneRule<Tool> }>,
);
/**
 * Check tool first and then result.ok to reach typed data. The map builds the result rule with
 * unknown, so these types come from DoneRule through the cast, while the checking at run time is
 * still done by the tool's own entry in lookupResultRules.
 */
export type AgentLookupDone = z.output<typeof lookupDoneRule>;
