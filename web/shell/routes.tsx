/** Which address shows what. Features bring their pages through `features.ts`. */
import type { ReactNode } from 'react';
import { matchPath, Route, Routes, useLocation } from 'react-router';
import type { PageRoute } from '#web/foundation/feature.ts';
import { isPhoneLayout, usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { MeProvider, useIsGuest } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { chatSidebarQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { GuestHome } from '#web/guests/frame.tsx';
import { pages, standalonePages } from './features.ts';
import { Screen } from './frame/screen.tsx';
import { ReplaceRedirect } from './replace-redirect.tsx';
import { Placeholder } from './root/placeholder.tsx';
import { ShellChooser } from './root/shell-chooser.tsx';
import { SignInGate } from './root/sign-in-gate.tsx';
import type { SignedIn } from './root/signed-in.ts';

type Props = { signedIn: SignedIn; refresh: () => Promise<void> };

const SignedOutRoute = onDemand(async () => (await import('./sign-in/signed-out-route.tsx')).SignedOutRoute);
const SignInProblemPage = onDemand(
  async () => (await import('./sign-in/sign-in-problem-page.tsx')).SignInProblemPage,
);

const AppSignInPage = onDemand(async () => (await import('./sign-in/app-sign-in-page.tsx')).AppSignInPage);
const PhoneReturnPage = onDemand(
  async () => (await import('./sign-in/phone-return-page.tsx')).PhoneReturnPage,
);
const DesktopHandOverPage = onDemand(
  async () => (await import('./sign-in/desktop-hand-over-page.tsx')).DesktopHandOverPage,
);

const phonePages: readonly PageRoute[] = [
  { path: 'home', page: async () => (await import('./phone-layout/phone-home.tsx')).PhoneHomeRoute },
  { path: 'you', page: async () => (await import('./phone-layout/phone-you.tsx')).PhoneYouRoute },
];

const builtPages = [...phonePages, ...pages].map(({ page, ...route }) => ({
  ...route,
  Page: onDemand(page, <SkeletonRows />),
}));

/** What stands at each path below `/app`. */
const screens = new Map(
  builtPages.map(({ path, Page, full }): [string, ReactNode] => [
    path,
    <Screen key={path} Page={Page} full={full} />,
  ]),
);

/** The first step of an address below `/app`. */
const stepOf = (pathname: string) => pathname.toLowerCase().split('/', 3)[2] ?? '';

/** By that step: the router goes through all that it is given whenever somebody opens another place. */
const screensByStep = Map.groupBy(screens, ([path]) => stepOf(`/app/${path}`));

/**
 * Fetches the page at an address and what it shows first, while nobody knows yet who is signed in. Answers when the page is
 * there, or does not come.
 */
export async function fetchAhead(pathname: string): Promise<void> {
  const start = isPhoneLayout() ? '/app/home' : '/app/activity';
  const address = /^\/app\/?$/.test(pathname) ? start : pathname;
  const page = builtPages.find(
    ({ path }) => stepOf(`/app/${path}`) === stepOf(address) && matchPath(`/app/${path}`, address),
  );
  // The frame is drawn with it then, and not once more when it comes. The page's HTML has asked for it everywhere, and the browser
  // keeps the answer for whoever takes it first: where nobody did, those who join a team would get what was theirs before.
  if (!page || !isPhoneLayout()) void appQueryCache.prefetchQuery(chatSidebarQuery());
  if (!page) return;
  page.ahead?.(matchPath(`/app/${page.path}`, address)?.params ?? {});
  // When it is shown it is asked for again, and tells why it fails.
  await page.Page.preload().catch(() => {});
}

const standalone = standalonePages.map(({ page, ...route }) => ({
  ...route,
  Page: onDemand(page, <Placeholder />),
}));

const isBelowApp = (path: string) => /^\/app(\/|$)/i.test(path);

export function AppRoutes({ signedIn, refresh }: Props) {
  const { pathname } = useLocation();
  return (
    <Routes>
      <Route
        path="/app"
        element={
          <SignInGate signedIn={signedIn} refresh={refresh}>
            {(me) => <ShellChooser me={me} refresh={refresh} />}
          </SignInGate>
        }
      >
        <Route index element={<IndexRoute />} />
        {(screensByStep.get(stepOf(pathname)) ?? []).map(([path, screen]) => (
          <Route key={path} path={path} element={screen} />
        ))}
        <Route path="crm" element={<ReplaceRedirect to="/app/connections" />} />
        {/* The gate above shows these two in place of the frame. */}
        <Route path="new-organization" element={null} />
        <Route path="approve-sign-in" element={null} />
        <Route path="*" element={<ReplaceRedirect to="/app" />} />
      </Route>
      {standalone
        .filter(({ path }) => isBelowApp(path) === isBelowApp(pathname))
        .map(({ path, ...page }) => (
          <Route key={path} path={path} element={<StandaloneRoute {...{ ...page, signedIn, refresh }} />} />
        ))}
      <Route path="/signed-out" element={<SignedOutRoute signedIn={signedIn} />} />
      <Route path="/sign-in-problem" element={<SignInProblemPage />} />
      <Route path="/app-sign-in" element={<AppSignInPage />} />
      <Route path="/app/desktop-auth" element={<DesktopHandOverPage kind="auth" />} />
      <Route path="/app/auth" element={<PhoneReturnPage />} />
      <Route path="/app/desktop-mail-connect" element={<DesktopHandOverPage kind="mail" />} />
      <Route path="/approve-sign-in" element={<MoveInto />} />
      <Route path="/connect/halvo-time" element={<MoveInto />} />
      <Route path="*" element={<ReplaceRedirect to="/app" />} />
    </Routes>
  );
}

/** Filters of the inbox, which older links carry on `/app` itself. */
const INBOX_FILTERS = ['view', 'who', 'category', 'mailbox', 'q'];

/** What people see when they open the app without saying what. */
function IndexRoute() {
  const isNarrow = usePhoneLayout();
  const isGuest = useIsGuest();
  const { search } = useLocation();
  const query = new URLSearchParams(search);
  if (INBOX_FILTERS.some((filter) => query.has(filter)))
    return <ReplaceRedirect to={`/app/inbox${search}`} />;
  if (isGuest) return <Screen Page={GuestHome} />;
  if (isNarrow) return <ReplaceRedirect to={`/app/home${search}`} />;
  return screens.get('activity');
}

/** For addresses that now have their place below `/app`. */
function MoveInto() {
  const { pathname, search } = useLocation();
  return <ReplaceRedirect to={`/app${pathname}${search}`} />;
}

type StandaloneProps = Props & Omit<(typeof standalone)[number], 'path'>;

function StandaloneRoute({ Page, needs, signedIn, refresh }: StandaloneProps) {
  if (needs === 'signIn') {
    return (
      <SignInGate signedIn={signedIn} refresh={refresh}>
        {(me) => (
          <MeProvider me={me} refresh={refresh}>
            <Page me={me} refresh={refresh} />
          </MeProvider>
        )}
      </SignInGate>
    );
  }
  if (needs === 'who' && signedIn.state === 'loading') return null;
  return <Page me={signedIn.state === 'in' ? signedIn.me : null} refresh={refresh} />;
}
