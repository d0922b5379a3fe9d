import { useEffect, useState } from 'react';
import { matchPath, Route, Routes } from 'react-router';
import { useAsLastTime } from '#web/foundation/device/as-last-time.ts';
import type { StandalonePage, Visitor } from '#web/foundation/feature.ts';
import { AfterDrawn } from '#web/foundation/first-moments.tsx';
import { onLumraHost } from '#web/foundation/host/lumra-host.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { DevBanner } from '#web/foundation/ui/notice.tsx';
import { useLanguage } from '#web/foundation/words.ts';
import { standalonePages } from '../features.ts';
import { AppRoutes } from '../routes.tsx';
import { useCrmEmbed } from './crm-embed-check.ts';
import { NavigateRequestListener } from './navigate-request-listener.tsx';
import { Placeholder } from './placeholder.tsx';
import { useSignedIn } from './signed-in.ts';

/** For anyone: nobody is asked who they are. */
const pagesAlone = [
  {
    path: '/download',
    Page: onDemand<Visitor>(async () => (await import('../download/download-page.tsx')).DownloadPage),
  },
  ...standalonePages
    .filter(({ needs }) => needs === 'nothing')
    .map(({ path, page }) => ({ path, Page: onDemand(pageAt(path) ?? page) })),
];

/** The board product's own site has one page of this name for its boards. */
function pageAt(path: string): StandalonePage['page'] | undefined {
  const wanted = path === '/join' && onLumraHost ? '/lumra-join' : path;
  return standalonePages.find((page) => page.path === wanted)?.page;
}

/**
 * Whoever opens one of these waits for nothing else: it comes while the app around it is still being put together. Nothing
 * for all other addresses.
 */
export const fetchPageAlone = (pathname: string): Promise<void> | undefined =>
  pagesAlone
    .find(({ path }) => matchPath(path, pathname))
    ?.Page.preload()
    // When it is shown it is asked for again, and tells why it fails.
    .catch(() => {});

const SignOutQuestions = onDemand(
  async () => (await import('../sign-in/sign-out-questions.tsx')).SignOutQuestions,
);

export function AppRoot() {
  return (
    <>
      <Routes>
        {pagesAlone.map(({ path, Page }) => (
          <Route key={path} path={path} element={<Page me={null} refresh={async () => {}} />} />
        ))}
        <Route path="*" element={<AppWithPerson />} />
      </Routes>
      {/*
        Also for colleagues who follow a presentation: a notification that they press leads to its place. Behind the screens,
        since what was asked for before they were there counts more than where their own address leads.
      */}
      <NavigateRequestListener />
    </>
  );
}

function AppWithPerson() {
  const { signedIn, refresh } = useSignedIn();
  const ready = useCrmEmbed(signedIn.state);
  const hasOutbox = useDevelopmentOutbox();
  // Pages before the sign-in turn to the words that have just come.
  useLanguage();
  if (!ready) return <Placeholder />;
  return (
    <>
      {hasOutbox && <DevBanner />}
      <AppRoutes signedIn={signedIn} refresh={refresh} />
      {(signedIn.state === 'in' || signedIn.state === 'failed') && (
        <AfterDrawn>
          <SignOutQuestions />
        </AfterDrawn>
      )}
    </>
  );
}

/** Whether this server keeps its e-mail instead of sending it. */
function useDevelopmentOutbox(): boolean {
  const [hasOutbox, setHasOutbox] = useState<boolean>();
  useEffect(() => {
    fetch('/api/health')
      .then((response) => response.json())
      .then((health: { emailDelivery?: string }) =>
        setHasOutbox(health.emailDelivery === 'development-outbox'),
      )
      .catch(() => {});
  }, []);
  return useAsLastTime('varno.outbox', hasOutbox);
}
