import { type CSSProperties, type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import { Outlet, useLocation } from 'react-router';
import { LockScreenCallsBanner } from '#web/calls/frame.tsx';
import { AfterDrawn } from '#web/foundation/first-moments.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { markPage } from '#web/foundation/look/mark-page.ts';
import { usePhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { MissingPart } from '#web/foundation/on-demand.tsx';
import { ScreenErrorBoundary } from '#web/foundation/ui/screen-error-boundary.tsx';
import { translate } from '#web/foundation/words.ts';
import { SupportBanner } from '#web/help/frame.tsx';
import { OneTimeCodesBar } from '#web/tickets/frame.tsx';
import { isOpenToGuests } from '../guest-pages.ts';
import { PhoneBottomBar } from '../phone-layout/phone-bottom-bar.tsx';
import { ReplaceRedirect } from '../replace-redirect.tsx';
import { useTellPath } from '../sidebar/current-path.ts';
import { Sidebar } from '../sidebar/sidebar.tsx';
import style from './app-frame.module.css';
import { useArrival } from './arrival.ts';
import { FrameCompanions, FrameListeners } from './companions.tsx';
import { CornerLauncher } from './corner-launcher.tsx';
import { FrameDialogs } from './dialogs.tsx';
import { FramePart } from './frame-part.tsx';
import { Jump } from './jump.tsx';
import { SidebarResizeHandle } from './sidebar-resize-handle.tsx';
import { useSidebarWidth } from './sidebar-width.ts';
import { TopBar } from './top-bar.tsx';

/** Everything around the screens of an organization. */
export function AppFrame() {
  const { pathname, key } = useLocation();
  const isNarrow = usePhoneLayout();
  const isGuest = useIsGuest();
  const main = useRef<HTMLElement>(null);
  useArrival(pathname, main, key);
  useTellPath(pathname);
  // A single conversation, ticket or board, which has a phone's whole screen to itself.
  const isFocused = /^\/app\/(chat|tickets|lumra)\/(?!scheduled$)[^/]/.test(pathname);
  // What floats over the whole app stands elsewhere then.
  useLayoutEffect(() => (isFocused ? markPage('phone-focus') : undefined), [isFocused]);
  const isSharing = /^\/app\/share\/?$/.test(pathname);
  return (
    // A button of the frame that does not come leaves its place empty.
    <MissingPart value={null}>
      <div data-frame className={style.frame}>
        <SkipLink main={main} />
        <Layout marks={classes(isFocused && 'phone-focus', isSharing && 'phone-bare')} isNarrow={isNarrow}>
          <div className={style.column}>
            {topBar}
            <main ref={main} id="main" tabIndex={-1} className={style.main}>
              <div ref={keepRoomAtTop} className={classes(style.banners, style.staying)}>
                <FramePart>
                  <SupportBanner />
                </FramePart>
              </div>
              <div className={style.banners}>
                <AfterDrawn>
                  <FramePart>
                    {!isGuest && <OneTimeCodesBar />}
                    <LockScreenCallsBanner />
                  </FramePart>
                </AfterDrawn>
              </div>
              {isGuest && !isOpenToGuests(pathname) ? (
                <ReplaceRedirect to="/app" />
              ) : (
                <ScreenErrorBoundary resetKey={pathname}>
                  <Outlet />
                </ScreenErrorBoundary>
              )}
            </main>
            {!isNarrow && !isFocused && !isSharing && !isGuest && <CornerLauncher />}
          </div>
        </Layout>
        {isNarrow && <PhoneBottomBar />}
      </div>
      {besideScreens}
    </MissingPart>
  );
}

/** What tells who is here stays in sight; what is scrolled into view comes to stand below it. */
function keepRoomAtTop(banners: HTMLElement | null): (() => void) | undefined {
  if (!banners) return undefined;
  const { style: page } = document.documentElement;
  const sizes = new ResizeObserver(() => page.setProperty('--visit-h', `${banners.offsetHeight}px`));
  sizes.observe(banners);
  return () => {
    sizes.disconnect();
    page.removeProperty('--visit-h');
  };
}

function SkipLink({ main }: { main: RefObject<HTMLElement | null> }) {
  return (
    <a
      href="#main"
      className={style.skip}
      onClick={(event) => {
        // The address stays as it is: its end may name a message.
        event.preventDefault();
        main.current?.focus();
      }}
    >
      {translate('Skip to content')}
    </a>
  );
}

/** Holds what changes while the sidebar is dragged, so that the screens beside it need not be drawn anew. */
function Layout({ marks, isNarrow, children }: { marks: string; isNarrow: boolean; children: ReactNode }) {
  const [width, setWidth] = useSidebarWidth();
  return (
    <div className={classes(style.layout, marks)} style={{ '--sidebar-w': `${width}px` } as CSSProperties}>
      {!isNarrow && (
        <aside className={style.sidebar} aria-label={translate('Sidebar')}>
          <SidebarResizeHandle width={width} onChange={setWidth} />
          {sidebar}
        </aside>
      )}
      {children}
    </div>
  );
}

// Elements for good: what stands around the screens is not drawn anew with each path, nor the sidebar with its width.

const sidebar = <Sidebar />;
const topBar = <TopBar />;
const besideScreens = (
  <>
    <Jump />
    <FrameCompanions />
    <FrameListeners />
    <FrameDialogs />
  </>
);
