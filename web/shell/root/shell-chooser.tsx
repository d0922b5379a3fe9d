/*
 * Decides what a signed-in person sees: the live app frame, or one page for something that has to
 * be settled first. specialShell picks by person and path, and its name is looked up in a table of
 * components. Whatever is chosen sits inside MeProvider, from which the screens read the person
 * and refresh. Live events run only within the frame, so the special pages do without them.
 */
import { type ComponentType, memo } from 'react';
import { useLocation } from 'react-router';
import type { Me } from '#shared/records/me.ts';
import { QimoConsentDialog } from '#web/ai/frame.tsx';
import { AfterDrawn, afterStart } from '#web/foundation/first-moments.tsx';
import { LiveEventsProvider } from '#web/foundation/live/live-events-provider.tsx';
import { MeProvider } from '#web/foundation/me.tsx';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { useTimeZone } from '#web/foundation/time-zones.ts';
import { useLanguage } from '#web/foundation/words.ts';
import { IntroLauncher } from '#web/help/frame.tsx';
import { PopupManager } from '#web/notifications/frame.tsx';
import { AppFrame } from '../frame/app-frame.tsx';
import { FramePart } from '../frame/frame-part.tsx';
import { AuthenticatorPage } from '../sign-in/authenticator-page.tsx';
import { OrganizationChooser } from './organization-chooser.tsx';
import { Placeholder } from './placeholder.tsx';
import { type SpecialShell, specialShell } from './shells.ts';

/**
 * The pages loaded on demand show the placeholder until their code is there, since they fill the
 * whole screen.
 */
const ApproveSignInPage = onDemand(
  async () => (await import('../approval/approve-sign-in-page.tsx')).ApproveSignInPage,
  <Placeholder />,
);
const FirstOrganizationPage = onDemand(
  async () => (await import('../new-organization/new-organization-page.tsx')).FirstOrganizationPage,
  <Placeholder />,
);
const NewOrganizationPage = onDemand(
  async () => (await import('../new-organization/new-organization-page.tsx')).NewOrganizationPage,
  <Placeholder />,
);
/**
 * A dialog leaves no gap while its code loads, so it gets no placeholder.
 */
const SignInApprovalDialog = afterStart(
  onDemand(async () => (await import('../approval/sign-in-approval-dialog.tsx')).SignInApprovalDialog),
);

/**
 * The Record type demands a component for each name, so a new special shell does not compile until
 * it has one here.
 */
const SPECIAL_SHELLS: Record<SpecialShell, ComponentType> = {
  'approve-sign-in': ApproveSignInPage,
  'first-organization': FirstOrganizationPage,
  'new-organization': NewOrganizationPage,
  'choose-organization': OrganizationChooser,
  authenticator: AuthenticatorPage,
};

/** It follows the path by itself, and is not drawn anew as a whole with each. */
const LiveFrame = memo(function LiveFrame() {
  // Without props, memo skips this whenever ShellChooser renders for a new path. A prop that is
  // new at each render would undo that.
  return (
    <LiveEventsProvider>
      <AppFrame />
      <AfterDrawn>
        <FramePart>
          <PopupManager />
        </FramePart>
        <FramePart>
          <QimoConsentDialog />
        </FramePart>
        <FramePart>
          <IntroLauncher />
        </FramePart>
      </AfterDrawn>
    </LiveEventsProvider>
  );
});

/** The frame with its screens, or what a signed-in person has to settle first. */
export function ShellChooser({ me, refresh }: { me: Me; refresh: () => Promise<void> }) {
  const { pathname } = useLocation();
  // Worked out again at each path: somebody who still needs an authenticator gets that page at
  // /app/inbox, but the form for a new organization at /app/new-organization.
  const shell = specialShell(me, pathname);
  const Shell = shell ? SPECIAL_SHELLS[shell] : LiveFrame;
  // Another language, time zone, person or organization starts every screen afresh.
  const key = [useLanguage(), useTimeZone(), me.user.id, me.organization?.id].join();
  // A changed key makes React drop the whole tree with its state. With no organization the last
  // part is empty, so choosing o1 turns "…,u1," into "…,u1,o1", and nothing from before the choice
  // lives on.
  return (
    <MeProvider key={key} me={me} refresh={refresh}>
      <Shell />
      {shell !== 'approve-sign-in' && (
        <FramePart>
          <SignInApprovalDialog />
        </FramePart>
      )}
    </MeProvider>
  );
}
