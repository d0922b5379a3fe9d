/*
 * Shows the puzzles one at a time and sends all answers in a single request at the end. The number
 * of stored answers decides which puzzle is on screen, so storing one moves on to the next. The
 * last answer is not stored but goes straight into the mutation, so the last puzzle stays in view
 * and can be answered again after an error.
 */
import { useMutation } from '@tanstack/react-query';
import { type MouseEvent, useState } from 'react';
import type { DailyWarmup, WarmupAnswer, WarmupPuzzle } from '#shared/records/recess.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import style from './daily.module.css';
import { finishWarmup } from './queries.ts';
import { RememberSquares } from './remember-squares.tsx';

const LONGEST_SECONDS = 3600;

type WarmupRunProps = Pick<DailyWarmup, 'day' | 'puzzles'> & { onDone: () => void };

/** One puzzle after the other. The last answer sends them all, and is asked for again when they did not arrive. */
export function WarmupRun({ day, puzzles, onDone }: WarmupRunProps) {
  const [answers, setAnswers] = useState<readonly WarmupAnswer[]>([]);
  // Read once, when the component mounts, so later renders do not restart the clock.
  const [began] = useState(() => Date.now());
  const sending = useMutation({ mutationFn: finishWarmup, onSuccess: onDone });
  const number = answers.length + 1;
  const puzzle = puzzles[answers.length];
  // With an empty list there is no first puzzle, and nothing is shown. The hooks stand above this
  // return because React needs them to run in the same order on every render.
  if (!puzzle) return null;

  function answer(given: WarmupAnswer) {
    const all = [...answers, given];
    if (all.length < puzzles.length) {
      setAnswers(all);
      return;
    }
    // Whole seconds, kept from 0 to 3600. 95,400 ms become 95, two hours in an open tab become
    // 3600, and a device clock that was set back gives 0 instead of a negative number.
    const seconds = Math.min(LONGEST_SECONDS, Math.max(0, Math.round((Date.now() - began) / 1000)));
    sending.mutate({ day, answers: all, seconds });
  }
  // The heading has the number as its key, so each puzzle mounts a new one and `takeFocus` runs
  // again. `takeFocus` is defined outside the component and stays the same function, so a render
  // for sending or an error does not move the focus.
  return (
    <>
      <h3 key={number} ref={takeFocus} tabIndex={-1} className={style.number}>
        {translate('Puzzle {n} of {total}', { n: number, total: puzzles.length })}
      </h3>
      <ErrorNotice error={sending.error} />
      <div className={style.puzzle}>
        {puzzle.type === 'grid' ? (
          <RememberSquares key={number} {...puzzle} isSending={sending.isPending} onAnswer={answer} />
        ) : (
          <Choices puzzle={puzzle} isSending={sending.isPending} onAnswer={answer} />
        )}
      </div>
    </>
  );
}

/** The button that was pressed is gone. */
const takeFocus = (heading: HTMLElement | null) => heading?.focus({ preventScroll: true });

type ChoicesProps = {
  puzzle: Exclude<WarmupPuzzle, { type: 'grid' }>;
  isSending: boolean;
  onAnswer: (answer: WarmupAnswer) => void;
};

/**
 * Keeps no state, so unlike the grid it needs no key to start afresh. `event.detail` is 0 for the
 * keyboard and 1 for a single click, and both count.
 */
function Choices({ puzzle, isSending, onAnswer }: ChoicesProps) {
  const { question, choices } = asked(puzzle);
  // The second press of a double click would answer the next puzzle.
  const press = (event: MouseEvent, answer: WarmupAnswer) => event.detail < 2 && onAnswer(answer);
  return (
    <>
      <p>{question}</p>
      {puzzle.type === 'next' && (
        <p className={style.sequence}>
          <bdi dir="ltr">{withCommas([...puzzle.seq, '?'])}</bdi>
        </p>
      )}
      <div className={style.choices}>
        {choices.map(({ label, answer }) => (
          <Button
            key={label}
            variant="secondary"
            size="lg"
            disabled={isSending}
            onClick={(event) => press(event, answer)}
          >
            <bdi dir="ltr">{label}</bdi>
          </Button>
        ))}
      </div>
    </>
  );
}

type Asked = { question: string; choices: readonly { label: string | number; answer: WarmupAnswer }[] };

/**
 * What is sent depends on the type: the option itself, a position or a side.
 */
function asked(puzzle: ChoicesProps['puzzle']): Asked {
  if (puzzle.type === 'next') {
    return {
      question: translate('Which number comes next?'),
      choices: puzzle.options.map((option) => ({ label: option, answer: option })),
    };
  }
  if (puzzle.type === 'odd') {
    // The answer is the position, counted from 0: pressing the third item sends 2, not its label.
    return {
      question: translate('Which one does not belong?'),
      choices: puzzle.items.map((item, place) => ({ label: item, answer: place })),
    };
  }
  return {
    question: translate('Which one is bigger?'),
    choices: (['a', 'b'] as const).map((side) => ({ label: puzzle[side], answer: side })),
  };
}
