import { useEffect } from 'react';
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './my-tasks.module.css';
import { forgetUnanswered, type Unanswered } from './unsent-task.ts';

type UnansweredTaskProps = {
  task: Unanswered;
  /** The server has told meanwhile that it has the task. */
  isAdded: boolean;
  /** Missing while another task is being written. */
  onChange: (() => void) | undefined;
};

/** A task whose answer got lost. `UnsentTasks` sends it again. */
export function UnansweredTask({ task, isAdded, onChange }: UnansweredTaskProps) {
  const me = useMe().me.membership?.id ?? '';
  useEffect(() => {
    if (isAdded) forgetUnanswered(me, task);
  }, [isAdded, me, task]);
  if (isAdded) return null;
  return (
    <li className={style.unanswered}>
      <p>
        <span dir="auto">{task.title}</span>
        <small role="status">{task.refusal ?? translate('Not sent yet. Trying again…')}</small>
      </p>
      {onChange && (
        <Button size="sm" variant="ghost" onClick={onChange}>
          {translate('Change')}
        </Button>
      )}
    </li>
  );
}
