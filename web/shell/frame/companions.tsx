import { useLocation } from 'react-router';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { crmEmbed } from '#web/foundation/crm-embed.ts';
import { isMemberSession } from '#web/foundation/me.tsx';
import { useNotificationOpen, useOrgHistoryGuard, useRememberRecentConversations } from '../feature-hooks.ts';
import { parts } from '../features.ts';
import { useOrgSwitchedListener } from '../root/switch-organization.ts';
import { ScreenErrorBoundary } from './screen-error-boundary.tsx';

/** What is there once beside the screens, and decides itself when it shows. */
export function FrameCompanions() {
  useOrgSwitchedListener();
  useOrgHistoryGuard();
  useNotificationOpen();
  useRememberRecentConversations(useChatSidebar().data);
  const { pathname } = useLocation();
  const companions = [
    crmEmbed.active && parts.CrmHostBridge,
    parts.ReportProblemSheet,
    parts.CallScreen,
    parts.UpdatePrompt,
    parts.IncomingCall,
    parts.CallWaiting,
    parts.HeldCallBar,
    parts.MeetingRecorderDialog,
    isMemberSession() && parts.EmailComposeHost,
    parts.CallTextSheet,
  ];
  return companions.map(
    (Companion, place) =>
      Companion && (
        // One that fails is missing until the next path, and nothing else is.
        <ScreenErrorBoundary key={place} resetKey={pathname} instead={null}>
          <Companion />
        </ScreenErrorBoundary>
      ),
  );
}
