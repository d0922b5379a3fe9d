/*
 * Draws nothing, but keeps sending the tasks in the store of unanswered ones, with one `Sending`
 * for each task that has no refusal. Success takes the task out of the store; a refusal is noted
 * on it, which ends its `Sending` until the writer changes it.
 */
import { useEffect, useEffectEvent } from 'react';
import { wasRefused } from '#web/foundation/api.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { errorText } from '#web/foundation/ui/errors.ts';
import { untilThere } from '#web/foundation/until-there.ts';
import { addTask } from '../public/queries.ts';
import { forgetUnanswered, noteRefusal, type Unanswered, unansweredTasks } from './unsent-task.ts';

/** Sends tasks whose answers got lost, whatever the person opens now. */
export function UnsentTasks() {
  const me = useMe().me.membership?.id ?? '';
  const { tasks } = useStore(unansweredTasks(me));
  return tasks.map((task) => !task.refusal && <Sending key={task.clientKey} task={task} me={me} />);
}

/** Always under the same key, until the server has it. */
function Sending({ task, me }: { task: Unanswered; me: string }) {
  const send = useEffectEvent(async () => {
    await addTask(task, me);
    forgetUnanswered(me, task);
  });
  const refuse = useEffectEvent((error: unknown) => noteRefusal(me, task, errorText(error)));
  useEffect(() => {
    // Unmounting aborts the tries. The `catch` below then stays silent, or a task nobody refused
    // would be marked as refused.
    const gone = new AbortController();
    const { signal } = gone;
    untilThere(() => send(), { signal, onFailure: (_, error) => !wasRefused(error) }).catch(
      (error: unknown) => signal.aborted || refuse(error),
    );
    return () => gone.abort();
  }, []);
  return null;
}
