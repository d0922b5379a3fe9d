/*
 * Lists the team's trivia questions and opens a form beside the list for one of them, or for a new
 * one. `edited` decides which form is open, and each row reports back through callbacks, so the
 * list's parent holds the only error state for saving and deleting. That error appears in the form
 * while one is open and under the list otherwise.
 */
import { Plus } from 'lucide-react';
import { useRef, useState } from 'react';
import type { TriviaQuestion } from '#shared/records/group-games.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { deleteTriviaQuestion, useTriviaQuestions } from '../group/queries.ts';
import { TriviaQuestionForm } from './trivia-question-form.tsx';
import style from './trivia-questions.module.css';

/** The list, and one question at a time to write. */
export function TriviaQuestionEditor() {
  // A failure to read is kept apart from `error`. Its notice shows only when there are no
  // questions at all; a list that was read earlier stays on the screen.
  const { data: questions, error: unread } = useTriviaQuestions();
  // Null: no form. 'new': an empty form. Otherwise the question being changed.
  const [edited, setEdited] = useState<TriviaQuestion | 'new' | null>(null);
  const [error, setError] = useState<unknown>(null);
  // Empty while a form is open, since the button is not rendered then.
  const addButton = useRef<HTMLButtonElement>(null);

  // Opens, switches or closes the form. The old error goes first, or it would show up beside a
  // question it has nothing to do with. On closing, the focus waits for the next frame because the
  // button has to be rendered again before it can take it.
  function edit(question: TriviaQuestion | 'new' | null) {
    setError(null);
    setEdited(question);
    // The form that had the focus is gone.
    if (!question) requestAnimationFrame(() => addButton.current?.focus());
  }
  return (
    <div className={panel.column}>
      <section className={panel.panel} aria-labelledby="trivia-questions">
        <header className={panel.head}>
          <h2 id="trivia-questions" className={style.heading}>
            {translate('Your questions')}
          </h2>
          {!edited && (
            <Button ref={addButton} size="sm" icon={<Plus />} onClick={() => edit('new')}>
              {translate('Add a question')}
            </Button>
          )}
        </header>
        {unread && !questions && <ErrorNotice error={unread} />}
        {!unread && !questions && <SkeletonRows rows={3} />}
        {questions?.length === 0 && !edited && (
          <EmptyState
            title={translate('No questions yet')}
            text={translate('Add a question here. Vavado Trivia can then mix in your own questions.')}
          />
        )}
        {questions && questions.length > 0 && (
          <ol className={classes(panel.rows, style.questions)}>
            {questions.map((question, place) => (
              <Question
                key={question.id}
                number={place + 1}
                question={question}
                onEdit={() => edit(question)}
                onDeleted={() => {
                  // Deleting the question that is open in the form closes the form as well, since
                  // there is nothing left to change. A form for a new question or for another one
                  // stays open.
                  setError(null);
                  if (edited !== 'new' && edited?.id === question.id) setEdited(null);
                }}
                onFailed={setError}
              />
            ))}
          </ol>
        )}
        {!edited && <ErrorNotice error={error} />}
      </section>
      {edited && (
        <TriviaQuestionForm
          // What was typed belongs to its question.
          key={edited === 'new' ? 'new' : edited.id}
          question={edited === 'new' ? undefined : edited}
          error={error}
          onError={setError}
          onClose={() => edit(null)}
        />
      )}
    </div>
  );
}

type QuestionProps = {
  number: number;
  question: TriviaQuestion;
  onEdit: () => void;
  onDeleted: () => void;
  onFailed: (error: unknown) => void;
};

/**
 * One row with its own confirm dialog. Whether the dialog is open and whether the deletion runs
 * are kept per row, so one row's state does not touch the others.
 */
function Question({
  number,
  question: { id, question, answers, correct },
  onEdit,
  onDeleted,
  onFailed,
}: QuestionProps) {
  const [isAsking, setAsking] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  const toast = useToast();

  // Catches its own failure, which is why the caller can drop the promise with `void`.
  async function remove() {
    setDeleting(true);
    try {
      await deleteTriviaQuestion(id);
      toast(translate('Question deleted.'));
      onDeleted();
    } catch (error) {
      // The message is shown by the parent, outside the dialog.
      onFailed(error);
    }
    // Reached after success and failure alike: the dialog closes either way, and after a failure
    // the person can see the error and try again.
    setDeleting(false);
    setAsking(false);
  }
  return (
    <li>
      <span aria-hidden="true" className={style.number}>
        {number}.
      </span>
      <div>
        <b dir="auto">{question}</b>
        <p dir="auto" className={text.soft}>
          {answers
            .map((answer, place) =>
              place === correct ? translate('{answer} (correct)', { answer }) : answer,
            )
            .join(' / ')}
        </p>
      </div>
      <span className={style.actions}>
        <Button
          variant="ghost"
          size="sm"
          aria-label={translate('Edit: {question}', { question })}
          onClick={onEdit}
        >
          {translate('Edit')}
        </Button>
        <Button
          variant="danger"
          size="sm"
          aria-label={translate('Delete: {question}', { question })}
          onClick={() => setAsking(true)}
        >
          {translate('Delete')}
        </Button>
      </span>
      <ConfirmDialog
        open={isAsking}
        title={translate('Delete this question?')}
        text={translate('“{question}” will no longer be asked in Vavado Trivia.', { question })}
        confirmLabel={translate('Delete question')}
        danger
        busy={isDeleting}
        onConfirm={() => void remove()}
        onCancel={() => setAsking(false)}
      />
    </li>
  );
}
