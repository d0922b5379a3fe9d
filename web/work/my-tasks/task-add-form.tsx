/*
 * Draws the form for a new task and sends what is written in it. The draft lives in a store from
 * `useUnsentForm`, so what the fields show is read from there and each change goes back there.
 * Submitting hands the draft to a mutation, which sends it through `sendOnce`; after that the form
 * closes if the store still holds the very draft that was submitted. When the answer got lost, the
 * task is set aside for `UnsentTasks` to send again, and the form closes as after a success.
 */
import { useMutation } from '@tanstack/react-query';
import type { FormEvent } from 'react';
import { taskLimits } from '#shared/vocabulary/tasks.ts';
import { wasLost } from '#web/foundation/ask-again.ts';
import { linesOf } from '#web/foundation/lines-of.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { keptAttempts } from '#web/foundation/send-once.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select, TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { addTask, type NewTask } from '../public/queries.ts';
import style from './my-tasks.module.css';
import { TaskClientField } from './task-client-field.tsx';
import { emptyTask, NEW_TASK, setAside, type TaskForm } from './unsent-task.ts';

type TaskAddFormProps = {
  /** Clients can be looked up in the CRM. */
  hasClients: boolean;
  takesFocus: boolean;
  /** It was added, is on its way, or its writer thought better of it. */
  onDone: () => void;
};

export function TaskAddForm({ hasClients, takesFocus, onDone }: TaskAddFormProps) {
  const me = useMe().me.membership?.id ?? '';
  const { form, change, sendOnce, clear, store, keptAs } = useUnsentForm(NEW_TASK, emptyTask(me));
  const { title, steps: written } = form;
  const { data: people } = usePeople();
  // Whoever was chosen some days ago may have left since.
  const isGone = people?.every(({ membershipId, guest }) => guest || membershipId !== form.who);
  // A kept choice stands while the list of people is still loading, because `isGone` is undefined
  // until then. Somebody who is a guest by now counts as gone too. The draft itself is left alone:
  // only what is shown and sent falls back to `me`.
  const who = isGone ? me : form.who;
  const steps = linesOf(written);
  const stepsProblem = problemOf(steps);
  const close = () => {
    clear();
    onDone();
  };
  const adding = useMutation({
    mutationFn: async (submitted: TaskForm) => {
      // A kept draft may hold a client from a time when clients could be looked up. Without
      // `hasClients` it is left out of what is sent, as the form does not show it either.
      const client = (hasClients && form.client) || null;
      const made = { title: title.trim(), steps, assigneeId: who || null, client };
      // Must be read before `add` runs: these are the keys of earlier presses, and the check on a
      // ticked task below depends on telling them from a key first used now.
      const { keys } = keptAttempts(keptAs).get();
      // Filled in by the callback of `sendOnce`, so that the code below knows which task went out
      // and under which key. It stays undefined if the failure came before that.
      let sent: NewTask | undefined;
      const add = () =>
        sendOnce(made, (task) => {
          sent = task;
          return addTask(task, me);
        });
      try {
        const { status, assignee } = await add();
        // An earlier press had arrived, and they have ticked that task since: now they want another one.
        const isTicked = status === 'done' && (assignee?.membershipId ?? me) === me;
        if (isTicked && sent && keys.includes(sent.clientKey)) await add();
      } catch (error) {
        // Nothing is set aside unless a task went out, its answer was lost and the draft is still
        // the same object. Any other error is thrown on, so that the notice shows it and the draft
        // stays. Not throwing makes the mutation a success, and `onSuccess` then closes the form.
        if (!sent || !wasLost(error) || store.get() !== submitted) throw error;
        // What is written in the form next is another task.
        setAside(me, sent);
      }
    },
    onSuccess: (_, submitted) => {
      // Whoever went elsewhere and came back may have written on by then.
      if (store.get() === submitted) close();
    },
  });
  const isReady = title.trim() !== '' && !stepsProblem;
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Passes on the very object from the store, since the later comparisons with `store.get()` go
    // by identity, not by content.
    if (isReady && !adding.isPending) adding.mutate(form);
  };
  return (
    <form noValidate onSubmit={submit} className={classes(panel.form, style.form)}>
      <TextField
        required
        dir="auto"
        autoFocus={takesFocus}
        label={translate('Task')}
        maxLength={taskLimits.title}
        value={title}
        readOnly={adding.isPending}
        onChange={({ target }) => change({ title: target.value })}
      />
      <TextArea
        optional
        rows={3}
        dir="auto"
        label={translate('Steps')}
        hint={translate('One a line, up to {n}.', { n: taskLimits.steps })}
        error={stepsProblem}
        value={written}
        readOnly={adding.isPending}
        onChange={({ target }) => change({ steps: target.value })}
      />
      <div className={style.who}>
        <Select
          label={translate('Who')}
          value={who}
          disabled={adding.isPending}
          onChange={({ target }) => change({ who: target.value })}
        >
          <Colleagues me={me} />
        </Select>
      </div>
      {hasClients && (
        <TaskClientField
          client={form.client ?? null}
          disabled={adding.isPending}
          onChange={(client) => change({ client })}
        />
      )}
      <ErrorNotice error={adding.error} />
      <footer>
        <Button type="submit" busy={adding.isPending} disabled={!isReady}>
          {translate('Add task')}
        </Button>
        <Button variant="secondary" disabled={adding.isPending} onClick={close}>
          {translate('Cancel')}
        </Button>
      </footer>
    </form>
  );
}

function Colleagues({ me }: { me: string }) {
  const { data: people = [] } = usePeople();
  const others = people.filter(({ membershipId, guest }) => !guest && membershipId !== me);
  return (
    <>
      <option value={me}>{translate('Me')}</option>
      {others.map(({ membershipId, name }) => (
        <option key={membershipId} value={membershipId}>
          {name}
        </option>
      ))}
    </>
  );
}

/**
 * The number of steps is checked before their length, so one problem is shown at a time. Exactly
 * as many as the limit still passes.
 */
function problemOf(steps: readonly string[]): string | undefined {
  if (steps.length > taskLimits.steps) {
    return translate('A task has at most {n} steps.', { n: taskLimits.steps });
  }
  return steps.some((step) => step.length > taskLimits.step)
    ? translate('A step has at most {n} characters.', { n: taskLimits.step })
    : undefined;
}
