/*
 * Mounts what lives beside the screens for as long as the frame stands. `FrameListeners` runs
 * hooks and draws nothing, while `FrameCompanions` draws the parts that decide for themselves when
 * to show. A few of these are there from the first render; the others join once `useFirstDrawn`
 * says so, and guests go without the email composer.
 */
import { type ComponentType, useEffect } from 'react';
import { CallScreen, CallWaiting, HeldCallBar, IncomingCall, LostCallBar } from '#web/calls/frame.tsx';
import { useRememberRecentConversations } from '#web/chat/data/recent-conversations.ts';
import { UnsentMessages } from '#web/chat/data/unsent-messages.tsx';
import { CrmHostBridge } from '#web/crm/frame.tsx';
import { useChatSidebar, useKeepFirstSidebar } from '#web/foundation/chat-sidebar.tsx';
import { useTellCutPaste } from '#web/foundation/compose/tell-cut-paste.ts';
import { useFirstDrawn } from '#web/foundation/first-moments.tsx';
import { crmEmbed } from '#web/foundation/host/crm-embed.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { expectAnswerers, isOpeningAwaited } from '#web/foundation/openers.ts';
import { useStore } from '#web/foundation/store.ts';
import { SlowOpening } from '#web/foundation/ui/loading.tsx';
import { BreakReminder } from '#web/games/frame.tsx';
import { CallTextSheet, EmailComposeHost } from '#web/mail/frame.tsx';
import { MeetingRecorderDialog } from '#web/meetings/frame.tsx';
import { PresenterHost } from '#web/present/frame.tsx';
import { UnsentTasks } from '#web/work/frame.tsx';
import { ReportProblemSheet } from '../report/report-problem-sheet.tsx';
import { useTellFailedDownloads } from '../root/failed-downloads.ts';
import { useOrgHistoryGuard } from '../root/history-guard.ts';
import { useNotificationOpen } from '../root/notification-open.ts';
import { useOrgSwitchedListener } from '../root/switch-organization.ts';
import { FramePart } from './frame-part.tsx';

const PhoneCompanions = onDemand(async () => (await import('../phone/companions.tsx')).PhoneCompanions);

/**
 * Kept outside the component so that each entry stays the same component type between renders. An
 * `OfPhone` written inside would be a new type each time, and React would mount it anew and drop
 * its state.
 */
const COMPANIONS = {
  CallScreen,
  OfPhone: () => nativeHost && <PhoneCompanions />,
  PresenterHost,
  IncomingCall,
  CallWaiting,
  HeldCallBar,
  LostCallBar,
  MeetingRecorderDialog,
  CallTextSheet,
  UnsentMessages,
  UnsentTasks,
};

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
  // A function that `expectAnswerers` returns serves as the effect's cleanup: it runs before the
  // next call, when `isGuest` changes, and on unmount.
  useEffect(() => expectAnswerers(!isGuest), [isGuest]);
  return null;
}

/** What is there once beside the screens, and decides itself when it shows. */
export function FrameCompanions() {
  const isGuest = useIsGuest();
  const isDrawn = useFirstDrawn();
  // The names serve as React keys, so parts that join later leave those already mounted untouched.
  // They must differ from one another, as a later spread with the same name would replace the
  // earlier entry.
  const shown: Record<string, ComponentType> = {
    // They hear what is said once, by the server or by the person: from the first moment on.
    BreakReminder,
    ReportProblemSheet,
    ...(crmEmbed.active && { CrmHostBridge }),
    ...(isDrawn && COMPANIONS),
    ...(isDrawn && !isGuest && { EmailComposeHost }),
  };
  // Each companion has a `FramePart` of its own, so one that throws does not take the others with
  // it.
  return (
    <>
      {Object.entries(shown).map(([name, Companion]) => (
        <FramePart key={name}>
          <Companion />
        </FramePart>
      ))}
      {isDrawn && <TellOfWaiting />}
      <EarlyPress />
    </>
  );
}

/**
 * Reads the store in a component of its own, so a change there does not draw all the companions
 * anew.
 */
function EarlyPress() {
  return useStore(isOpeningAwaited) && <SlowOpening />;
}

const TellOfWaiting = onDemand(async () => (await import('../root/tell-of-waiting.tsx')).TellOfWaiting);
