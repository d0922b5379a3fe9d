/*
 * Shows the CRM tasks proposed from a meeting and lets them be confirmed singly or all together.
 * Both ways pass the changed actions to the same merge, which shows the updated pack as the answer
 * of the meeting's pack query.
 */
import { useMutation } from '@tanstack/react-query';
import { useId } from 'react';
import type { ReadyPack } from '#shared/records/meetings.ts';
import type { SibboAction } from '#shared/records/sibbo.ts';
import { ActionList, confirmActions } from '#web/assistant/public/press-card.ts';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { meetingPackQuery } from '../queries.ts';
import { recorderController } from '../recorder/controller.ts';
import style from './tasks.module.css';

type CrmTasksProps = { meetingId: string; pack: ReadyPack };

/** For whoever works alone: what was promised, as tasks in their CRM. */
export function CrmTasks({ meetingId, pack }: CrmTasksProps) {
  const id = useId();
  const { tasks } = pack;
  // Takes any part of the list and keeps the order: with tasks a, b and c, a changed b gives a,
  // the new b, c. An action whose id is not among the tasks is ignored.
  const take = (changed: readonly SibboAction[]) => {
    const byId = new Map(changed.map((action) => [action.id, action]));
    const next = tasks.map((action) => byId.get(action.id) ?? action);
    return showAnswer(meetingPackQuery(meetingId), { ...pack, tasks: next });
  };
  // Tasks already dealt with are neither counted nor sent again. With three tasks, one of them
  // added, the button says "Add all 2"; with a single one waiting it is gone, as the list itself
  // can confirm that one.
  const waiting = tasks.filter(({ status }) => status === 'proposed');
  const adding = useMutation({
    mutationFn: () => confirmActions(waiting.map((action) => action.id)),
    onSuccess: take,
  });
  const n = tasks.length;
  return (
    <section tabIndex={-1} aria-labelledby={id} className={style.tasks}>
      <header>
        <div>
          <h4 id={id}>
            {n === 1 ? translate('1 task in Halvo CRM') : translate('{n} tasks in Halvo CRM', { n })}
          </h4>
          <p>{translate('One for each promise, with its date.')}</p>
        </div>
        {waiting.length > 1 && (
          <Button size="sm" busy={adding.isPending} onClick={() => adding.mutate()}>
            {translate('Add all {n}', { n: waiting.length })}
          </Button>
        )}
      </header>
      <ErrorNotice error={adding.error} />
      <ActionList
        actions={tasks}
        busy={adding.isPending}
        onChanged={(action) => void take([action])}
        onLeave={recorderController.close}
      />
    </section>
  );
}
