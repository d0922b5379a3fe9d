/*
 * Shows a contest in rounds, where players combine given numbers into a target. The open round
 * with its answer form stands above a list of the rounds before it, and goes away when the game is
 * over. Both parts read the same history: the list shows all of it, and the round borrows its last
 * entry while the next one is awaited. An answer is sent as typed text and is not worked out here.
 */
import { gameTextLimits } from '#shared/vocabulary/games.ts';
import { translate } from '#web/foundation/words.ts';
import { AnswerForm } from '../answer-form.tsx';
import { type BoardProps, youOrName } from '../board-props.ts';
import style from './race.module.css';
import { TimeLeft } from './race-parts.tsx';

/** Four numbers and a target: the first right answer wins the round. */
export function TargetNumberBoard(props: BoardProps<'target'>) {
  const { view, me, isOver, names } = props;
  // Oldest first: the place in the list plus 1 is the round's number, and the last entry is taken
  // as the latest round. New rounds have to be added at the end, or both would be wrong.
  const { history } = view;
  // With the game over, the list also loses the class it has beneath an open round.
  return (
    <div className={style.race}>
      {!isOver && <Round {...props} />}
      <div className={isOver ? undefined : style.earlier}>
        {history.length > 0 && (
          <ol aria-label={translate('Earlier rounds')} className={style.steps}>
            {history.map(({ numbers, target, winner, solution }, place) => (
              // oxlint-disable-next-line react/no-array-index-key -- rounds only follow
              <li key={place}>
                {translate('Round {n}: {numbers} to {target}', {
                  n: place + 1,
                  numbers: numbers.join(', '),
                  target,
                })}
                {'. '}
                {winner === null
                  ? translate('Nobody got it. Solution: {solution}', { solution })
                  : translate('{name} got it: {solution}', {
                      name: youOrName({ names, me }, winner),
                      solution,
                    })}
              </li>
            ))}
          </ol>
        )}
      </div>
    </div>
  );
}

/**
 * Kept apart from the list so that it can be left out as a whole when the game ends. It takes the
 * board's props unchanged.
 */
function Round({ view, me, canMove, left, send }: BoardProps<'target'>) {
  const { current, myTries, history } = view;
  // False between rounds and once the clock is at 0. The form then rests but is not disabled,
  // which happens only when the viewer cannot move at all.
  const canAnswer = canMove && current !== null && left > 0;
  // Between two rounds the last one's numbers stay, so that nothing moves.
  const { numbers, target } = current ?? history.at(-1) ?? { numbers: [], target: 0 };
  // Used for the spoken label of the group, so the numbers are heard as one list. Before the first
  // round there is neither a current one nor a last one, so this is empty, no tiles are drawn and
  // the target reads 0.
  const numbersText = numbers.join(', ');
  return (
    <>
      <p className={style.head}>
        {current ? (
          <TimeLeft left={left} />
        ) : (
          <span className={style.time}>{translate('Waiting for the next round.')}</span>
        )}
      </p>
      <div className={style.head}>
        <div
          role="group"
          aria-label={translate('Numbers {numbers}', { numbers: numbersText })}
          className={style.tiles}
          dir="ltr"
        >
          {numbers.map((number, place) => (
            // oxlint-disable-next-line react/no-array-index-key -- the same number may come twice
            <span key={place} className={style.tile}>
              {number}
            </span>
          ))}
        </div>
        <p aria-label={translate('Target {target}', { target })}>
          {translate('Target')} <span className={style.large}>{target}</span>
        </p>
      </div>
      <AnswerForm
        label={translate('Your answer')}
        placeholder={translate('e.g. (8 - 2) x (3 + 1)')}
        button={translate('Answer|button')}
        maxLength={gameTextLimits.sum}
        isResting={!canAnswer}
        disabled={!canMove}
        isReady={(text) => text !== ''}
        onSend={(expr) => send({ type: 'answer', expr })}
      />
      {me !== null && (
        <p className={style.hint}>{translate('Your tries this round: {count}', { count: myTries })}</p>
      )}
    </>
  );
}
