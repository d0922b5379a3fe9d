import { useEffect } from 'react';
import { useChatSidebar, useKeepFirstSidebar } from '#web/foundation/chat-sidebar.tsx';
import { useTellCutPaste } from '#web/foundation/compose/tell-cut-paste.ts';
import { useFirstDrawn } from '#web/foundation/first-moments.tsx';
import { crmEmbed } from '#web/foundation/host/crm-embed.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { expectAnswerers, isOpeningAwaited } from '#web/foundation/openers.ts';
import { useStore } from '#web/foundation/store.ts';
import { SlowOpening } from '#web/foundation/ui/loading.tsx';
import { useRememberRecentConversations } from '../feature-hooks.ts';
import { parts } from '../features.ts';
import { useTellFailedDownloads } from '../root/failed-downloads.ts';
import { useOrgHistoryGuard } from '../root/history-guard.ts';
import { useNotificationOpen } from '../root/notification-open.ts';
import { useOrgSwitchedListener } from '../root/switch-organization.ts';
import { FramePart } from './frame-part.tsx';

const COMPANIONS = [
  'CallScreen',
  'UpdatePrompt',
  'PresenterHost',
  'IncomingCall',
  'CallWaiting',
  'HeldCallBar',
  'MeetingRecorderDialog',
  'CallTextSheet',
  'UnsentMessages',
  'UnsentTasks',
] as const;

/** What the frame follows and hears of. It shows nothing, or each path and each message would draw the companions anew. */
export function FrameListeners() {
  useOrgSwitchedListener();
  useOrgHistoryGuard();
  useNotificationOpen();
  useRememberRecentConversations(useChatSidebar().data);
  useKeepFirstSidebar();
  useTellCutPaste();
  useTellFailedDownloads();
  const isGuest = useIsGuest();
  useEffect(() => expectAnswerers(!isGuest), [isGuest]);
  return null;
}

/** What is there once beside the screens, and decides itself when it shows. */
export function FrameCompanions() {
  const isGuest = useIsGuest();
  const isDrawn = useFirstDrawn();
  const shown = [
    // They hear what is said once, by the server or by the person: from the first moment on.
    'BreakReminder' as const,
    'ReportProblemSheet' as const,
    ...(crmEmbed.active ? (['CrmHostBridge'] as const) : []),
    ...(isDrawn ? COMPANIONS : []),
    ...(isDrawn && !isGuest ? (['EmailComposeHost'] as const) : []),
  ];
  return (
    <>
      {shown.map((name) => {
        const Companion = parts[name];
        return (
          Companion && (
            <FramePart key={name}>
              <Companion />
            </FramePart>
          )
        );
      })}
      {isDrawn && <TellOfWaiting />}
      <EarlyPress />
    </>
  );
}

function EarlyPress() {
  return useStore(isOpeningAwaited) && <SlowOpening />;
}

const TellOfWaiting = onDemand(async () => (await import('../root/tell-of-waiting.tsx')).TellOfWaiting);
