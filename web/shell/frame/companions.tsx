import { useLocation } from 'react-router';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { crmEmbed } from '#web/foundation/host/crm-embed.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { ScreenErrorBoundary } from '#web/foundation/ui/screen-error-boundary.tsx';
import { useRememberRecentConversations } from '../feature-hooks.ts';
import { parts } from '../features.ts';
import { useOrgHistoryGuard } from '../root/history-guard.ts';
import { useNotificationOpen } from '../root/notification-open.ts';
import { useOrgSwitchedListener } from '../root/switch-organization.ts';
import { useFirstDrawn } from './use-first-drawn.ts';

const COMPANIONS = [
  'ReportProblemSheet',
  'CallScreen',
  'UpdatePrompt',
  'BreakReminder',
  'IncomingCall',
  'CallWaiting',
  'HeldCallBar',
  'MeetingRecorderDialog',
] as const;

/** What is there once beside the screens, and decides itself when it shows. */
export function FrameCompanions() {
  useOrgSwitchedListener();
  useOrgHistoryGuard();
  useNotificationOpen();
  useRememberRecentConversations(useChatSidebar().data);
  const isGuest = useIsGuest();
  const { pathname } = useLocation();
  const isDrawn = useFirstDrawn();
  const shown = [
    ...(crmEmbed.active ? (['CrmHostBridge'] as const) : []),
    ...COMPANIONS,
    ...(isDrawn ? (['CallTextSheet'] as const) : []),
    ...(isDrawn && !isGuest ? (['EmailComposeHost'] as const) : []),
  ];
  return shown.map((name) => {
    const Companion = parts[name];
    return (
      Companion && (
        // One that fails is missing until the next path, and nothing else is.
        <ScreenErrorBoundary key={name} resetKey={pathname} instead={null}>
          <Companion />
        </ScreenErrorBoundary>
      )
    );
  });
}
