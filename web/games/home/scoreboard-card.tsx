/*
 * Shows who stands where for a chosen period and game, with last month's champions above. The
 * choice in `asked` keys the query, and the answer carries its own `kind`, so the table is drawn
 * for the rows it has and not for the choice still loading. While another board loads, the
 * previous one stays in place, marked as busy.
 */
import { Trophy } from 'lucide-react';
import { useRef, useState } from 'react';
import type { Scoreboard, ScoreboardRow } from '#shared/records/recess.ts';
import type { ScoreboardQuery } from '#shared/rules/games.ts';
import {
  type ScoreboardPeriod,
  scoreboardPeriods,
  TWO_PLAYER_KINDS,
  twoPlayerGames,
} from '#shared/vocabulary/games.ts';
import { type Word, wordKey } from '#shared/words.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { Tabs } from '#web/foundation/ui/tabs.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { gameName } from '../catalogue.ts';
import { useSteadyHeight } from '../group/use-steady-height.ts';
import { useScoreboard } from './queries.ts';
import style from './scoreboard-card.module.css';

/**
 * Typed by period, so a new period without a name does not compile. It holds word keys; the text
 * is translated when the tabs are drawn.
 */
const periodNames: Readonly<Record<ScoreboardPeriod, Word>> = {
  month: wordKey('This month'),
  last: wordKey('Last month'),
  all: wordKey('All time'),
};

/** Who wins how often. Group games have no scoreboard. */
export function ScoreboardCard() {
  // Both halves sit in one object: the tabs and the select spread the old value and replace their
  // own half, so changing the period keeps the game.
  const [asked, setAsked] = useState<ScoreboardQuery>({ period: 'month', kind: 'all' });
  // `board` is asked for before `error` below, so a failed reload leaves the table standing.
  const { data: board, error, isPlaceholderData } = useScoreboard(asked);
  // Belongs to a div that is there in all three states, loading, error and table. useSteadyHeight
  // looks at the ref in an effect that does not run again for the same ref, so a div mounted later
  // would go unwatched.
  const standing = useRef<HTMLDivElement>(null);
  // After a table 400 pixels high, a shorter one for another game still gets a box of at least
  // 400, until the width changes.
  useSteadyHeight(standing);
  // The select gives back a plain string. Looking it up among the kinds yields a typed one, and
  // whatever is not found, such as "all", becomes 'all'.
  return (
    <section aria-labelledby="recess-scoreboard" className={panel.panel}>
      <header className={panel.head}>
        <h2 id="recess-scoreboard">{translate('Scoreboard')}</h2>
      </header>
      <div className={style.card}>
        {board && <p className={text.soft}>{championsText(board)}</p>}
        <div className={style.choice}>
          <Tabs
            label={translate('Period')}
            tabs={scoreboardPeriods.map((value) => ({ value, label: translate(periodNames[value]) }))}
            value={asked.period}
            onChange={(period) => setAsked({ ...asked, period })}
          />
          <Select
            label={translate('Game')}
            value={asked.kind}
            onChange={({ target }) =>
              setAsked({ ...asked, kind: TWO_PLAYER_KINDS.find((kind) => kind === target.value) ?? 'all' })
            }
          >
            <option value="all">{translate('All games')}</option>
            {TWO_PLAYER_KINDS.map((kind) => (
              <option key={kind} value={kind}>
                {translate(twoPlayerGames[kind].name)}
              </option>
            ))}
          </Select>
        </div>
        <div
          ref={standing}
          role="tabpanel"
          id={`panel-${asked.period}`}
          aria-labelledby={`tab-${asked.period}`}
          aria-busy={isPlaceholderData}
        >
          {board ? (
            <Standing {...board} />
          ) : error ? (
            <ErrorNotice error={error} />
          ) : (
            <SkeletonRows rows={3} />
          )}
        </div>
      </div>
    </section>
  );
}

/**
 * Reads the board on display, so the line stays along with the table while another board loads.
 */
function championsText({ champions }: Scoreboard): string {
  // Returns early, because the sentence below would otherwise end after its colon.
  if (champions.length === 0) return translate("Last month's champions: None yet");
  const list = withCommas(
    champions.map(({ kind, person }) =>
      translate('{what}: {who}', { what: translate(gameName(kind)), who: person.name }),
    ),
  );
  return translate("Last month's champions: {list}", { list });
}

/**
 * Gets the board's fields as props, with the `kind` that scoreboardQuery adds to the answer.
 */
function Standing({ rows, me, kind }: Scoreboard & Pick<ScoreboardQuery, 'kind'>) {
  // Without rows, `me` is not looked at either.
  if (rows.length === 0) {
    return (
      <EmptyState
        title={translate('No games finished yet')}
        text={translate('Finished games show up here, this month, last month and all time.')}
      />
    );
  }
  // A board of all games has no rating column. The head and the rows go by this same flag, or the
  // cells would slip out from under their headings.
  const hasRating = kind !== 'all';
  // Whoever shares a listed rank is listed.
  const shown = me && rows.every(({ rank }) => rank !== me.rank) ? [...rows, me] : rows;
  // With listed ranks 1, 2, 2 and an own rank of 14, the own row is added as a fourth; with an own
  // rank of 2 nothing is added. When `me` is missing, no row is marked as own.
  return (
    <table className={style.standing}>
      <thead>
        <tr>
          <th scope="col">#</th>
          <th scope="col">{translate('Name')}</th>
          <th scope="col">{translate('Wins')}</th>
          <th scope="col">{translate('Draws')}</th>
          <th scope="col">{translate('Losses')}</th>
          {hasRating && <th scope="col">{translate('Rating')}</th>}
        </tr>
      </thead>
      <tbody>
        {shown.map((row) => (
          <Row
            key={`${row.rank} ${row.person.membershipId}`}
            row={row}
            isOwn={row.person.membershipId === me?.person.membershipId}
            hasRating={hasRating}
          />
        ))}
      </tbody>
    </table>
  );
}

type RowProps = { row: ScoreboardRow; isOwn: boolean; hasRating: boolean };

/**
 * One trophy for each game in `champion`. A missing rating becomes a dash, so the column keeps its
 * cells, and dir="auto" lets a name in a right-to-left script run its own way.
 */
const Row = ({ row, isOwn, hasRating }: RowProps) => (
  <tr className={isOwn ? style.own : undefined}>
    <td>{row.rank}</td>
    <td>
      <b dir="auto">{row.person.name}</b>
      {row.champion.map((kind) => (
        <span key={kind} className={style.champion}>
          <Trophy />
          {translate(gameName(kind))}
        </span>
      ))}
    </td>
    <td>{row.wins}</td>
    <td>{row.draws}</td>
    <td>{row.losses}</td>
    {hasRating && <td>{row.rating ?? '-'}</td>}
  </tr>
);
