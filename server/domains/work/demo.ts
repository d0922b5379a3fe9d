/** What the demo company's Monday meeting left to do. */
import { randomUUID } from 'node:crypto';
import { get, sql } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH, minutesAgo, workday } from '#server/core/demo.ts';
import { draftMeetingTasks, postMeetingTasks } from './public/meeting-tasks.ts';

/**
 * Everything is written under a fresh meeting id, so the drafts opened at the end are just the
 * four made here.
 */
export function writeDemoTasks(): void {
  const { organizationId, idOf } = demoTeam(MARLOW_FINCH);
  const channel = get<{ id: string }>(
    sql`select id from conversations where organizationId = ${organizationId} and name = 'front-desk'`,
  );
  if (!channel) throw new Error('The demo company has no front desk.');
  const meeting = { id: randomUUID(), organizationId, hostId: idOf('Nora'), at: workday(1, '08:30') };
  // A negative count asks for a moment ahead: inDays(2) passes -2880 minutes, and the first ten
  // characters of the result are its date, the form that dueOn has.
  const inDays = (days: number) => minutesAgo(-days * 24 * 60).slice(0, 10);
  // Drafts have to come before the posting, which opens only rows of this meeting that are still
  // drafts. The last task has no assignee, so colleagues who read the channel can take it.
  draftMeetingTasks(meeting, [
    {
      title: 'Plan the visits at Oakfield School',
      assigneeId: idOf('Priya'),
      steps: [
        { text: 'Ask the caretaker for the holiday dates', done: true },
        { text: 'Block two days for Jonas and Leo', dueOn: inDays(2) },
        { text: 'Send the school its plan', dueOn: inDays(5) },
      ],
    },
    { title: 'Order four expansion vessels, 12 litres', assigneeId: idOf('Tomas') },
    { title: 'Write the quote for Mrs Ashworth’s new boiler', assigneeId: idOf('Nora') },
    { title: 'Find somebody who cleans van 2' },
  ]);
  postMeetingTasks(meeting, channel.id, minutesAgo(58));
}
