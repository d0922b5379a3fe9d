import type { GroupGame } from '#shared/records/group-games.ts';
import type { BreakGameKind } from '#shared/vocabulary/games.ts';
import type { BoardProps } from './board-props.ts';
import { AnagramBoard } from './kinds/anagram-board.tsx';
import { BreakTogetherBoard } from './kinds/break-together-board.tsx';
import { CageSumsBoard } from './kinds/cage-sums-board.tsx';
import { LetterGridBoard } from './kinds/letter-grid-board.tsx';
import { MathSprintBoard } from './kinds/math-sprint-board.tsx';
import { NumberPlaceBoard } from './kinds/number-place-board.tsx';
import { TargetNumberBoard } from './kinds/target-number-board.tsx';
import { TriviaBoard } from './kinds/trivia-board.tsx';
import { TwoTruthsBoard } from './kinds/two-truths-board.tsx';
import { WordLadderBoard } from './kinds/word-ladder-board.tsx';
import { SketchBoard } from './sketch/sketch-board.tsx';
import type { useGroupGame } from './use-group-game.ts';

type GroupGameBoardProps = Omit<BoardProps<GroupGame['kind']>, 'view' | 'send'> &
  Pick<ReturnType<typeof useGroupGame>, 'game' | 'send'> & {
    conversationId: string;
    busy: boolean;
    onPlay: (kind: BreakGameKind) => void;
  };

/** The board of the game's kind, with what its viewer may see. */
export function GroupGameBoard({ game, conversationId, busy, onPlay, ...props }: GroupGameBoardProps) {
  if (!game.view) return null;
  switch (game.kind) {
    case 'place':
      return <NumberPlaceBoard {...props} view={game.view} />;
    case 'cages':
      return <CageSumsBoard {...props} view={game.view} />;
    case 'target':
      return <TargetNumberBoard {...props} view={game.view} />;
    case 'sprint':
      return (
        <MathSprintBoard
          {...props}
          view={game.view}
          onAnswer={(answer) =>
            props.send((now) => ({
              type: 'answer',
              i: now.kind === 'sprint' ? (now.view?.i ?? 0) : 0,
              answer,
            }))
          }
        />
      );
    case 'grid':
      return <LetterGridBoard {...props} view={game.view} />;
    case 'ladder':
      return <WordLadderBoard {...props} view={game.view} />;
    case 'anagram':
      return <AnagramBoard {...props} view={game.view} />;
    case 'trivia':
      return <TriviaBoard {...props} view={game.view} standings={standingsOf(game)} />;
    case 'truths':
      return <TwoTruthsBoard {...props} view={game.view} />;
    case 'sketch':
      return <SketchBoard {...props} view={game.view} />;
    case 'break':
      return <BreakTogetherBoard {...props} {...{ conversationId, busy, onPlay }} view={game.view} />;
  }
}

/** The best first; equal ones stay in the order in which they joined. */
const standingsOf = ({ players }: GroupGame) =>
  players
    .toSorted((a, b) => b.score - a.score)
    .map(({ person, score }) => [person.membershipId, score] as const);
