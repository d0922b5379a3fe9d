/*
 * Lists the viewer's open games, with links that lead to the message of the game in its
 * conversation. The rows come from the query behind useMyGames, and titleOf words the link from
 * the kind of game and whoever it is played with. A badge marks the games that wait for the
 * viewer's move.
 */
import { Link } from 'react-router';
import type { OpenGame } from '#shared/records/recess.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { gameName, isGroupGame } from '../catalogue.ts';
import { useMyGames } from './queries.ts';
import style from './recess-page.module.css';

export function MyGamesCard() {
  // `error` matters just while there is no list: when a later reload fails, the rows that were
  // already there stay.
  const { data: games, error } = useMyGames();
  return (
    <section aria-labelledby="recess-mine" className={panel.panel}>
      <header className={panel.head}>
        <h2 id="recess-mine">{translate('My games')}</h2>
      </header>
      <div className={style.rest}>
        {!games && <ErrorNotice error={error} />}
        {games?.length === 0 && <p className={text.muted}>{translate('No open games.')}</p>}
        {games && games.length > 0 && (
          <ul className={style.games}>
            {games.map((game) => (
              <li key={game.messageId}>
                <Link
                  to={`/app/chat/${game.conversationId}#msg-${game.messageId}`}
                  className={classes(text.link, style.game)}
                >
                  {titleOf(game)}
                </Link>
                {game.yourMove && <Badge tone="good">{translate('Your move')}</Badge>}
              </li>
            ))}
          </ul>
        )}
      </div>
    </section>
  );
}

/**
 * With nobody named, the bare name of the game stands alone. Otherwise a group game puts `other`
 * in brackets, and a game for two says "with".
 */
function titleOf({ kind, with: other }: OpenGame): string {
  const name = translate(gameName(kind));
  if (other === null) return name;
  return isGroupGame(kind)
    ? translate('{name} ({other})', { name, other })
    : translate('{name} with {other}', { name, other });
}
