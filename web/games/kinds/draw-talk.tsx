/*
 * Shows the buttons for a draw, depending on who has offered one. Each button sends its kind of
 * draw talk through onMove.
 */
import { type DrawTalk, otherPlayer, type Seat } from '#shared/games/game-rules.ts';
import { translate } from '#web/foundation/words.ts';
import { GameButton } from '../card/game-button.tsx';
import style from './draw-talk.module.css';

type DrawButtonsProps = {
  /**
   * The seat whose offer is open, or null if there is none.
   */
  drawOffer: Seat | null;
  me: Seat | null;
  canMove: boolean;
  busy: boolean;
  finished: boolean;
  variant: 'ghost' | 'secondary';
  onMove: (move: { type: DrawTalk }) => void;
};

/** Offering a draw, and the answer. The row keeps its height, so that the board stays where it is. */
export function DrawButtons({ drawOffer, me, canMove, busy, finished, variant, onMove }: DrawButtonsProps) {
  // Watchers have no seat to answer from, and a finished game has nothing left to agree on.
  if (me === null || finished) return null;
  const button = (type: DrawTalk, label: string, look: 'primary' | 'ghost' | 'secondary' = variant) => (
    <GameButton key={type} variant={look} off={busy} onClick={() => onMove({ type })}>
      {label}
    </GameButton>
  );
  // The viewer's own open offer matches neither condition, so the row is then empty.
  return (
    <div className={style.row}>
      {canMove && drawOffer === otherPlayer(me) && (
        <>
          {button('draw_accept', translate('Accept draw'), 'primary')}
          {button('draw_decline', translate('Decline draw'))}
        </>
      )}
      {canMove && drawOffer === null && button('draw_offer', translate('Offer a draw'))}
    </div>
  );
}
