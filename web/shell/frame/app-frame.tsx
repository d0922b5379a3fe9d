import { type CSSProperties, type ReactNode, useEffect, useRef } from 'react';
import { Outlet, useLocation } from 'react-router';
import { useQueryClient } from '@tanstack/react-query';
import { useCallMinimized, useCallStore } from '#web/foundation/call-state.ts';
import { crmEmbed } from '#web/foundation/crm-embed.ts';
import { GUEST_PAGE_PATHS } from '#web/foundation/guest-pages.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { isGuestSession, isMemberSession } from '#web/foundation/me.tsx';
import { usePhoneLayout } from '#web/foundation/narrow-layout.ts';
import { translate } from '#web/foundation/words.ts';
import { parts } from '../features.ts';
import { PhoneBottomBar } from '../phone-layout/phone-bottom-bar.tsx';
import { ReplaceRedirect } from '../phone-layout/replace-redirect.tsx';
import { Sidebar } from '../sidebar/sidebar.tsx';
import { useArrival } from './arrival.ts';
import { CornerLauncher } from './corner-launcher.tsx';
import { FrameDialogs } from './dialogs.tsx';
import { FrameHooks } from './frame-hooks.tsx';
import { Jump } from './jump.tsx';
import style from './app-frame.module.css';
import { ScreenErrorBoundary } from './screen-error-boundary.tsx';
import { SidebarResizeHandle } from './sidebar-resize-handle.tsx';
import { useSidebarWidth } from './sidebar-width.ts';
import { TopBar } from './top-bar.tsx';

/** Everything around the screens of an organization. */
export function AppFrame() {
  const { pathname } = useLocation();
  const isNarrow = usePhoneLayout();
  const main = useRef<HTMLElement>(null);
  useArrival(pathname, main);
  const isSharing = /^\/app\/share\/?$/.test(pathname);
  const isFocused = /^\/app\/(chat|tickets|lumra)\/[^/]/.test(pathname);
  const { CrmHostBridge } = parts;
  return (
    <>
      <SkipLink main={main} />
    </>
  );
}
