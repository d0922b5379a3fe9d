/*
 * Shows the tasks of one meeting as a card, grouped by assignee. The tasks are first narrowed to
 * the reader's own or left whole, then grouped, and each group counts its progress over the tasks
 * it was handed. The choice between the two views is local state, so it lasts only as long as the
 * card stays mounted.
 */
import { ListTodo, UserRound } from 'lucide-react';
import { useState } from 'react';
import type { TasksCard as Card } from '#shared/records/tasks.ts';
import { groupTasksByAssignee, type TaskGroup, taskProgress } from '#shared/vocabulary/tasks.ts';
import type { CardProps } from '#web/chat/public/in-chat.ts';
import { shortDayText } from '#web/foundation/format.ts';
import look from '#web/foundation/look/card.module.css';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { translate } from '#web/foundation/words.ts';
import { TaskRow } from './public/task-row.tsx';
import style from './tasks-card.module.css';

/** What a meeting left to do, by the people who do it. */
export function TasksCard({ card: { tasks, meetingAt } }: Pick<CardProps<Card>, 'card'>) {
  // Undefined for someone without a membership. No assignee then matches, and the card shows
  // everyone's tasks without the switch.
  const me = useMe().me.membership?.id;
  const mine = tasks.filter(({ assignee }) => assignee !== null && assignee.membershipId === me);
  const [showsMine, setShowsMine] = useState(true);
  // The wish to see one's own tasks counts only while there are some. Of 5 tasks with 2 mine, the
  // card opens with 2 and "Everyone" shows 5. Should both be given to others, mine is empty and
  // all 5 appear, though showsMine is still true; otherwise the card would be blank, with no
  // switch to leave that view.
  const shown = mine.length > 0 && showsMine ? mine : tasks;
  return (
    <article aria-label={translate('Tasks from the meeting')} className={classes(look.card, style.card)}>
      <p className={look.title}>
        <ListTodo />
        <span>
          {meetingAt
            ? translate('Tasks from the meeting on {day}', { day: shortDayText(meetingAt) })
            : translate('Tasks from the meeting')}
        </span>
      </p>
      {mine.length > 0 && (
        <div role="group" aria-label={translate('Show')} className={controls.segments}>
          <button type="button" aria-pressed={!showsMine} onClick={() => setShowsMine(false)}>
            {translate('Everyone')}
          </button>
          <button type="button" aria-pressed={showsMine} onClick={() => setShowsMine(true)}>
            {translate('Mine|tasks')}
          </button>
        </div>
      )}
      {tasks.length === 0 && <p className={text.muted}>{translate('All of these tasks were removed.')}</p>}
      {groupTasksByAssignee(shown).map((group) => (
        <Group key={group.id} {...group} />
      ))}
    </article>
  );
}

/**
 * A null id marks the tasks without an assignee, which get a plain icon because there is no
 * membership to draw an avatar for.
 */
function Group({ id, name, tasks }: TaskGroup) {
  const { done, all } = taskProgress(tasks);
  return (
    <section className={style.group}>
      <p className={style.person}>
        {id === null ? <UserRound /> : <PersonAvatar membershipId={id} name={name ?? ''} size={24} />}
        <b dir="auto">{name ?? translate('Not given to anyone yet')}</b>
        <small>{translate('{done} of {all} done', { done, all })}</small>
      </p>
      {tasks.map((task) => (
        <TaskRow key={task.id} task={task} />
      ))}
    </section>
  );
}
