/*
 * Lists the tasks the server knows, followed by those from the `unansweredTasks` store of this
 * membership, and opens a form for adding another. `adding` steers form and button: it decides
 * whether the form is open and which of the two takes the focus. An unanswered task can go back
 * into the form, which opens with its words. Guests see none of this.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import type { Task } from '#shared/records/tasks.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useIsGuest, useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useMyTasks } from '../public/queries.ts';
import { TaskRow } from '../public/task-row.tsx';
import rows from '../rows/rows.module.css';
import style from './my-tasks.module.css';
import { TaskAddForm } from './task-add-form.tsx';
import { UnansweredTask } from './unanswered-task.tsx';
import { isTaskBegun, unansweredTasks, writeAgain } from './unsent-task.ts';

/** What the person has to do, and where they note what else there is. */
export function MyTasksSection() {
  const membershipId = useMe().me.membership?.id ?? '';
  // Comes from a store, not from the query, so these tasks show even when the list could not be
  // fetched.
  const unanswered = useStore(unansweredTasks(membershipId)).tasks;
  const { data, error, isPending } = useMyTasks();
  const isGuest = useIsGuest();
  // Whoever left in the middle of a task goes on with it.
  const [adding, setAdding] = useState<'no' | 'yes' | 'left' | 'done'>(() =>
    isTaskBegun(membershipId) ? 'left' : 'no',
  );
  // Stands below all the hooks, since React needs the same hooks in the same order at every
  // render.
  if (isGuest || isPending) return null;
  // Without an answer the list is empty, but that is not taken for having no tasks: the note about
  // no open tasks also waits for `data`. The error in turn shows only without `data`, so a failed
  // refresh leaves the earlier list in place.
  const tasks = data?.data ?? [];
  // Both mean an open form. They differ in the focus: “yes” follows a press and moves it into the
  // form, while “left” is found at the first render and must not pull it away from wherever the
  // person is.
  const isOpen = adding === 'yes' || adding === 'left';
  return (
    <section aria-label={translate('My tasks')} className={panel.panel}>
      <header className={classes(panel.head, rows.head)}>
        <h2>{translate('My tasks')}</h2>
        {!isOpen && (
          <Button
            variant="ghost"
            size="sm"
            icon={<Plus />}
            // oxlint-disable-next-line jsx-a11y/no-autofocus -- the form that had it is gone, and one task seldom comes alone
            autoFocus={adding === 'done'}
            onClick={() => setAdding('yes')}
          >
            {translate('Add a task')}
          </Button>
        )}
      </header>
      {error && !data && (
        <div className={style.notice}>
          <Notice kind="error">{errorText(error)}</Notice>
        </div>
      )}
      {isOpen && (
        <TaskAddForm
          hasClients={data?.crm ?? false}
          takesFocus={adding === 'yes'}
          onDone={() => setAdding('done')}
        />
      )}
      {tasks.length + unanswered.length > 0 && (
        <ul aria-label={translate('My tasks')} className={classes(panel.rows, rows.rows)}>
          {tasks.map((task) => (
            <li key={task.id}>
              <TaskRow task={task} chip={originOf(task)} />
            </li>
          ))}
          {unanswered.map((task) => (
            <UnansweredTask
              key={task.clientKey}
              task={task}
              isAdded={data?.added.includes(task.clientKey) ?? false}
              onChange={
                isOpen
                  ? undefined
                  : () => {
                      // Has to come before the form opens, which then starts from this task. While
                      // a form is open this is not offered at all, as there could be words in it
                      // already.
                      writeAgain(membershipId, task);
                      // “yes” and not “left”, because the person asked for it and wants to type.
                      setAdding('yes');
                    }
              }
            />
          ))}
        </ul>
      )}
      {data && tasks.length + unanswered.length === 0 && !isOpen && (
        <p className={rows.empty}>
          {translate('No open tasks. Tasks from meetings, and the ones you add, show here.')}
        </p>
      )}
    </section>
  );
}

/**
 * A meeting goes before everything else. Otherwise a task says who it is from, unless its creator
 * is also its assignee: one that Ann made for herself has no chip, one that Ben made for her says
 * “From Ben”. A task without an assignee names its creator too.
 */
function originOf({ meetingId, createdBy, assignee }: Task): string | undefined {
  if (meetingId) return translate('From a meeting');
  if (createdBy.membershipId === assignee?.membershipId) return undefined;
  return translate('From {name}', { name: createdBy.name });
}
