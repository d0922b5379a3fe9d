/**
 * Boards that Sibbo lays out from a chat: a column for each part. They are drafts of the person who asked, and a note on them stands
 * for its ticket or task.
 */
import type { Member } from '#server/core/accounts.ts';
import { sibboAction } from '#server/core/assistant.ts';
import { anyOf, sql } from '#server/core/database.ts';
import { clockTimeAt } from '#server/core/days.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { eventsOn, type KnownEvent } from '#server/domains/calendar/public/all-events.ts';
import { linkOf } from '#server/domains/crm/public/link.ts';
import { tasksOf } from '#server/domains/crm/public/tasks.ts';
import { timezoneOf, todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import { findTickets } from '#server/domains/tickets/public/found-tickets.ts';
import { ticketLookups } from '#server/domains/tickets/public/sibbo-lookups.ts';
import { openTasks } from '#server/domains/work/public/own-tasks.ts';
import type { ActionCards } from '#shared/records/sibbo.ts';
import type { CrmTask } from '#shared/rules/crm-work.ts';
import type { ActionPayload } from '#shared/rules/sibbo-actions.ts';
import { type NoteColour, SAMPLE_BOARD_TITLE, worldHeight, worldWidth } from '#shared/vocabulary/boards.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { needLumra } from './coming.ts';
import { linkNote } from './links.ts';
import { refuseAboveLimit } from './new-board.ts';
import { newItem } from './public/busy-wall.ts';
import { columnsOfNotes } from './public/columns.ts';
import { makeBoard } from './public/make-board.ts';

type Part = ActionPayload<'board.make'>['parts'][number];
type ShownPart = ActionCards['board.make']['parts'][number];
/**
 * `stands` is what `linkNote` takes as its third argument. A note without it is plain text that
 * cannot be ticked off.
 */
type Note = { text: string; stands?: Parameters<typeof linkNote>[2] };
/** What a part shows of other servers; null where those do not answer. */
type Elsewhere = { events?: KnownEvent[] | null; crmTasks?: CrmTask[] | null };
type Seen = { sample: boolean };

/**
 * Lists are missing because they always show the heading they came with.
 */
const HEADINGS = { calendar: 'Calendar', tasks: 'Tasks', tickets: 'Tickets' } as const;
/**
 * Typed over all kinds, so a new kind of part does not compile until it has a colour.
 */
const COLOURS: Record<Part['kind'], NoteColour> = {
  calendar: 'blue',
  tasks: 'yellow',
  tickets: 'orange',
  list: 'green',
};
const EDGE = 100;
/**
 * The title's box begins at 80 and is 140 high, so it ends at 220 and leaves 40 free above the
 * columns.
 */
const TOP = 260;
const LARGEST_NOTE = 900;

/**
 * Works in three steps: `propose` makes the card, `fetch` waits for other servers, and `carryOut`
 * makes the board without waiting for anything. What needs an `await` therefore belongs in
 * `fetch`.
 */
export const makingBoard = sibboAction('board.make', {
  propose: (member, { title, parts }, { earlier }: { earlier?: Seen | undefined }) => {
    needLumra(member.organizationId);
    return {
      card: { title, parts: parts.map((part) => shown(member, part)) },
      // In other words it is as made up as before.
      seen: earlier ?? { sample: title.startsWith(SAMPLE_BOARD_TITLE) },
    };
  },
  // Whoever does not answer is named on the board.
  fetch: (member, { payload: { parts } }) =>
    Promise.all(
      parts.map(async (part): Promise<Elsewhere> => {
        if (part.kind === 'calendar') return { events: await eventsOf(member, part.day) };
        // Parts that need nothing from elsewhere still give an empty object, as `carryOut` finds
        // the answers by the part's place.
        return part.kind === 'tasks' ? { crmTasks: await crmTasksOf(member) } : {};
      }),
    ),
  carryOut: (member, { payload: { title, parts }, card, seen }, elsewhere: Elsewhere[]) => {
    const { organizationId, membershipId } = member;
    needLumra(organizationId);
    // Checked on confirming, not on proposing: other boards may have been opened while the card
    // waited.
    refuseAboveLimit(organizationId);
    // The label comes from the card, where missing headings are already filled in. The notes are
    // read now, so they may differ from what was there when the card was made.
    const columns = parts.map((part, place) => ({
      label: card.parts[place]?.heading ?? '',
      colour: COLOURS[part.kind],
      notes: orNothing(notesOf(member, part, elsewhere[place] ?? {})),
    }));
    // Filled while `makeBoard` calls `items`, as the notes have no ids before that, and read only
    // after it has returned.
    const links: [noteId: string, stands: NonNullable<Note['stands']>][] = [];
    const boardId = makeBoard({
      organizationId,
      hostId: membershipId,
      draftOf: membershipId,
      fromChat: true,
      sample: seen.sample,
      title,
      format: 'blank',
      pages: [
        {
          title: '',
          items: (place) => {
            const texts = columns.map((column) => ({
              ...column,
              notes: column.notes.map(({ text }) => text),
            }));
            const room = { x: EDGE, y: TOP, w: worldWidth - 2 * EDGE, h: worldHeight - TOP - EDGE };
            const { frames, notes } = columnsOfNotes(place, texts, room, LARGEST_NOTE);
            // `at` and `row` fit only because `orNothing` gives each column at least one note.
            // `columnsOfNotes` drops empty columns: of calendar, empty tasks and tickets, the
            // tickets would come back at 1 and be looked up among the tasks.
            notes.forEach((column, at) =>
              column.forEach(({ id }, row) => {
                const stands = columns[at]?.notes[row]?.stands;
                if (stands) links.push([id, stands]);
              }),
            );
            const heading = { text: title, size: 48, colour: '#111111' } as const;
            return [newItem(place, 'text', [EDGE, 80, 3600, 140], 1, heading), ...frames, ...notes.flat()];
          },
        },
      ],
    });
    // Waits until the board and its items are stored, since a link refers to both.
    for (const [noteId, stands] of links) linkNote(boardId, noteId, stands);
    return { result: { boardId } };
  },
});

/** An empty column would be missing, and nobody would know why. */
const orNothing = (notes: readonly Note[]): readonly Note[] => (notes.length > 0 ? notes : [{ text: '–' }]);

function shown(member: Member, part: Part): ShownPart {
  if (part.kind === 'list') return part;
  const heading = part.heading || HEADINGS[part.kind];
  if (part.kind === 'calendar') return { kind: 'calendar', heading, day: part.day ?? null };
  if (part.kind === 'tasks') return { kind: 'tasks', heading };
  const { ticketIds, words } = part;
  // Null when no tickets were named, as the search runs only once the board is made. Of three
  // named tickets with one deleted it is 2; at 0 there is nothing to propose.
  const count = ticketIds && withIds(member, ticketIds).length;
  if (count === 0) throw notFound('These tickets are not here any more.');
  return { kind: 'tickets', heading, count, words };
}

/**
 * Serves both the card's count and the board's notes, so the two go by the same condition.
 */
const withIds = (member: Member, ids: readonly string[]) =>
  findTickets(member, sql`tickets.id in ${anyOf(ids)} and deletedAt is null`, limits.ticketIds);

/**
 * A missing answer is read as null, the same as a server that did not reply.
 */
function notesOf(member: Member, part: Part, { events = null, crmTasks = null }: Elsewhere): Note[] {
  if (part.kind === 'list') return part.items.map((text) => ({ text }));
  if (part.kind === 'tasks') return taskNotes(member, crmTasks);
  if (part.kind === 'tickets') {
    return ticketsFor(member, part).map(({ id, number, subject, customer }) => ({
      text: inLines(`#${number} ${subject}`, customer),
      stands: { ticketId: id },
    }));
  }
  // Null differs from an empty list: a day without events gets the dash from `orNothing`, while a
  // calendar that gave no answer is named as such.
  if (events === null) return [{ text: 'Your calendar could not be read.' }];
  const timeZone = timezoneOf(member.organizationId);
  return events.slice(0, limits.boardItems).map(({ start, allDay, title, client }) => {
    const time = allDay ? '' : `${clockTimeAt(start, timeZone).slice(11)} `;
    return { text: inLines(time + title, client?.name) };
  });
}

/** Tasks are here and in the CRM. Where there are too many, each side has half of the notes. */
function taskNotes(member: Member, inCrm: readonly CrmTask[] | null): Note[] {
  const own = openTasks(member, limits.boardItems).map(
    ({ id, title, client }): Note => ({ text: inLines(title, client?.name), stands: { taskId: id } }),
  );
  // The sentence takes the place of the CRM's tasks as a single note, and stands for no task.
  const others = inCrm?.map(
    ({ id, title, client }): Note => ({ text: inLines(title, client?.name), stands: { crmTaskId: id } }),
  ) ?? [{ text: 'Your tasks in Halvo CRM could not be read.' }];
  // With a limit of 40, 30 own and 30 in the CRM give room for 20 own, then 20 others. With only 5
  // in the CRM the room is 35, so all 30 own ones stay.
  const room = Math.max(limits.boardItems / 2, limits.boardItems - others.length);
  return [...own.slice(0, room), ...others].slice(0, limits.boardItems);
}

/**
 * Leaves out null and empty lines, so a ticket without a customer does not end in a line break.
 */
const inLines = (...lines: (string | null | undefined)[]): string => lines.filter(Boolean).join('\n');

type FoundTicket = { id: string; number: number; subject: string; customer: string | null };

function ticketsFor(
  member: Member,
  { view, words, ticketIds }: Extract<Part, { kind: 'tickets' }>,
): FoundTicket[] {
  // Named tickets win over view and words, which are then not looked at.
  if (ticketIds) {
    return withIds(member, ticketIds).map(({ id, number, subject, customer }) => ({
      id,
      number,
      subject,
      customer: customer?.name || customer?.email || null,
    }));
  }
  const search = { view, words: words || null, clientId: null, limit: limits.boardItems };
  const found = ticketLookups['tickets.search']?.(member, search, timezoneOf(member.organizationId));
  return found && 'tickets' in found ? found.tickets : [];
}

/**
 * Without a day it is today in the organization. Only a refusal becomes null; other errors go on
 * to the caller, and then no board is made.
 */
async function eventsOf(member: Member, day: string | null | undefined): Promise<KnownEvent[] | null> {
  const { organizationId } = member;
  const on = day ?? todayOf(organizationId);
  try {
    const { events } = await eventsOn(member, { from: on, to: on, timeZone: timezoneOf(organizationId) });
    return events;
  } catch (error) {
    if (error instanceof Refusal) return null;
    throw error;
  }
}

/** None where the person does not work there. */
async function crmTasksOf(member: Member): Promise<CrmTask[] | null> {
  // An empty list and not null, or people without a linked CRM would read on their board that it
  // could not be read.
  if (!linkOf(member.organizationId)) return [];
  try {
    return await tasksOf(member, { scope: 'mine_open' });
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    // Whoever has no access there simply has no tasks in the CRM. Any other refusal gives null,
    // which puts the sentence about it on the board.
    return error.code === 'not_member' || error.code === 'not_allowed' ? [] : null;
  }
}
