/*
 * Draws one task with a checkbox for the whole and one for each step. A tick goes through
 * useOwnChanges, which gets both a way to work out the ticked task and the request that saves it.
 * The row is drawn from the task that hook returns, not from the prop. Chips adds the small facts
 * below the title.
 */
import type { Task } from '#shared/records/tasks.ts';
import { ticked } from '#shared/vocabulary/tasks.ts';
import { atNoon, shortDayText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useOwnChanges } from '#web/foundation/own-changes.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import { followUpTitle } from './follow-up-title.ts';
import { tasksApi } from './queries.ts';
import style from './task-row.module.css';

/**
 * Without a stepId the tick is for the task itself.
 */
type Tick = { done: boolean; stepId?: string };
type TaskRowProps = {
  task: Task;
  /** Where it came from: "From a meeting". */
  chip?: string | undefined;
};

/** A task with its steps, which are ticked here. `--task-pad` is the room at its sides. */
export function TaskRow({ task: given, chip }: TaskRowProps) {
  // The first function puts a tick into the task shown, the second sends it. A tick with a stepId
  // changes that step through patchStep; one without changes the whole task through patch.
  const [task, tick] = useOwnChanges<Task, Tick>(
    given,
    (shown, { done, stepId }) => ticked(shown, done, stepId),
    ({ done, stepId }) =>
      stepId === undefined
        ? tasksApi.patch(given.id, { done })
        : tasksApi.patchStep(given.id, stepId, { done }),
  );
  // Read from the hook's task, so that checkboxes, chips and steps agree with each other.
  const { status, steps, client, nextDue, crm, can } = task;
  const title = followUpTitle(task.title);
  // Locks the task's checkbox and those of its steps together: a draft cannot be ticked even by
  // someone who may change it.
  const isFixed = !can.change || status === 'draft';
  // Goes by the status and not by counting steps. It also hides the next due day, which is passed
  // on as null for a done task.
  const isDone = status === 'done';
  return (
    <div className={classes(style.task, isDone && style.done)}>
      <label className={style.head}>
        <input
          type="checkbox"
          className={style.round}
          aria-label={
            isDone ? translate('Mark {title} not done', { title }) : translate('Mark {title} done', { title })
          }
          checked={isDone}
          disabled={isFixed}
          onChange={() => tick({ done: !isDone })}
        />
        <span dir="auto">{title}</span>
      </label>
      <Chips {...{ client, crm, chip }} nextDue={isDone ? null : nextDue} />
      {steps.length > 0 && (
        <ul className={style.steps}>
          {steps.map(({ id, text, done, dueOn }) => (
            <li key={id}>
              <label className={classes(done && style.done)}>
                <input
                  type="checkbox"
                  checked={done}
                  disabled={isFixed}
                  onChange={() => tick({ done: !done, stepId: id })}
                />
                <span dir="auto">{text}</span>
              </label>
              {dueOn && !done && <small>{shortDayText(atNoon(dueOn))}</small>}
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}

/**
 * Draws nothing at all, not even the surrounding span, when none of the four is given.
 */
function Chips({
  client,
  nextDue,
  crm,
  chip,
}: Pick<Task, 'client' | 'nextDue' | 'crm'> & { chip?: string | undefined }) {
  if (!client && !nextDue && !crm && !chip) return null;
  return (
    <span className={style.chips}>
      {nextDue && <small>{translate('Next due {day}', { day: shortDayText(atNoon(nextDue)) })}</small>}
      {client && (
        <Badge tone="mint">
          <span dir="auto">{client.name}</span>
        </Badge>
      )}
      {crm === 'linked' && <Badge tone="sky">{translate('In Halvo CRM')}</Badge>}
      {chip && (
        <Badge tone="lilac">
          <span dir="auto">{chip}</span>
        </Badge>
      )}
    </span>
  );
}
