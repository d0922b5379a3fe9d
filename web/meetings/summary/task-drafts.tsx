/*
 * Shows a meeting's tasks grouped by assignee and lets them be renamed, reassigned, removed,
 * trimmed of steps and posted. The tasks come in as props and no copy of them is kept here: a
 * change goes out as a request. Posting and adding a left-over step get a whole pack back, which
 * is handed on under the meeting's pack query, while changes to a single task go through the tasks
 * API. Only the title keeps text of its own, the name being typed.
 */
import { useMutation } from '@tanstack/react-query';
import { X } from 'lucide-react';
import { useId, useRef, useState } from 'react';
import type { ReadyPack } from '#shared/records/meetings.ts';
import type { Task } from '#shared/records/tasks.ts';
import type { StepChangeRequest, TaskChangeRequest } from '#shared/rules/tasks.ts';
import { groupTasksByAssignee, taskLimits } from '#shared/vocabulary/tasks.ts';
import text from '#web/foundation/look/text.module.css';
import { usePeople } from '#web/foundation/queries.ts';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Fold } from '#web/foundation/ui/fold.tsx';
import { takeLostFocus } from '#web/foundation/ui/lost-focus.ts';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { openByKeys } from '#web/foundation/ui/open-by-keys.ts';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { followUpTitle } from '#web/work/public/follow-up-title.ts';
import { tasksApi } from '#web/work/public/queries.ts';
import { TaskRow } from '#web/work/public/task-row.tsx';
import { meetingPackQuery, meetingsApi } from '../queries.ts';
import style from './tasks.module.css';

type MeetingTasks = NonNullable<ReadyPack['meetingTasks']>;
type Props = { meetingId: string; meetingTasks: MeetingTasks };

/** What the meeting leaves to do. The host puts it in order before the others see it. */
export function MeetingTaskDrafts({ meetingId, meetingTasks: { state, postNow, tasks, left } }: Props) {
  const id = useId();
  const posting = useMutation({
    mutationFn: () => meetingsApi.postTasks(meetingId),
    onSuccess: (pack) => showAnswer(meetingPackQuery(meetingId), pack),
  });
  // Comes after the hooks, since React needs the same hooks in the same order on each render.
  // Left-over steps alone are enough to show the section: 0 tasks and 2 steps add up to 2.
  if (tasks.length + left.length === 0) return null;
  const isDraft = state === 'draft';
  return (
    <section tabIndex={-1} aria-labelledby={id} className={style.tasks}>
      <header>
        <div>
          <h4 id={id}>{isDraft ? translate('Tasks for the team') : translate('Tasks posted')}</h4>
          <p>
            {!isDraft && translate('In the conversation with the summary. You can still change them here.')}
            {isDraft &&
              (postNow
                ? translate('A draft only you can see. Post them where the summary went.')
                : translate('A draft only you can see. They are posted with the summary.'))}
          </p>
        </div>
        {postNow && (
          <Button size="sm" busy={posting.isPending} onClick={() => posting.mutate()}>
            {translate('Post tasks')}
          </Button>
        )}
      </header>
      <ErrorNotice error={posting.error} />
      <div>
        {groupTasksByAssignee(tasks).map((group) => (
          <div key={group.id} className={style.group}>
            <h5>{group.name === null ? translate('Not given to anyone yet') : <bdi>{group.name}</bdi>}</h5>
            {group.tasks.map((task) =>
              task.can.change ? (
                <DraftTaskRow key={task.id} task={task} />
              ) : (
                <TaskRow key={task.id} task={task} />
              ),
            )}
          </div>
        ))}
      </div>
      {left.length > 0 && <LeftOverSteps meetingId={meetingId} left={left} tasks={tasks} />}
    </section>
  );
}

type LeftOverStepsProps = Pick<MeetingTasks, 'left' | 'tasks'> & { meetingId: string };

function LeftOverSteps({ meetingId, left, tasks }: LeftOverStepsProps) {
  // The select below is held at the empty value, so choosing a task only sends the request and the
  // box shows “Add to…” again. One action serves the whole list: while it is pending, the selects
  // of all steps are disabled.
  const adding = useAction(
    ({ leftId, taskId }: { leftId: string; taskId: string }) =>
      meetingsApi.addLeft(meetingId, leftId, taskId),
    (pack) => showAnswer(meetingPackQuery(meetingId), pack),
  );
  // A step can only go to a task this person may change. With none of those, the steps are still
  // listed, but without a select.
  const changeable = tasks.filter(({ can }) => can.change);
  return (
    <Fold title={translate('Not made into tasks ({n})', { n: left.length })}>
      <ul className={style.left}>
        {left.map((step) => (
          <li key={step.id}>
            <span dir="auto">{step.text}</span>
            {changeable.length > 0 && (
              <select
                aria-label={translate('Add to a task: {text}', { text: step.text })}
                value=""
                disabled={adding.isPending}
                onKeyDown={openByKeys}
                onChange={({ target }) => adding.mutate({ leftId: step.id, taskId: target.value })}
              >
                <option value="">{translate('Add to…')}</option>
                {changeable.map(({ id, title, assignee }) => (
                  <option key={id} value={id}>
                    {followUpTitle(title)}
                    {assignee && ` (${assignee.name})`}
                  </option>
                ))}
              </select>
            )}
          </li>
        ))}
      </ul>
    </Fold>
  );
}

/**
 * Either a change to the task itself or to one of its steps. The key `task` tells them apart, so a
 * step change must not carry it.
 */
type Change = { task: TaskChangeRequest } | { stepId: string; step: StepChangeRequest };

/**
 * Used where `can.change` holds; the others get the plain `TaskRow`. Removing is a change like any
 * other: `removed: true` is sent, and the row stays until the tasks passed in no longer hold it.
 */
function DraftTaskRow({ task }: { task: Task }) {
  const { id, status, client, assignee, steps } = task;
  const { data: people = [] } = usePeople();
  // One action for the title, the assignee, the removal and the steps, so `isBusy` locks the
  // select and the buttons of the row whichever of them started it. The title is not locked by it,
  // but holds back a second save by itself.
  const changing = useAction((change: Change) =>
    'task' in change ? tasksApi.patch(id, change.task) : tasksApi.patchStep(id, change.stepId, change.step),
  );
  const isBusy = changing.isPending;
  const colleagues = people.filter(({ guest }) => !guest);
  return (
    <div className={style.task}>
      <div className={style.top}>
        {status === 'done' && <Badge tone="good">{translate('Done')}</Badge>}
        <TaskTitle title={task.title} onRename={(title) => changing.mutateAsync({ task: { title } })} />
        {client && (
          <Badge tone="mint">
            <span dir="auto">{client.name}</span>
          </Badge>
        )}
      </div>
      <div className={style.who}>
        <label>
          {translate('Who')}
          <select
            disabled={isBusy}
            value={assignee?.membershipId ?? ''}
            onKeyDown={openByKeys}
            onChange={({ target }) => changing.mutate({ task: { assigneeId: target.value || null } })}
          >
            <option value="">{translate('Not given yet')}</option>
            {colleagues.map(({ membershipId, name }) => (
              <option key={membershipId} value={membershipId}>
                {name}
              </option>
            ))}
          </select>
        </label>
        <Button
          size="sm"
          variant="ghost"
          disabled={isBusy}
          onClick={() => changing.mutate({ task: { removed: true } })}
        >
          {translate('Remove')}
        </Button>
      </div>
      {steps.length > 0 && (
        <ul>
          {steps.map((step) => (
            <li key={step.id}>
              <span dir="auto">{step.text}</span>
              <IconButton
                size="sm"
                label={translate('Remove step: {text}', { text: step.text })}
                icon={<X />}
                disabled={isBusy}
                onClick={() => changing.mutate({ stepId: step.id, step: { removed: true } })}
              />
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}

/** A new name stays in its box until it is saved. */
function TaskTitle({ title, onRename }: { title: string; onRename: (title: string) => Promise<unknown> }) {
  /** Null once it was open. */
  const [draft, setDraft] = useState<string | null>();
  // A ref and not state, because it must hold at once: Enter starts a save, and a blur that
  // follows before the next render would otherwise send the same name twice.
  const isSaving = useRef(false);
  const finish = async (typed: string) => {
    if (isSaving.current) return;
    // A blank name becomes an empty string here and counts as done without a request, so the old
    // title comes back. “ Send offer ” is compared as “Send offer”, and if that is the title
    // already, nothing is sent either.
    const changed = typed.trim().slice(0, taskLimits.title);
    isSaving.current = true;
    // A toast tells why it failed.
    const isDone =
      !changed ||
      changed === title ||
      (await onRename(changed).then(
        () => true,
        () => false,
      ));
    isSaving.current = false;
    // Closes the box only if it still holds what was saved. Somebody who typed on during the
    // request keeps the newer text, and after a failure the box stays open with the name that was
    // tried.
    if (isDone) setDraft((now) => (now === typed ? null : now));
  };
  // Undefined before it was ever opened, null once closed, a string while open. An emptied box is
  // a string too, so the type is tested and not whether there is text. Only null gives the button
  // `takeLostFocus`, so a title that was never opened does not ask for focus when it first
  // appears.
  if (typeof draft !== 'string') {
    return (
      <button
        ref={draft === null ? takeLostFocus : undefined}
        type="button"
        dir="auto"
        title={translate('Rename')}
        className={text.link}
        onClick={() => setDraft(title)}
      >
        {followUpTitle(title)}
      </button>
    );
  }
  return (
    <input
      // oxlint-disable-next-line jsx-a11y/no-autofocus -- it takes the place of the button that was pressed
      autoFocus
      aria-label={translate('Task name')}
      maxLength={taskLimits.title}
      value={draft}
      onChange={({ target }) => setDraft(target.value)}
      onBlur={() => void finish(draft)}
      onKeyDown={(event) => {
        // Enter also confirms a word in an input method, as for Japanese. That press must not
        // save.
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Enter') {
          event.preventDefault();
          void finish(draft);
        }
        if (event.key !== 'Escape') return;
        // The dialog around it stays.
        event.preventDefault();
        event.stopPropagation();
        setDraft(null);
      }}
    />
  );
}
