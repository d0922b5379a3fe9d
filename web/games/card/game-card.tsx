/*
 * Shows a game between two colleagues as a card in the chat. `useGame` takes the message and its
 * card and gives back the game to show, along with `act`, through which both the board's moves and
 * the buttons go. An invitation shows what the game is about, and any later state shows the board.
 * Which buttons appear is read from the game's own `can`, and only the question before resigning
 * is state kept here.
 */
import { type ReactNode, useState } from 'react';
import type { ChatGame } from '#shared/records/games.ts';
import type { CardProps } from '#web/chat/public/in-chat.ts';
import look from '#web/foundation/look/card.module.css';
import { classes } from '#web/foundation/look/classes.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import { gameAbout, gameName, recessGameIcons } from '../catalogue.ts';
import { TwoPlayerGameBoard } from '../kinds/two-player-game-board.tsx';
import type { GameAction } from '../queries.ts';
import { GameButton } from './game-button.tsx';
import style from './game-card.module.css';
import { gameStatus, metaText, resultText } from './game-words.ts';
import { useGame } from './use-game.ts';

type GameCardProps = Pick<CardProps<ChatGame>, 'card' | 'message'>;

/** A game of two colleagues in the conversation, with what the viewer may do in it now. */
export function GameCard({ card, message }: GameCardProps) {
  // All that follows reads this `game` and not `card`: after a move the hook can be ahead of what
  // the message brought.
  const { game, act, busy, sent } = useGame(message, card);
  const { kind, state } = game;
  const status = gameStatus(game);
  const Icon = recessGameIcons[kind];
  // Can still be undefined for a finished game, if it has no result; the line is then left out.
  const result = state === 'finished' ? resultText(game) : undefined;

  return (
    <section
      tabIndex={-1}
      aria-label={translate('Game: {name}', { name: translate(gameName(kind)) })}
      // The list of messages reads out what changes in it: of a game only how it stands.
      aria-live="off"
      className={classes(
        look.card,
        style.game,
        state === 'finished' && style.closed,
        state === 'finished' && game.moveCount === 0 && style.unplayed,
      )}
    >
      <header className={style.head}>
        <h2 className={look.title}>
          <Icon />
          <span>{translate(gameName(kind))}</span>
        </h2>
        <span role="status">
          <Badge tone={status.tone}>
            <span className={style.status}>{status.text}</span>
          </Badge>
        </span>
        <p className={style.meta}>{metaText(game)}</p>
      </header>
      {state === 'invited' ? (
        <p className={style.about}>{translate(gameAbout(kind))}</p>
      ) : (
        <TwoPlayerGameBoard
          id={message.id}
          game={game}
          busy={busy}
          sent={sent}
          onMove={(move) => void act('move', move)}
        />
      )}
      {result && <p className={style.result}>{result}</p>}
      <Actions game={game} busy={busy} onPress={(action) => void act(action)} />
    </section>
  );
}

type ActionsProps = {
  game: ChatGame;
  busy: boolean;
  onPress: (action: GameAction) => void;
};

/**
 * Resigning takes two presses: the first only puts the question, and the second sends it. The
 * focus then goes to the button that keeps the game, so pressing Enter again does not resign.
 */
function Actions({ game: { can, version }, busy, onPress }: ActionsProps): ReactNode {
  /** The version for which the question stands. */
  const [asksAt, setAsksAt] = useState<number | null>(null);
  const { join, decline, cancel, resign, rematch } = can;
  // Leaves out the footer when there is nothing to press. It has to stay below `useState`, as
  // hooks must run on each render.
  if (![join, decline, cancel, resign, rematch].includes(true)) return null;
  // The question lapses by itself when the game moves on. Asked at version 12, it is gone at 13,
  // and the plain button is back if resigning is still allowed.
  const isAsking = resign && asksAt === version;
  return (
    <footer className={style.actions}>
      {join && (
        <GameButton off={busy} onClick={() => onPress('join')}>
          {translate('Join')}
        </GameButton>
      )}
      {decline && (
        <GameButton variant="ghost" off={busy} onClick={() => onPress('decline')}>
          {translate('Decline')}
        </GameButton>
      )}
      {cancel && (
        <GameButton variant="ghost" off={busy} onClick={() => onPress('cancel')}>
          {translate('Cancel invitation')}
        </GameButton>
      )}
      {resign && !isAsking && (
        <GameButton variant="danger" off={busy} onClick={() => setAsksAt(version)}>
          {translate('Resign')}
        </GameButton>
      )}
      {isAsking && (
        <>
          <span>{translate('Resign this game?')}</span>
          <GameButton
            variant="danger"
            off={busy}
            onClick={() => {
              // Takes the question back before sending, so that it does not stand open again if
              // the game stays at this version.
              setAsksAt(null);
              onPress('resign');
            }}
          >
            {translate('Yes, resign')}
          </GameButton>
          <GameButton variant="ghost" autoFocus off={busy} onClick={() => setAsksAt(null)}>
            {translate('Keep playing')}
          </GameButton>
        </>
      )}
      {rematch && (
        <GameButton variant="secondary" off={busy} onClick={() => onPress('rematch')}>
          {translate('Rematch')}
        </GameButton>
      )}
    </footer>
  );
}
