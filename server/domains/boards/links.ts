/** Notes that stand for tickets and tasks, here or in the CRM: whether those are done, and done or not at a press. */
import { setTimeout } from 'node:timers/promises';
import type { Member } from '#server/core/accounts.ts';
import { all, insert, sql, write } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { allTasks, markTask } from '#server/domains/crm/public/tasks.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { setTicketDone } from '#server/domains/tickets/public/done.ts';
import { reachableTasks, setTaskDone, tasksWithIds } from '#server/domains/work/public/own-tasks.ts';
import type { BoardLink } from '#shared/records/boards.ts';
import { boardLinkRule } from '#shared/rules/boards.ts';
import { visibleBoard } from './boards.ts';

/**
 * Ties notes on a board to tickets, tasks and CRM tasks, which lie in three tables. The union
 * gives them one shape, so that a single record lookup can find the note that somebody presses.
 * Reading goes table by table instead, because each kind learns in its own way what the member may
 * see and whether it is done. A press goes on to the domain that owns the ticket or task, and
 * nothing about being done is stored with the link. New links are written by linkNote, inside the
 * write of its caller.
 */
const links = sql`(select id, boardId, ticketId, null as taskId, null as crmTaskId from boardLinks
    union all select id, boardId, null, taskId, null from boardTaskLinks
    union all select id, boardId, null, null, crmTaskId from boardCrmTaskLinks)`;

/**
 * Each branch of the union fills the two columns that are not its own with null, so a row names
 * one kind of thing.
 */
type Linked = { ticketId: string | null; taskId: string | null; crmTaskId: string | null };

/** For whoever does not see the ticket or the task, the note is a note. What is in the CRM, the CRM decides. */
const linkedNote = recordOf<Linked>(
  links,
  (member, { board }) => sql`boardId = ${board}
      and (crmTaskId is not null
        or exists (select 1 from tickets where tickets.id = ticketId and ${visibleTickets(member)})
        or exists (select 1 from tasks where tasks.id = taskId and ${reachableTasks(member)}))`,
);

export const linkRoutes = [
  route('GET', '/boards/:board/links', { sees: { board: visibleBoard } }, async ({ member, board }) => ({
    links: [
      ...ticketLinks(member, board.id),
      ...taskLinks(member, board.id),
      ...(await crmTaskLinks(member, board.id)),
    ],
  })),
  route(
    'POST',
    '/boards/:board/links/:note',
    { can: 'everyone', sees: { board: visibleBoard, note: linkedNote }, body: boardLinkRule },
    async ({ member, note: { ticketId, taskId, crmTaskId }, body: { done } }) => {
      // This comes before the write because it has to be awaited, while the callback of the write
      // runs straight through. If the CRM refuses, nothing here has been touched. For such a note
      // the other two ids are null, and the write then does nothing.
      if (crmTaskId) await markTask(member, crmTaskId, done);
      write(() => {
        if (taskId) setTaskDone(member, taskId, done);
        if (!ticketId) return;
        // Finding the note only proved that the member sees the ticket. Working on it takes this
        // permission, the same one that ticketLinks reports as canTick.
        if (!member.permissions.includes('ticket.work')) throw forbidden();
        setTicketDone(member, ticketId, done);
      });
      return { done };
    },
  ),
];

/**
 * Tickets that the member does not see are left out by the query itself. SQLite answers the
 * comparison with 1 or 0, hence the number in the row type.
 */
function ticketLinks(member: Member, boardId: string): BoardLink[] {
  const rows = all<{ itemId: string; ticketId: string; done: number }>(
    sql`select boardLinks.id as itemId, ticketId, tickets.status = 'done' as done
        from boardLinks join tickets on tickets.id = ticketId
        where boardId = ${boardId} and ${visibleTickets(member)}`,
  );
  const canTick = member.permissions.includes('ticket.work');
  return rows.map(({ itemId, ticketId, done }) => ({
    itemId,
    kind: 'ticket',
    done: done === 1,
    canTick,
    url: `/app/tickets/${ticketId}`,
  }));
}

/**
 * Access is decided by tasksWithIds: a task that it does not return yields no link, and the page
 * gets nothing for that note.
 */
function taskLinks(member: Member, boardId: string): BoardLink[] {
  const rows = all<{ itemId: string; taskId: string }>(
    sql`select id as itemId, taskId from boardTaskLinks where boardId = ${boardId}`,
  );
  const ids = rows.map(({ taskId }) => taskId);
  const tasks = new Map(tasksWithIds(member, ids).map((task) => [task.id, task]));
  // Goes through the notes and not the tasks, so two notes that stand for the same task each get
  // their link.
  return rows.flatMap(({ itemId, taskId }): BoardLink[] => {
    const task = tasks.get(taskId);
    if (!task) return [];
    return [
      {
        itemId,
        kind: 'task',
        done: task.status === 'done',
        canTick: task.can.change,
        url: '/app/my-work',
      },
    ];
  });
}

/** The others are there already. */
const PATIENCE_MS = 2500;

/** Nothing for those who do not see them there, or where no answer comes. */
async function crmTaskLinks(member: Member, boardId: string): Promise<BoardLink[]> {
  const rows = all<{ itemId: string; crmTaskId: string }>(
    sql`select id as itemId, crmTaskId from boardCrmTaskLinks where boardId = ${boardId}`,
  );
  // Boards without such notes never wait for the CRM.
  if (rows.length === 0) return [];
  // A refusal means that this member has nothing to see there, so it becomes an empty list. Other
  // errors go on and fail the request.
  const reading = allTasks(member).catch((error: unknown) => {
    if (error instanceof Refusal) return [];
    throw error;
  });
  // Whichever settles first counts. If the CRM needs 3 seconds, the timer wins after 2.5 with an
  // empty list, and the tickets and tasks are sent without the CRM's. The reading is not
  // cancelled, its late result is just ignored. With ref set to false the timer does not keep the
  // process running.
  const known = await Promise.race([reading, setTimeout(PATIENCE_MS, [], { ref: false })]);
  const tasks = new Map(known.map((task) => [task.id, task]));
  return rows.flatMap(({ itemId, crmTaskId }): BoardLink[] => {
    const task = tasks.get(crmTaskId);
    // canTick is true for whatever the CRM lists; whether a press is accepted shows only when
    // markTask is called.
    return task ? [{ itemId, kind: 'task', done: task.done, canTick: true, url: task.url }] : [];
  });
}

/**
 * The key decides the table and is also written as the column, so its name has to match the column
 * of that table.
 */
type Meant = { ticketId: string } | { taskId: string } | { crmTaskId: string };

/** Part of a write: from now on the note stands for it. */
export const linkNote = (boardId: string, id: string, meant: Meant): void =>
  insert('ticketId' in meant ? 'boardLinks' : 'taskId' in meant ? 'boardTaskLinks' : 'boardCrmTaskLinks', {
    boardId,
    id,
    ...meant,
  });
