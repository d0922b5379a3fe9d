/*
 * Writes a new trivia question or changes an existing one. Only the edits are kept, under a place
 * of their own for each question, and every render lays them over the saved question or the empty
 * form. Saving trims the texts, sends them and then clears the edits; cancelling clears them
 * without sending.
 */
import { type SubmitEvent, useState } from 'react';
import type { TriviaQuestion } from '#shared/records/group-games.ts';
import { gameTextLimits } from '#shared/vocabulary/games.ts';
import { type Word, wordKey } from '#shared/words.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { RadioChoices, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { addTriviaQuestion, changeTriviaQuestion } from '../group/queries.ts';

/** `correct`: the value of the radio button. */
type TriviaForm = { question: string; answers: readonly string[]; correct: string };

/**
 * The position here is the index into `answers` and the value of the radio button, so the order
 * ties all three together.
 */
const answerNames: readonly Word[] = [
  wordKey('Answer 1'),
  wordKey('Answer 2'),
  wordKey('Answer 3'),
  wordKey('Answer 4'),
];
/**
 * A function, so that the labels are translated on each render and not once when the module loads.
 */
const correctAnswerChoices = () =>
  answerNames.map((name, place) => ({ value: String(place), label: translate(name) }));

/**
 * The first answer is marked as correct until another is chosen.
 */
const EMPTY: TriviaForm = { question: '', answers: ['', '', '', ''], correct: '0' };

/**
 * Radio values are strings, so the index 2 becomes '2'; `save` turns it back into a number.
 */
const formOf = ({ question, answers, correct }: TriviaQuestion): TriviaForm => ({
  question,
  answers,
  correct: String(correct),
});

/**
 * Edits that change nothing. Starting from this and not from a filled form lets untouched fields
 * keep following the question.
 */
const UNCHANGED: Partial<TriviaForm> = {};

type TriviaQuestionFormProps = {
  /** Absent for a new one. */
  question: TriviaQuestion | undefined;
  error: unknown;
  onError: (error: unknown) => void;
  onClose: () => void;
};

/** What is typed is kept with its question until it is saved or cancelled. */
export function TriviaQuestionForm({ question, error, onError, onClose }: TriviaQuestionFormProps) {
  const place = `trivia-question.${question?.id ?? 'new'}`;
  const { form: edits, change, clear, sendOnce, store } = useUnsentForm(place, UNCHANGED);
  // If only the correct answer was changed, `edits` holds just `correct`, and question and answers
  // still come from the saved question. Answers are replaced as a whole list, never one by one.
  const form = { ...(question ? formOf(question) : EMPTY), ...edits };
  const [isSaving, setSaving] = useState(false);
  const toast = useToast();

  async function save(event: SubmitEvent) {
    event.preventDefault();
    // The form can be submitted again while the first request runs, and this drops the second.
    if (isSaving) return;
    onError(null);
    setSaving(true);
    try {
      const written = {
        question: form.question.trim(),
        answers: form.answers.map((answer) => answer.trim()),
        correct: Number(form.correct),
      };
      // An existing question is changed under its id. A new one has no id yet and goes through
      // `sendOnce`.
      if (question) await changeTriviaQuestion(question.id, written);
      else await sendOnce(written, addTriviaQuestion);
      toast(question ? translate('Question saved.') : translate('Question added.'));
      // Somebody may have typed on meanwhile.
      if (store.get() === edits) {
        // Compared by identity with the edits of the render that was submitted. If they differ,
        // the form stays open and keeps the newer text, although the toast has already told of the
        // save.
        clear();
        onClose();
      }
    } catch (failure) {
      onError(failure);
    }
    // Also after a failure, so that the same text can be sent again.
    setSaving(false);
  }
  return (
    <section className={panel.panel} aria-labelledby="trivia-question">
      <header className={panel.head}>
        <h2 id="trivia-question">{question ? translate('Edit question') : translate('New question')}</h2>
      </header>
      <form className={panel.form} onSubmit={(event) => void save(event)}>
        <TextField
          autoFocus
          dir="auto"
          label={translate('Question')}
          maxLength={gameTextLimits.triviaQuestion}
          required
          value={form.question}
          onChange={({ target }) => change({ question: target.value })}
        />
        {answerNames.map((name, index) => (
          <TextField
            key={name}
            dir="auto"
            label={translate(name)}
            maxLength={gameTextLimits.triviaAnswer}
            required
            value={form.answers[index] ?? ''}
            onChange={({ target }) => change({ answers: form.answers.with(index, target.value) })}
          />
        ))}
        <RadioChoices
          legend={translate('Correct answer')}
          name="trivia-correct"
          value={form.correct}
          onChange={(correct) => change({ correct })}
          options={correctAnswerChoices()}
        />
        <ErrorNotice error={error} />
        <footer>
          <Button type="submit" busy={isSaving}>
            {question ? translate('Save question') : translate('Add question')}
          </Button>
          <Button
            variant="secondary"
            onClick={() => {
              // The edits outlive the form, so without this the cancelled text would be back the
              // next time the question is opened.
              clear();
              onClose();
            }}
          >
            {translate('Cancel')}
          </Button>
        </footer>
      </form>
    </section>
  );
}
