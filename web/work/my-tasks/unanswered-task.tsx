import { useEffect, useEffectEvent, useState } from 'react';
import { wasRefused } from '#web/foundation/api.ts';
import { useMe } from '#web/foundation/me.tsx';
import { untilNextTry } from '#web/foundation/next-try.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { addTask, type NewTask } from '../public/queries.ts';
import style from './my-tasks.module.css';
import { forgetUnanswered } from './unsent-task.ts';

type UnansweredTaskProps = {
  task: NewTask;
  /** The server has told meanwhile that it has the task. */
  isAdded: boolean;
  /** Missing while another task is being written. */
  onChange: (() => void) | undefined;
};

/** A task whose answer got lost. It goes again by itself, always under the same key, until the server has it. */
export function UnansweredTask({ task, isAdded, onChange }: UnansweredTaskProps) {
  const me = useMe().me.membership?.id ?? '';
  const [refusal, setRefusal] = useState<unknown>();
  const send = useEffectEvent(async () => {
    await addTask(task, me);
    forgetUnanswered(me, task);
  });
  useEffect(() => {
    const gone = new AbortController();
    const { signal } = gone;
    const insist = async (failures: number): Promise<void> => {
      await untilNextTry(failures, { signal });
      if (signal.aborted) return;
      try {
        await send();
      } catch (error) {
        if (wasRefused(error)) setRefusal(error);
        else await insist(failures + 1);
      }
    };
    void insist(0);
    return () => gone.abort();
  }, []);
  useEffect(() => {
    if (isAdded) forgetUnanswered(me, task);
  }, [isAdded, me, task]);
  if (isAdded) return null;
  return (
    <li className={style.unanswered}>
      <p>
        <span dir="auto">{task.title}</span>
        <small role="status">{refusal ? errorText(refusal) : translate('Not sent yet. Trying again…')}</small>
      </p>
      {onChange && (
        <Button size="sm" variant="ghost" onClick={onChange}>
          {translate('Change')}
        </Button>
      )}
    </li>
  );
}
