/**
 * The page for people who join a board, and for screens on a wall: on a phone in a full room, or on such a screen, the app
 * around it would take too long to come.
 */
import '#web/foundation/look/look.css';
import { Route, Routes } from 'react-router';
import { joinPaths, tvPath } from '#shared/vocabulary/boards.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { startPages } from '#web/foundation/start-pages.tsx';
import { JoinBoardPage } from './join-board-page.tsx';

const TvPage = onDemand(async () => (await import('../tv/tv-page.tsx')).TvPage);

startPages(
  <Routes>
    {joinPaths.map((path) => (
      <Route key={path} path={path} element={<JoinBoardPage />} />
    ))}
    <Route path={tvPath} element={<TvPage />} />
  </Routes>,
);
