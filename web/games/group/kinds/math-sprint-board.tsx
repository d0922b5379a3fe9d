/*
 * Shows timed sums one at a time, with the viewer's right and wrong counts and how far the others
 * have come. Typed text passes through `answerIn` twice: first to tell the form whether it may be
 * sent, then to become the number given to `onAnswer`. The board keeps no state, so the next sum
 * appears when the view brings it.
 */
import { translate } from '#web/foundation/words.ts';
import { AnswerForm } from '../answer-form.tsx';
import { type BoardProps, nameOf } from '../board-props.ts';
import type { Arrival } from '../use-group-game.ts';
import style from './race.module.css';
import { TimeLeft } from './race-parts.tsx';

/**
 * The bound holds on both sides of zero, so -9999 is still accepted.
 */
const LARGEST = 9999;

/** What number fields let through and the game does not take stays in the field. */
export function answerIn(text: string): number | null {
  // `Number('')` is 0, so without this test an empty field would count as the answer 0. NaN fails
  // the integer check below instead.
  const answer = text.trim() === '' ? Number.NaN : Number(text);
  // " 12 " gives 12 and "1e3" gives 1000, while "1.5", "abc" and "10000" give null.
  return Number.isInteger(answer) && Math.abs(answer) <= LARGEST ? answer : null;
}

type MathSprintProps = Omit<BoardProps<'sprint'>, 'send'> & {
  /** To the question that is open once the answers before it are there: people type faster than a network. */
  onAnswer: (answer: number) => Promise<Arrival>;
};

/** Quick sums, one after another. */
export function MathSprintBoard({ view, me, canMove, isOver, left, names, onAnswer }: MathSprintProps) {
  const { endsAt, question, right, wrong, others } = view;
  // When this is false the form merely rests, and only a viewer who cannot move gets it disabled.
  // A missing question is read by way of `endsAt`: without an end time the sprint has yet to
  // start, with one the time is up.
  const isOn = canMove && endsAt !== null && left > 0 && question !== null;
  return (
    <div className={style.race}>
      <p className={style.head}>
        {me !== null && (
          <span className={style.hint}>{translate('Right {right}, wrong {wrong}', { right, wrong })}</span>
        )}
        {!isOver && endsAt !== null && <TimeLeft left={left} />}
        {endsAt === null && (
          <span role="timer" aria-live="off" className={style.time}>
            {translate('Starts when the host starts')}
          </span>
        )}
      </p>
      <p className={style.large} dir={question ? 'ltr' : undefined} aria-live={canMove ? 'polite' : 'off'}>
        {question ?? (endsAt === null ? translate('Waiting to start.') : translate('Time is up.'))}
      </p>
      {!isOver && (
        <AnswerForm
          isNumber
          label={translate('Your answer')}
          button={translate('Answer|button')}
          isResting={!isOn}
          disabled={!canMove}
          isReady={(text) => answerIn(text) !== null}
          onSend={(text) => onAnswer(answerIn(text) ?? 0)}
        />
      )}
      <ul aria-label={translate('Others')} className={style.others}>
        {others.map(({ id, right, i }) => (
          <li key={id}>
            <b dir="auto">{nameOf(names, id)}</b>{' '}
            {translate('{right} right, on question {n}', { right, n: i + 1 })}
          </li>
        ))}
      </ul>
    </div>
  );
}
