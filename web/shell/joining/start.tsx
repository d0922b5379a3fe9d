/**
 * The pages of people who join a board or a presentation, and of screens on a wall: on a phone in a full room, or on such a
 * screen, the app around them would take too long to come.
 */
import '#web/foundation/look/look.css';
import '#web/foundation/look/fonts.css';
import { useEffect } from 'react';
import { Route, Routes } from 'react-router';
import { joinPaths, tvPath } from '#shared/vocabulary/boards.ts';
import { presentationPaths } from '#shared/vocabulary/presentations.ts';
import { JoinBoardPage } from '#web/boards/joining/join-board-page.tsx';
import { onLumraHost } from '#web/foundation/host/lumra-host.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { startPages } from '#web/foundation/start-pages.tsx';
import { GuestPage } from '#web/present/joining/guest-page.tsx';
import { JoinPage } from '#web/present/joining/join-page.tsx';

const TvPage = onDemand(async () => (await import('#web/boards/tv/tv-page.tsx')).TvPage);
const SlideWindowPage = onDemand(
  async () => (await import('#web/present/screens/slide-window-page.tsx')).SlideWindowPage,
);
const DisplayPage = onDemand(async () => (await import('#web/present/screens/display-page.tsx')).DisplayPage);

/** A way back into the app, which is not here. */
function RestOfApp() {
  useEffect(() => location.reload(), []);
  return null;
}

startPages(
  <Routes>
    {joinPaths.map((path) => (
      <Route key={path} path={path} element={<JoinBoardPage />} />
    ))}
    <Route path={tvPath} element={<TvPage />} />
    <Route path={presentationPaths.join} element={onLumraHost ? <JoinBoardPage /> : <JoinPage />} />
    <Route path={presentationPaths.follow} element={<GuestPage />} />
    <Route path={presentationPaths.slideWindow} element={<SlideWindowPage />} />
    <Route path={presentationPaths.phoneDisplay} element={<DisplayPage />} />
    <Route path="*" element={<RestOfApp />} />
  </Routes>,
);
