/*
 * Puts the recess page together from the settings: guests are sent to the app, and the breathing
 * card and the games appear by their own switches. Games holds back the jump to the section in the
 * address until the queries of the cards down to the puzzles have settled. In PlayCard a game tile
 * sets the picked kind, which opens the dialog, while a daily tile scrolls to its puzzle on the
 * same page.
 */
import { useState } from 'react';
import { Link, Navigate, useNavigate } from 'react-router';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useIsGuest, useMe } from '#web/foundation/me.tsx';
import { useVavadoSettings } from '#web/foundation/queries.ts';
import { hasRecess } from '#web/foundation/switched-off.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { recessBreatheBlurb } from '../breathe/breathing.ts';
import {
  dailyRecessCategory,
  dailyRecessPuzzles,
  type GameKind,
  gameAbout,
  gameName,
  gamePlayersText,
  recessCategories,
  recessGameIcons,
} from '../catalogue.ts';
import { DailyLadderCard } from '../daily/daily-ladder-card.tsx';
import { useDailyLadder, useDailyWarmup } from '../daily/queries.ts';
import { WarmupCard } from '../daily/warmup-card.tsx';
import { RecessDialog } from '../dialog/recess-dialog.tsx';
import { jumpToSection, useJumpToSection, useOpensAtSection } from '../jump-to-section.ts';
import { useRecessTime } from '../queries.ts';
import { CategoryTiles, Tile } from '../tiles.tsx';
import { RecessTimeLeft } from '../time/recess-time.tsx';
import { MyGamesCard } from './my-games-card.tsx';
import { useMyGames } from './queries.ts';
import style from './recess-page.module.css';
import { ScoreboardCard } from './scoreboard-card.tsx';

/** The home of the breaks: breathe, play, and see how the others do. */
export function RecessPage() {
  // While the settings load, neither the notice about recess being switched off nor a card is
  // drawn, because all three wait for `settings`. So the notice does not flash up before the
  // answer is known.
  const { data: settings, error } = useVavadoSettings();
  // Turned into undefined below when false, because React would write a false data attribute out
  // as the text "false", and a selector for the bare attribute would match it.
  const opensAtSection = useOpensAtSection();
  // The redirect comes after the last hook, useIsGuest included, so guests and others run the same
  // hooks in the same order on each render.
  if (useIsGuest()) return <Navigate to="/app" replace />;
  return (
    <>
      <PageHead
        title={translate('Recess')}
        lead={translate(
          'A short break inside Halvo Varno: a quick game with a colleague, or a few slow breaths.',
        )}
      />
      {!settings && <ErrorNotice error={error} />}
      {settings && !hasRecess(settings) && (
        <Notice kind="info">{translate('Recess is switched off in this vavado.')}</Notice>
      )}
      <div className={style.page} data-opens-at={opensAtSection || undefined}>
        {settings?.recessBreathe && <BreatheCard />}
        {settings?.recessGames && <Games />}
      </div>
    </>
  );
}

/**
 * Drawn by RecessPage just when the breathing switch is on, independently of the games.
 */
function BreatheCard() {
  const navigate = useNavigate();
  return (
    <section aria-labelledby="recess-breathe" className={classes(panel.panel, style.breathe)}>
      <div>
        <h2 id="recess-breathe">{translate('Breathe')}</h2>
        <p className={text.soft}>{translate(recessBreatheBlurb)}</p>
      </div>
      <Button onClick={() => void navigate('/app/recess/breathe')}>{translate('Start breathing')}</Button>
    </section>
  );
}

/**
 * Asks for the same data as the cards below it. Queries with the same key share one cache entry,
 * so useMyGames here and in MyGamesCard read one list.
 */
function Games() {
  // All that stands above the puzzles, and the puzzles.
  const parts = [useRecessTime(), useMyGames(), useDailyLadder(), useDailyWarmup()];
  // A query that failed is no longer pending either, so one error does not hold the jump back for
  // good. The scoreboard is left out: it stands below the puzzles, and its late rows push nothing
  // above it.
  useJumpToSection(parts.every(({ isPending }) => !isPending));
  return (
    <>
      <PlayCard />
      <MyGamesCard />
      <div className={style.puzzles}>
        <DailyLadderCard />
        <WarmupCard />
      </div>
      <ScoreboardCard />
    </>
  );
}

/**
 * Holds the choice of game and the dialog that follows from it. The dialog is told the kind and
 * hands back just the wish to close.
 */
function PlayCard() {
  // `membership` may be missing; then the link to the trivia questions stays away, as it does for
  // roles other than owner and admin.
  const { membership } = useMe().me;
  // Also says whether the dialog is open: a kind mounts it, null takes it away. What the dialog
  // keeps in its own state is therefore gone after closing.
  const [picked, setPicked] = useState<GameKind | null>(null);
  // A daily tile scrolls to the element whose id is "recess-" followed by the puzzle's id. If
  // those ids change in the cards, the tile does nothing, since jumpToSection passes over an
  // element that it cannot find.
  return (
    <section aria-labelledby="recess-play" className={classes(panel.panel, style.play)}>
      <div>
        <header>
          <h2 id="recess-play">{translate('Play|games')}</h2>
          <p className={text.soft}>
            {translate(
              'Choose a game, then where to play it. In a conversation, /recess opens the same menu.',
            )}
          </p>
        </header>
        <RecessTimeLeft />
        {recessCategories.map((category) => (
          <CategoryTiles key={category.id} category={category}>
            {category.kinds.map((kind) => (
              <Tile
                key={kind}
                Icon={recessGameIcons[kind]}
                tone={category.id}
                name={translate(gameName(kind))}
                about={gamePlayersText(kind)}
                title={translate(gameAbout(kind))}
                onClick={() => setPicked(kind)}
              />
            ))}
          </CategoryTiles>
        ))}
        <CategoryTiles category={dailyRecessCategory}>
          {dailyRecessPuzzles.map(({ id, name, Icon }) => (
            <Tile
              key={id}
              Icon={Icon}
              tone="daily"
              name={translate(name)}
              about={translate('Just for you, once a day')}
              onClick={() => jumpToSection(`recess-${id}`)}
            />
          ))}
        </CategoryTiles>
        {(membership?.role === 'owner' || membership?.role === 'admin') && (
          <p className={text.small}>
            <Link to="/app/recess/trivia" className={text.link}>
              {translate('Vavado trivia questions')}
            </Link>
            {translate(': add your own questions to Vavado Trivia.')}
          </p>
        )}
      </div>
      {picked && <RecessDialog kind={picked} onClose={() => setPicked(null)} />}
    </section>
  );
}
