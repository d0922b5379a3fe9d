/** The page for people who join a board: on a phone in a full room, the app around it would take too long to come. */
import '#web/foundation/look/look.css';
import { Route, Routes } from 'react-router';
import { joinPaths } from '#shared/vocabulary/boards.ts';
import { startPages } from '#web/foundation/start-pages.tsx';
import { JoinBoardPage } from './join-board-page.tsx';

startPages(
  <Routes>
    {joinPaths.map((path) => (
      <Route key={path} path={path} element={<JoinBoardPage />} />
    ))}
  </Routes>,
);
