/*
 * Shows a race from one four-letter word to another: the player's own ladder, a form for the next
 * step, and how the others are doing. All of it is drawn from `view`, and the board keeps no state
 * of its own. A step or an undo goes out through `send`, and the ladder grows or shrinks when a
 * new `view` comes in. Once `results` is there, everybody's ladder takes the place of the player's
 * own and of the progress list.
 */
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { AnswerForm } from '../answer-form.tsx';
import { type BoardProps, youOrName } from '../board-props.ts';
import style from './race.module.css';
import { RaceClock } from './race-parts.tsx';

/**
 * Tests the form of a word and nothing else, not whether just one letter differs from the last
 * step. Capitals pass because the word is put in lower case when it is sent.
 */
const FOUR_LETTERS = /^[a-z]{4}$/i;
/**
 * `chain(['cold', 'cord'])` gives "COLD -> CORD". It serves both the task in the head and the
 * finished ladders, where the caller puts the start word in front.
 */
const chain = (words: readonly string[]) => words.map((word) => word.toUpperCase()).join(' -> ');

/**
 * One step has a phrase of its own, and every other number, 0 included, takes the one with
 * `{count}`.
 */
const stepsText = (count: number) =>
  count === 1 ? translate('1 step') : translate('{count} steps', { count });
const doneText = (count: number) =>
  count === 1 ? translate('done in 1 step') : translate('done in {count} steps', { count });

/** From one word to another, a letter at a time. */
export function WordLadderBoard({ view, me, canMove, left, names, send }: BoardProps<'ladder'>) {
  const { from, to, par, endsAt, mine, done, others, results } = view;
  // Steps can be taken only while the race runs for this player: not after finishing, not once
  // there are results, and not while no end is set.
  const isOn = canMove && !results && !done && endsAt !== null;
  // The start word is not in `mine`, so this is the number of steps: after 'cord' and 'card' it is
  // 2. At 0 there is nothing to undo, and that button is disabled.
  const count = mine.length;
  return (
    <div className={style.race}>
      <p className={style.head}>
        <span>
          <b dir="ltr">{chain([from, to])}</b> {translate('(par {par})', { par })}
        </span>
        <RaceClock left={left} isOver={results !== null} />
      </p>
      {!results && me !== null && (
        <ol aria-label={translate('Your ladder')} className={style.ladder}>
          <li>
            {from.toUpperCase()} {translate('(start)')}
          </li>
          {mine.map((word, place) => (
            // oxlint-disable-next-line react/no-array-index-key -- one may come by the same word twice
            <li key={place}>{word.toUpperCase()}</li>
          ))}
        </ol>
      )}
      {done && !results && (
        <p className={style.done}>
          {count === 1 ? translate('Done in 1 step') : translate('Done in {count} steps', { count })}
        </p>
      )}
      {isOn && (
        <div className={style.row}>
          <AnswerForm
            label={translate('Next word')}
            placeholder={translate('Next word')}
            button={translate('Step')}
            maxLength={4}
            isReady={(word) => FOUR_LETTERS.test(word)}
            onSend={(word) => send({ type: 'step', word: word.toLowerCase() })}
          />
          <Button variant="ghost" disabled={count === 0} onClick={() => void send({ type: 'undo' })}>
            {translate('Undo')}
          </Button>
        </div>
      )}
      {results ? (
        <ul aria-label={translate('Ladders')} className={style.steps}>
          {results.map(({ id, steps }) => (
            <li key={id}>
              <b dir="auto">{youOrName({ names, me }, id)}</b>:{' '}
              {steps ? <span dir="ltr">{chain([from, ...steps])}</span> : translate('did not finish')}
            </li>
          ))}
        </ul>
      ) : (
        <ul aria-label={translate("Others' progress")} className={style.others}>
          {others.map(({ id, done, steps }) => (
            <li key={id}>
              <b dir="auto">{youOrName({ names, me }, id)}</b> {done ? doneText(steps) : stepsText(steps)}
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
