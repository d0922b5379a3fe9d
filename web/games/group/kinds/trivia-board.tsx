/*
 * Runs the screen of a quiz with timed questions, from the lobby through each question to the
 * final scores. The phase and the presence of a question choose what is shown, and the board keeps
 * no state of its own. Pressing an answer sends it with the question's index, and the choice is
 * marked once the view returns it as `mine`. When the view names the correct answer, the same
 * buttons show it and a line below tells how the viewer did.
 */
import { Check } from 'lucide-react';
import { minutesText } from '#web/foundation/countdown.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import type { BoardProps } from '../board-props.ts';
import style from './party.module.css';

type TriviaProps = BoardProps<'trivia'> & {
  /** Ids and scores, the best first. */
  standings: readonly (readonly [id: string, score: number])[];
};

/** Timed questions with four answers. */
export function TriviaBoard({ view, canMove, left, names, standings, send }: TriviaProps) {
  // `i` goes out with every answer, so that a choice is tied to the question it was made for.
  // `mine` and `correct` are places in the list of answers, counted from 0, with null for not
  // there.
  const { phase, question, i, answered: count, mine, correct } = view;
  // A first answer is final, as `mine` is then no longer null. The test is against null because
  // choice 0 is a real answer. The buttons are only marked with `aria-disabled`, which does not
  // stop clicks, so the click handler has to ask this again.
  const canAnswer = canMove && phase === 'ask' && mine === null;
  return (
    <div className={style.party}>
      <div className={classes(style.party, phase !== 'done' && style.stage)}>
        {phase === 'lobby' && <p>{translate('Waiting for the host to start.')}</p>}
        {phase === 'done' && <p className={style.large}>{translate('Game over.')}</p>}
        {phase !== 'lobby' && phase !== 'done' && !question && (
          <p className={style.large}>{translate('Get ready.')}</p>
        )}
        {phase !== 'lobby' && phase !== 'done' && question && (
          <>
            <p className={style.clock} aria-live="off">
              {phase === 'ask' && <span role="timer">{minutesText(left)}</span>}
              {phase === 'ask' && ' · '}
              {translate('{count} answered', { count })}
            </p>
            <p className={style.question} dir="auto" aria-live="polite">
              {question.q}
            </p>
            <div role="group" aria-label={translate('Answers')} className={style.answers}>
              {question.answers.map((answer, choice) => (
                <button
                  // oxlint-disable-next-line react/no-array-index-key -- two answers may read the same
                  key={choice}
                  type="button"
                  aria-label={labelOf(choice, answer, choice === correct, choice === mine)}
                  aria-disabled={!canAnswer || undefined}
                  className={classes(
                    style.answer,
                    choice === correct && style.right,
                    choice === mine && style.chosen,
                  )}
                  onClick={() => canAnswer && void send({ type: 'answer', i, choice })}
                >
                  <span>{letterOf(choice)}.</span>
                  <span dir="auto">{answer}</span>
                  {choice === correct && <Check />}
                </button>
              ))}
            </div>
          </>
        )}
        {question && (
          <p role="status" className={style.result}>
            {phase !== 'ask' && correct !== null && resultText(mine, correct)}
          </p>
        )}
      </div>
      {standings.length > 0 && (
        <ol aria-label={translate('Scores')} className={style.scores}>
          {standings.map(([id, score]) => (
            <li key={id}>
              <span dir="auto">{names.get(id) ?? translate('Someone')}</span> <b>{score}</b>
            </li>
          ))}
        </ol>
      )}
    </div>
  );
}

/**
 * 0 gives A and 3 gives D; a place beyond the fourth gives an empty string. It may stand below the
 * board because it is first called when the board is drawn, after the module has loaded.
 */
const letterOf = (choice: number) => 'ABCD'.charAt(choice);

/**
 * Says in words what the classes and the check mark show by sight. The case where both hold has to
 * come first, or a right choice would be read out as correct without being named as the viewer's
 * own.
 */
function labelOf(choice: number, answer: string, isRight: boolean, isMine: boolean): string {
  const values = { letter: letterOf(choice), answer };
  if (isRight && isMine) return translate('{letter}: {answer}, correct answer, your answer', values);
  if (isRight) return translate('{letter}: {answer}, correct answer', values);
  if (isMine) return translate('{letter}: {answer}, your answer', values);
  // Holds only the letter and the answer, with no words to translate.
  return `${values.letter}: ${answer}`;
}

/**
 * Called only outside the asking phase and with a known correct answer. The paragraph around it
 * stays in place, empty, during the question, so a screen reader notices when the text arrives.
 */
function resultText(mine: number | null, correct: number): string {
  // Comes first because null equals no choice, and someone who did not answer would otherwise be
  // told "Not this time."
  if (mine === null) return translate('You did not answer.');
  return mine === correct ? translate('You got it.') : translate('Not this time.');
}
