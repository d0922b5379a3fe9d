/** Notes that stand for tickets and tasks: whether those are done, and done or not at a press. */
import type { Member } from '#server/core/accounts.ts';
import { all, insert, sql, write } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { forbidden } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { setTicketDone } from '#server/domains/tickets/public/done.ts';
import { reachableTasks, setTaskDone, tasksWithIds } from '#server/domains/work/public/own-tasks.ts';
import type { BoardLink } from '#shared/records/boards.ts';
import { boardLinkRule } from '#shared/rules/boards.ts';
import { visibleBoard } from './boards.ts';

const links = sql`(select id, boardId, ticketId, null as taskId from boardLinks
    union all select id, boardId, null, taskId from boardTaskLinks)`;

/** For whoever does not see the ticket or the task, the note is a note. */
const linkedNote = recordOf<{ ticketId: string | null; taskId: string | null }>(
  links,
  (member, { board }) => sql`boardId = ${board}
      and (exists (select 1 from tickets where tickets.id = ticketId and ${visibleTickets(member)})
        or exists (select 1 from tasks where tasks.id = taskId and ${reachableTasks(member)}))`,
);

export const linkRoutes = [
  route('GET', '/boards/:board/links', { sees: { board: visibleBoard } }, ({ member, board }) => ({
    links: [...ticketLinks(member, board.id), ...taskLinks(member, board.id)],
  })),
  route(
    'POST',
    '/boards/:board/links/:note',
    { can: 'everyone', sees: { board: visibleBoard, note: linkedNote }, body: boardLinkRule },
    ({ member, note: { ticketId, taskId }, body: { done } }) => {
      write(() => {
        if (taskId) setTaskDone(member, taskId, done);
        if (!ticketId) return;
        if (!member.permissions.includes('ticket.work')) throw forbidden();
        setTicketDone(member, ticketId, done);
      });
      return { done };
    },
  ),
];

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

function taskLinks(member: Member, boardId: string): BoardLink[] {
  const rows = all<{ itemId: string; taskId: string }>(
    sql`select id as itemId, taskId from boardTaskLinks where boardId = ${boardId}`,
  );
  const ids = rows.map(({ taskId }) => taskId);
  const tasks = new Map(tasksWithIds(member, ids).map((task) => [task.id, task]));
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

type Meant = { ticketId: string } | { taskId: string };

/** Part of a write: from now on the note stands for it. */
export const linkNote = (boardId: string, id: string, meant: Meant): void =>
  insert('ticketId' in meant ? 'boardLinks' : 'boardTaskLinks', { boardId, id, ...meant });
