/*
 * Shows the rounds of a code-breaking game, with guesses and hints, and below them an entry for
 * the viewer whose turn it is. What the viewer has to do is worked out from the last round alone.
 * The entry hands back a finished code, which goes out as a 'set' or a 'guess' move.
 */
import { otherPlayer } from '#shared/games/game-rules.ts';
import type { CodeRound } from '#shared/records/games.ts';
import { codeGuessLimit } from '#shared/vocabulary/games.ts';
import { translate } from '#web/foundation/words.ts';
import type { BoardProps } from './board-props.ts';
import style from './code-crack-board.module.css';
import { CodeEntry } from './code-entry.tsx';
import { Peg } from './peg.tsx';

/**
 * Stands in for a code that is null, so that a round shows four places from the start.
 */
const HIDDEN = [null, null, null, null];
/**
 * A round ends when it is solved or when the guesses are used up, whichever comes first.
 */
const isOver = ({ solved, guesses }: CodeRound) => solved || guesses.length >= codeGuessLimit;

type Props = BoardProps<'code'>;

export function CodeCrackBoard({ id, board, me, canMove, busy, finished, names, onMove }: Props) {
  const { rounds } = board;
  const last = rounds.at(-1);
  // Without any round the first comparison fails, because undefined is neither a seat nor null, so
  // last.code is not read.
  const isSetting = last?.setter === me && last.code === null;
  // This is also true for someone watching, whose null differs from the setter. The entry below
  // therefore asks for me !== null as well.
  const isGuessing = last !== undefined && last.setter !== me && !isOver(last);
  // The stage changes with each new round or guess: in round 2 the counts go from "2 3" to "2 4"
  // once the fourth guess is on the board, and the entry begins afresh.
  return (
    <>
      {rounds.map((round, place) => (
        <Round
          // oxlint-disable-next-line react/no-array-index-key -- a round is known by its number
          key={place}
          round={round}
          n={place + 1}
          me={me}
          names={names}
        />
      ))}
      {me !== null && canMove && !finished && (isSetting || isGuessing) && (
        <CodeEntry
          stage={[id, me, rounds.length, last.guesses.length].join(' ')}
          label={isSetting ? translate('Set code') : translate('Guess|noun')}
          busy={busy}
          onSubmit={(code) => onMove({ type: isSetting ? 'set' : 'guess', code })}
        />
      )}
    </>
  );
}

type RoundProps = Pick<Props, 'me' | 'names'> & { round: CodeRound; n: number };

function Round({ round, n, me, names }: RoundProps) {
  const { setter, code, guesses } = round;
  // The names are looked up by seat. The heading has three forms: the viewer set the code, the
  // viewer watches, or the viewer guesses. The watcher must be told apart before the last form,
  // which says "You".
  const values = { n, setter: names[setter], guesser: names[otherPlayer(setter)] };
  const heading =
    setter === me
      ? translate('Round {n}: You set the code, {guesser} guesses', values)
      : me === null
        ? translate('Round {n}: {setter} sets the code, {guesser} guesses', values)
        : translate('Round {n}: {setter} sets the code, You guess', values);
  return (
    <section aria-label={translate('Round {n}', { n })} className={style.round}>
      <p className={style.heading}>{heading}</p>
      <div className={style.pegs}>
        <Pegs code={code ?? HIDDEN} />
      </div>
      {/* Who guesses waits for the hints, and the badge does not tell them. */}
      <ol aria-live={me === null ? 'off' : 'polite'} className={style.guesses}>
        {guesses.map(({ code: guess, exact, colour }, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- a guess is known by its number
          <li key={place} className={style.pegs}>
            <span>{place + 1}.</span>
            <Pegs code={guess} />
            <span>{translate('exact {exact}, colour {colour}', { exact, colour })}</span>
          </li>
        ))}
      </ol>
      <p className={style.foot}>{footText(round)}</p>
    </section>
  );
}

const Pegs = ({ code }: { code: readonly (number | null)[] }) => (
  <span className={style.pegs}>
    {code.map((colour, place) => (
      // oxlint-disable-next-line react/no-array-index-key -- a peg is known by its place
      <Peg key={place} colour={colour} />
    ))}
  </span>
);

/**
 * Solved is tested first, so a code found with the very last guess still counts as solved.
 */
function footText(round: CodeRound): string {
  const count = round.guesses.length;
  if (round.solved) {
    return count === 1 ? translate('Solved in 1 guess') : translate('Solved in {count} guesses', { count });
  }
  // As solved is ruled out here, isOver can now be true only because the limit was reached.
  return isOver(round)
    ? translate('Not solved in {count} guesses', { count })
    : translate('{count} of {limit} guesses', { count, limit: codeGuessLimit });
}
