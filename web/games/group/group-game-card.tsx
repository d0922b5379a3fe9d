import { type ReactNode, useRef, useState } from 'react';
import type { GroupGame } from '#shared/records/group-games.ts';
import type { CardProps } from '#web/chat/public/in-chat.ts';
import { minutesText, useSecondsUntil } from '#web/foundation/countdown.tsx';
import look from '#web/foundation/look/card.module.css';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { onThisClock } from '#web/foundation/server-clock.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { useInSight } from '#web/foundation/ui/use-in-sight.ts';
import { translate } from '#web/foundation/words.ts';
import { GameButton } from '../card/game-button.tsx';
import card from '../card/game-card.module.css';
import { gameAbout, gameName, recessGameIcons } from '../catalogue.ts';
import style from './group-game.module.css';
import { GroupGameBoard } from './group-game-board.tsx';
import { groupStatus, hasScores, playersText } from './group-words.ts';
import type { GroupAction } from './queries.ts';
import { useGroupGame } from './use-group-game.ts';
import { useSteadyHeight } from './use-steady-height.ts';

type GroupGameCardProps = Pick<CardProps<GroupGame>, 'card' | 'message'>;

/** A game for everybody in the conversation, with what the viewer may do in it now. */
export function GroupGameCard({ card: given, message }: GroupGameCardProps) {
  const frame = useRef<HTMLElement>(null);
  const isInSight = useInSight(frame);
  const { game, act, acting, send } = useGroupGame(message.id, given, isInSight);
  const { kind, life, host, players, can } = game;
  const membershipId = useMe().me.membership?.id ?? null;
  const me = game.me ? membershipId : null;
  const endsAt = game.endsAt ? onThisClock(Date.parse(game.endsAt)) : 0;
  const left = useSecondsUntil(endsAt, isInSight);
  const names = new Map(
    [host, ...players.map(({ person }) => person)].map((one) => [one.membershipId, one.name]),
  );
  const status = groupStatus(game);
  const name = translate(gameName(kind));
  const Icon = recessGameIcons[kind];
  const hasClock = (kind === 'place' || kind === 'cages') && life === 'playing' && game.endsAt !== null;

  return (
    <section
      ref={frame}
      tabIndex={-1}
      aria-label={translate('Game: {name}', { name })}
      // The list of messages reads out what changes in it: here only what is worth it is.
      aria-live="off"
      className={classes(look.card, card.game, life === 'finished' && card.closed)}
    >
      <header className={card.head}>
        <h2 className={look.title}>
          <Icon />
          <span>{name}</span>
        </h2>
        <span role="status">
          <Badge tone={status.tone}>
            <span className={card.status}>{status.text}</span>
          </Badge>
        </span>
        <p className={card.meta}>
          {playersText(game)}
          {hasClock && (
            <>
              {' · '}
              <span role="timer">{minutesText(left)}</span>
            </>
          )}
        </p>
      </header>
      {kind !== 'break' && <Players game={game} me={me} />}
      {life === 'open' ? (
        <p className={card.about}>{translate(gameAbout(kind))}</p>
      ) : (
        <Steady>
          <GroupGameBoard
            {...{ game, me, left, names, send }}
            conversationId={message.conversationId}
            canMove={can.move && me !== null}
            isOver={life === 'finished'}
            busy={acting !== null}
            onPlay={(chosen) => void act('play', chosen)}
          />
          {life === 'finished' && game.outcome === 'done' && kind !== 'break' && (
            <Standings game={game} me={me} />
          )}
        </Steady>
      )}
      <Actions game={game} busy={acting !== null} onPress={(action) => void act(action)} />
    </section>
  );
}

function Steady({ children }: { children: ReactNode }) {
  const ref = useRef<HTMLDivElement>(null);
  useSteadyHeight(ref);
  return (
    <div ref={ref} className={style.steady}>
      {children}
    </div>
  );
}

type OfGame = { game: GroupGame; me: string | null };

const Players = ({ game, me }: OfGame) => (
  <ul aria-label={translate('Players')} className={style.players}>
    {game.players.map(({ person: { membershipId, name }, score }) => (
      <li key={membershipId} className={classes(style.player, membershipId === me && style.mine)}>
        <span dir="auto">{name}</span>
        {hasScores(game) && ` ${score}`}
      </li>
    ))}
  </ul>
);

const Standings = ({ game: { players }, me }: OfGame) => (
  <ol aria-label={translate('Standings')} className={style.standings}>
    {players
      .toSorted((a, b) => (a.rank ?? Infinity) - (b.rank ?? Infinity) || 0)
      .map(({ person: { membershipId, name }, score, rank }) => (
        <li key={membershipId}>
          <span>{rank === null ? '-' : `${rank}.`}</span>
          <span dir="auto" title={name} className={text.clip}>
            {membershipId === me ? translate('You') : name}
          </span>
          <b>{score}</b>
        </li>
      ))}
  </ol>
);

type ActionsProps = { game: GroupGame; busy: boolean; onPress: (action: GroupAction) => void };

function Actions({ game: { can, players }, busy, onPress }: ActionsProps): ReactNode {
  const [isLeaving, setLeaving] = useState(false);
  const { join, start, cancel, leave } = can;
  if (!join && !start && !cancel && !leave) return null;
  const count = players.length;
  return (
    <footer className={card.actions}>
      {join && (
        <GameButton off={busy} onClick={() => onPress('join')}>
          {translate('Join')}
        </GameButton>
      )}
      {start && (
        <GameButton off={busy} onClick={() => onPress('start')}>
          {count === 1
            ? translate('Start with 1 player')
            : translate('Start with {count} players', { count })}
        </GameButton>
      )}
      {cancel && (
        <GameButton variant="ghost" off={busy} onClick={() => onPress('cancel')}>
          {translate('Cancel')}
        </GameButton>
      )}
      {leave && !isLeaving && (
        <GameButton variant="ghost" off={busy} onClick={() => setLeaving(true)}>
          {translate('Leave')}
        </GameButton>
      )}
      {leave && isLeaving && (
        <>
          <span>{translate('Leave this game?')}</span>
          <GameButton
            variant="danger"
            off={busy}
            onClick={() => {
              setLeaving(false);
              onPress('leave');
            }}
          >
            {translate('Yes, leave')}
          </GameButton>
          <GameButton variant="ghost" autoFocus off={busy} onClick={() => setLeaving(false)}>
            {translate('Stay')}
          </GameButton>
        </>
      )}
    </footer>
  );
}
