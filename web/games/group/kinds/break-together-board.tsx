/*
 * Draws a break that people spend in pairs: a countdown or an end notice, the list of pairs, and a
 * note when somebody is still without a partner. It keeps no state of its own, so everything
 * follows from the view, the time left and the callbacks handed in. The viewer and their partner
 * together make the key into the started games. Whether an entry is found there decides between
 * offering games and linking to the one already begun.
 */
import { Link } from 'react-router';
import { pairKey } from '#shared/games/pair-key.ts';
import type { BreakGameKind } from '#shared/vocabulary/games.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { minutesText } from '#web/foundation/countdown.tsx';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { GameButton } from '../../card/game-button.tsx';
import { type BoardProps, youOrName } from '../board-props.ts';
import style from './party.module.css';

/**
 * The texts stay keys here and go through `translate` only when the buttons are drawn.
 */
const breakGameOffers: readonly { kind: BreakGameKind; text: Word }[] = [
  { kind: 'xo', text: wordKey('Play Noughts & Crosses') },
  { kind: 'rps', text: wordKey('Play Rock Paper Scissors') },
  { kind: 'five', text: wordKey('Play Five in a Row') },
  { kind: 'code', text: wordKey('Play Code Crack') },
];

type BreakProps = Omit<BoardProps<'break'>, 'send' | 'canMove'> & {
  conversationId: string;
  busy: boolean;
  onPlay: (kind: BreakGameKind) => void;
};

/** Ten minutes off, in pairs. */
export function BreakTogetherBoard({ view, me, left, names, conversationId, busy, onPlay }: BreakProps) {
  const { endsAt, pairs, waiting, partner, started } = view;
  // A break without an end time counts as over, just like one whose clock has reached 0.
  const isOver = endsAt === null || left === 0;
  // Undefined both for a viewer without a partner and for a pair with nothing started, which is
  // why the offers below test `partner` as well. A found value ends up in the `#msg-` part of the
  // chat link.
  const game = me !== null && partner !== null ? started[pairKey(me, partner)] : undefined;
  const name = (id: string) => youOrName({ names, me }, id);
  return (
    <div className={style.party}>
      {isOver ? (
        <p className={style.large}>{translate('Break over. Back to work.')}</p>
      ) : (
        <p role="timer" aria-live="off" className={style.clock}>
          {translate('Ends in {time}', { time: minutesText(left) })}
        </p>
      )}
      {pairs.length > 0 && (
        <ul aria-label={translate('Pairs')} className={style.pairs}>
          {pairs.map((pair) => {
            // The viewer comes first in their own pair: with `me` as 'b', the pair ['a', 'b'] is
            // read as b and a. `toReversed` makes a copy, so the view is left as it was, and the
            // list key keeps the original order.
            const [a, b] = pair[1] === me ? pair.toReversed() : pair;
            return (
              <li key={pairKey(...pair)}>
                {translate('{a} and {b}', { a: name(a ?? ''), b: name(b ?? '') })}
              </li>
            );
          })}
        </ul>
      )}
      {waiting !== null && <p>{translate('Waiting for one more')}</p>}
      {!isOver && partner !== null && !game && (
        <div className={style.offers}>
          {breakGameOffers.map(({ kind, text }) => (
            <GameButton key={kind} variant="secondary" off={busy} onClick={() => onPlay(kind)}>
              {translate(text)}
            </GameButton>
          ))}
        </div>
      )}
      {!isOver && game && (
        <p>
          <Link to={`/app/chat/${conversationId}#msg-${game}`} className={text.link}>
            {translate('Open your game')}
          </Link>
        </p>
      )}
    </div>
  );
}
