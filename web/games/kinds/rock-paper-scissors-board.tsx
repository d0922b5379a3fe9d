/*
 * Shows the three pick buttons to a player while the game runs, then the wins and a line of text
 * for each round. A pick on its way counts as the player's own before the board has it.
 * `roundText` tells both picks only once both are known, and until then says who is being waited
 * for.
 */
import { Hand, HandFist, Scissors } from 'lucide-react';
import type { ReactNode } from 'react';
import { otherPlayer } from '#shared/games/game-rules.ts';
import type { RpsPick, RpsRound } from '#shared/records/games.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { translate } from '#web/foundation/words.ts';
import { GameButton } from '../card/game-button.tsx';
import { activeSeat, type BoardProps, shownNames } from './board-props.ts';
import style from './rock-paper-scissors-board.module.css';

const picks: readonly { pick: RpsPick; label: Word; icon: ReactNode }[] = [
  { pick: 'rock', label: wordKey('Rock'), icon: <HandFist /> },
  { pick: 'paper', label: wordKey('Paper'), icon: <Hand /> },
  { pick: 'scissors', label: wordKey('Scissors'), icon: <Scissors /> },
];
/**
 * Lower case, for use inside the sentence about a round; the buttons have their own capitalised
 * labels.
 */
const pickWords: Record<RpsPick, Word> = {
  rock: wordKey('rock'),
  paper: wordKey('paper'),
  scissors: wordKey('scissors'),
};

/**
 * A pick is null while there is none, and 'hidden' when it was made but may not be shown yet. As a
 * type guard this lets `roundText` look both picks up in `pickWords`.
 */
const isKnown = (pick: RpsRound['picks'][number]): pick is RpsPick => pick !== null && pick !== 'hidden';

type Props = BoardProps<'rps'>;

export function RockPaperScissorsBoard({ board, sent, onMove, ...given }: Props) {
  const { me, finished } = given;
  const { rounds, wins } = board;
  const names = shownNames(given);
  const isActive = activeSeat(given) !== null;
  // The move on its way wins over the last round's pick, so the pressed button changes at once. An
  // onlooker has none.
  const own = sent?.pick ?? (me === null ? null : rounds.at(-1)?.picks[me]);
  // One that nobody began does not count.
  const played =
    finished && rounds.at(-1)?.picks.every((pick) => pick === null) ? rounds.slice(0, -1) : rounds;
  return (
    <>
      {me !== null && !finished && (
        <div role="group" aria-label={translate('Your pick')} className={style.picks}>
          {picks.map(({ pick, label, icon }) => (
            <GameButton
              key={pick}
              variant="secondary"
              size="md"
              icon={icon}
              aria-pressed={own === pick}
              off={!isActive}
              onClick={() => onMove({ pick })}
            >
              {translate(label)}
            </GameButton>
          ))}
        </div>
      )}
      <p className={style.wins}>
        {translate('Wins: {first} {firstWins}, {second} {secondWins}', {
          first: names[0],
          firstWins: wins[0],
          second: names[1],
          secondWins: wins[1],
        })}
      </p>
      {/* Here the badge alone does not tell how it went. */}
      <ol aria-live={me === null ? 'off' : 'polite'} className={style.rounds}>
        {played.map((round, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- a round is known by its number
          <li key={place}>{roundText(round, place + 1, given, names)}</li>
        ))}
      </ol>
    </>
  );
}

/**
 * Picks, names and winner all go by seat. Rock against scissors with `winner` 0 in round 2 gives
 * the first name, rock, the second name, scissors, and then that the first one won; a null winner
 * is a tie.
 */
function roundText(
  { picks: [first, second], winner }: RpsRound,
  n: number,
  { me, names }: Pick<Props, 'me' | 'names'>,
  shown: readonly [string, string],
): string {
  if (isKnown(first) && isKnown(second)) {
    return translate('Round {n}: {first} {firstPick}, {second} {secondPick} - {result}', {
      n,
      first: shown[0],
      firstPick: translate(pickWords[first]),
      second: shown[1],
      secondPick: translate(pickWords[second]),
      result: winner === null ? translate('Tie') : translate('{name} won', { name: shown[winner] }),
    });
  }
  // Any pick counts here, 'hidden' too, as it is a string that is not empty. Only null asks the
  // player to pick.
  const text =
    me === null
      ? translate('Both pick in secret')
      : [first, second][me]
        ? translate('You picked, waiting for {name}', { name: names[otherPlayer(me)] })
        : translate('Pick in secret');
  return translate('Round {n}: {text}', { n, text });
}
