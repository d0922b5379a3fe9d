/*
 * Lists the actions from the activity query and lets the person undo those whose time has not run
 * out. The screen holds the one undo mutation and a set of the ids undone during this visit. Each
 * row combines that set with the action's own status to choose between its time saved, the word
 * Undone and the button. A successful undo adds to the set, so the row changes without waiting for
 * the query.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { SibboAction } from '#shared/records/sibbo.ts';
import { useSecondsUntil } from '#web/foundation/countdown.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { momentHere } from '#web/foundation/server-clock.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { SkippedList } from '../actions/action-card.tsx';
import { UnsentWords } from '../actions/left-words.tsx';
import { useUndo } from '../actions/use-actions.tsx';
import { actionDoneWords } from '../actions/words.ts';
import { useAgentActivity } from '../queries.ts';
import type { TaskProps } from './task.ts';
import { TaskFrame } from './task-frame.tsx';
import style from './task-screens.module.css';
import { doneWhenLabel, minutesText } from './week-words.ts';

/** All that Sibbo did when the person pressed its cards, with the way back where there is one. */
export function DoneForYouScreen({ onBack, onLeave }: TaskProps) {
  const { data: actions, error } = useAgentActivity();
  // Kept apart from the actions' own status because a row undone during this visit also shows what
  // was left alone and the unsent words. Rows undone earlier show just the word.
  const [undone, setUndone] = useState<ReadonlySet<string>>(new Set());
  const undo = useUndo(() => {});
  const undoing = useMutation({
    mutationFn: undo,
    // Copies the set, since React would not notice a change inside the old one. Starting from the
    // latest value keeps earlier undos.
    onSuccess: ({ id }) => setUndone((old) => new Set(old).add(id)),
  });
  // A loading error shows only while there is no list; if a later refresh fails, the rows simply
  // stay. An error from undoing shows in either case.
  return (
    <TaskFrame title={translate('Done by Sibbo for you')} onBack={onBack}>
      <ErrorNotice error={(actions ? null : error) ?? undoing.error} />
      {!actions && !error && <SkeletonRows rows={4} />}
      {actions?.length === 0 && <p>{translate('Nothing yet. When you tap a card, it shows up here.')}</p>}
      {actions && actions.length > 0 && (
        <ul className={style.done}>
          {actions.map((action) => (
            <DoneRow
              key={action.id}
              action={action}
              isUndone={undone.has(action.id)}
              onLeave={onLeave}
              busy={undoing.isPending && undoing.variables === action.id}
              onUndo={() => undoing.mutate(action.id)}
            />
          ))}
        </ul>
      )}
    </TaskFrame>
  );
}

type DoneRowProps = { action: SibboAction; isUndone: boolean; busy: boolean; onUndo: () => void } & Pick<
  TaskProps,
  'onLeave'
>;

function DoneRow({ action, busy, onUndo, onLeave, ...row }: DoneRowProps) {
  const { status, result, doneAt, createdAt, undoUntil, minutesSaved } = action;
  // An e-mail may also have been taken back on its ticket. What was booked with it stands.
  const email = action.kind === 'crm.appointment' ? undefined : result?.email;
  const isUndone = row.isUndone || status === 'undone' || email === 'taken_back';
  // A failed e-mail changes the row's words and hides the time saved, but does not by itself take
  // the undo button away.
  const hasFailed = email === 'failed';
  const left = useSecondsUntil(momentHere(undoUntil), result?.email === 'waiting');
  // Looks at the e-mail of the result itself, appointments included. An appointment whose e-mail
  // was taken back, with 30 seconds left, therefore shows neither Undone nor the button. At 0
  // seconds the button goes for every row.
  const isUndoable = !isUndone && result?.email !== 'taken_back' && left > 0;
  const words = hasFailed ? translate('The email was not sent') : actionDoneWords(action);
  return (
    <li>
      <div>
        <p dir="auto" className={classes(isUndone && style.undone)}>
          {words}
        </p>
        <time dateTime={doneAt ?? createdAt}>{doneWhenLabel(doneAt ?? createdAt)}</time>
        {row.isUndone && <SkippedList skipped={result?.leftAlone} />}
        {row.isUndone && <UnsentWords action={action} onLeave={onLeave} />}
      </div>
      {isUndone ? (
        <b>{translate('Undone')}</b>
      ) : (
        !hasFailed &&
        minutesSaved > 0 && <span>{translate('{time} saved', { time: minutesText(minutesSaved) })}</span>
      )}
      {isUndoable && (
        <Button
          size="sm"
          variant="secondary"
          aria-label={translate('Undo: {title}', { title: words })}
          busy={busy}
          onClick={onUndo}
        >
          {translate('Undo')}
        </Button>
      )}
    </li>
  );
}
