/*
 * Collects a question with its answers and posts them to a conversation as a poll card. The first
 * values come from parsePollText, and each edit then goes through `change` into one unsent form
 * that belongs to this conversation and this typed text. Answers keeps no copy of the list: it
 * gets the raw fields and hands a whole new list back. Sending trims the answers and leaves out
 * blank ones. The form is cleared and the drawer closed only when the card is newly posted and
 * nothing was written meanwhile.
 */
import { useMutation } from '@tanstack/react-query';
import { Plus, X } from 'lucide-react';
import { type KeyboardEvent, useRef } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { areAllDifferent, POLL_LIMITS } from '#shared/vocabulary/polls.ts';
import { postCard } from '#web/chat/public/post-card.ts';
import { PostedEarlier, wasPostedEarlier } from '#web/chat/public/posted-earlier.tsx';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { BegunEarlier, tooLong, useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './new-poll-dialog.module.css';
import { answersIn, isPollReady, type PollStart, parsePollText } from './poll-text.ts';

type NewPollDialogProps = { conversation: Conversation; text: string; onClose: () => void };
/**
 * The options are raw fields, blank ones included, because the list on screen needs its empty
 * rows. answersIn makes the list that is checked and sent.
 */
type Form = PollStart & { multiple: boolean; anonymous: boolean };

/**
 * `text` is renamed to `typed` here, as `text` is already the style module in this file.
 */
export function NewPollDialog({ conversation, text: typed, onClose }: NewPollDialogProps) {
  const { id, kind, title } = conversation;
  // An empty typed text is filtered out of the key: conversation c1 gives "poll.c1" when nothing
  // was typed, and "poll.c1.Tea?" after "Tea?". Another text in the same conversation so has a
  // form of its own.
  const { form, change, sendOnce, clear, wasWritten, store } = useUnsentForm<Form>(
    ['poll', id, typed].filter(Boolean).join('.'),
    { ...parsePollText(typed), multiple: false, anonymous: false },
  );
  const { question, options, multiple, anonymous } = form;
  const sending = useMutation({
    mutationFn: () =>
      sendOnce({ poll: { question, options: answersIn(options), multiple, anonymous } }, (poll) =>
        postCard(id, poll),
      ),
    onMutate: store.get,
    onSuccess: (sent, _, submitted) => {
      // `submitted` is what onMutate returned, the form as it stood when sending began. If the
      // store holds another object by now, clearing would throw away something written since. A
      // card that was posted earlier also keeps the drawer open, so that the notice fed by
      // `sending.data` can be seen.
      if (wasPostedEarlier(sent) || store.get() !== submitted) return;
      clear();
      onClose();
    },
  });
  // One flag locks the fields, Cancel and the drawer's own closing, so that the form cannot be
  // edited or left from here while its request is under way.
  const isBusy = sending.isPending;
  return (
    <Drawer
      open
      onClose={() => {
        if (!isBusy) onClose();
      }}
      title={translate('New poll')}
      footer={
        <>
          <Button busy={isBusy} disabled={!isPollReady(form)} onClick={() => sending.mutate()}>
            {translate('Send poll')}
          </Button>
          <Button variant="secondary" disabled={isBusy} onClick={onClose}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <fieldset className={panel.column} disabled={isBusy}>
        {wasWritten && <BegunEarlier onAfresh={clear} />}
        <ErrorNotice error={sending.error} />
        {sending.data && <PostedEarlier sent={sending.data} onShow={onClose} />}
        <TextField
          autoFocus
          dir="auto"
          label={translate('Question')}
          placeholder={translate('Where shall we have the team lunch?')}
          maxLength={POLL_LIMITS.question}
          error={tooLong(question, POLL_LIMITS.question)}
          value={question}
          onChange={({ target }) => change({ question: target.value })}
        />
        <Answers answers={options} onChange={(answers) => change({ options: answers })} />
        <div className={controls.choices}>
          <label className={controls.choice}>
            <input
              type="checkbox"
              checked={multiple}
              onChange={({ target }) => change({ multiple: target.checked })}
            />
            <span>{translate('People may choose more than one answer')}</span>
          </label>
          <label className={controls.choice}>
            <input
              type="checkbox"
              checked={anonymous}
              onChange={({ target }) => change({ anonymous: target.checked })}
            />
            <span>{translate('Anonymous: show how many voted for each answer, not who')}</span>
          </label>
        </div>
        <p className={`${text.small} ${text.muted}`}>
          {kind === 'channel'
            ? translate('Posted in #{title}. You can close the poll when you have your answer.', { title })
            : translate('Posted in this conversation. You can close the poll when you have your answer.')}
        </p>
      </fieldset>
    </Drawer>
  );
}

type AnswersProps = { answers: readonly string[]; onChange: (answers: readonly string[]) => void };

/**
 * Rows are known by their place alone. When one in the middle is removed, the later texts move up
 * into the fields before them and the last row goes. The remove buttons are there only with more
 * than two rows, so the list does not shrink below the two that a poll needs.
 */
function Answers({ answers, onChange }: AnswersProps) {
  // Fields are found by counting the inputs inside this list, which relies on one input in each
  // row. Another input in a row would shift every place after it.
  const list = useRef<HTMLUListElement>(null);
  /** Once the fields are as they will be. */
  const focusField = (place: number) =>
    requestAnimationFrame(() => list.current?.querySelectorAll('input')[place]?.focus());
  const canAdd = answers.length < POLL_LIMITS.options;
  const add = () => {
    onChange([...answers, '']);
    // `answers` is still the list from before the change, so its length is the place of the new
    // field: with three answers, the new one is at place 3.
    focusField(answers.length);
  };
  const remove = (place: number) => {
    onChange(answers.toSpliced(place, 1));
    // After the removal the last place is the old length less two. Of four answers, removing place
    // 1 focuses place 1, where the next answer has moved up; removing place 3 focuses place 2, the
    // new last one.
    focusField(Math.min(place, answers.length - 2));
  };
  /** Enter goes on to the next answer, as in a list that one writes. */
  const goOn = (event: KeyboardEvent, place: number) => {
    // While an input method is composing, Enter confirms the characters and must not leave the
    // field.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    // Stopped for each plain Enter, even where nothing follows, as in a blank last field.
    event.preventDefault();
    // Only a last answer with text in it opens a new field, so pressing Enter again and again does
    // not pile up blank rows.
    if (place < answers.length - 1) focusField(place + 1);
    else if (canAdd && answers[place]?.trim()) add();
  };
  return (
    <fieldset className={style.answers}>
      <legend>{translate('Answers')}</legend>
      <ul ref={list}>
        {answers.map((answer, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- an answer is known by its place
          <li key={place}>
            <TextField
              dir="auto"
              label={translate('Answer {n}', { n: place + 1 })}
              maxLength={POLL_LIMITS.optionLength}
              error={tooLong(answer, POLL_LIMITS.optionLength)}
              value={answer}
              onKeyDown={(event) => goOn(event, place)}
              onChange={({ target }) => onChange(answers.with(place, target.value))}
            />
            {answers.length > 2 && (
              <IconButton
                icon={<X />}
                label={translate('Remove answer {n}', { n: place + 1 })}
                title={translate('Remove')}
                onClick={() => remove(place)}
              />
            )}
          </li>
        ))}
      </ul>
      {!areAllDifferent(answersIn(answers)) && (
        <p role="status" className={text.small}>
          {translate('Each answer only once.')}
        </p>
      )}
      {canAdd && (
        <Button variant="ghost" size="sm" icon={<Plus />} onClick={add}>
          {translate('Add an answer')}
        </Button>
      )}
    </fieldset>
  );
}
