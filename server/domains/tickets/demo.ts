import { randomUUID } from 'node:crypto';
import { insert } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH, minutesAgo, workday } from '#server/core/demo.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';

type Ticket = [number: number, subject: string, at: string, assignee: string | null, priority?: Priority];

/** What waits for an answer at the demo company. */
export function writeDemoTickets(): void {
  const { organizationId, idOf } = demoTeam(MARLOW_FINCH);
  const tickets: readonly Ticket[] = [
    [1042, 'No hot water since this morning', minutesAgo(75), 'Priya', 'urgent'],
    [1040, 'Radiators in classroom 4', minutesAgo(100), 'Priya'],
    [1039, 'Quote for the bathroom refit', minutesAgo(110), 'Nora'],
    [1037, 'Leak under the coffee machine', minutesAgo(125), 'Priya', 'high'],
    [1035, 'Annual boiler service', minutesAgo(180), 'Priya'],
    [1034, 'Do you cover Eastbridge?', workday(1, '15:20'), null],
    [1031, 'Invoice 2207: wrong address', workday(1, '10:05'), 'Ella'],
    [1028, 'Underfloor heating upstairs', workday(2, '14:40'), 'Nora'],
    [1024, 'Water pressure drops in the evening', workday(3, '19:10'), null],
  ];
  for (const [number, subject, createdAt, assignee, priority = 'normal'] of tickets) {
    insert('tickets', {
      id: randomUUID(),
      organizationId,
      number,
      subject,
      priority,
      assigneeId: assignee && idOf(assignee),
      createdAt,
      changedAt: createdAt,
      lastMessageAt: createdAt,
    });
  }
}
