/*
 * Decides what a person sees of the support console: placeholders while it is unclear who they
 * are, a notice for those who are not staff, and otherwise the entry form or the window of a
 * visit. Having a visit and having its window open are separate states. Leaving closes the window
 * and keeps the visit, while ending also clears it from the tab.
 */
import { useQuery } from '@tanstack/react-query';
import { useEffect, useRef, useState } from 'react';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { ConnectToVavado } from './entry/connect-to-vavado.tsx';
import { repMeQuery } from './staff/queries.ts';
import { storedSupportVisit, type VisitScope } from './visit-scope.ts';
import { SessionWindow } from './window/session-window.tsx';
import { forgetVisitLog } from './window/visit-log.ts';

/** Where the people of Halvo Support visit an organization that let them in. */
export function SupportConsolePage() {
  const { data: me, isPending } = useQuery(repMeQuery);
  // Read from the tab once, on the first render. The window starts closed, so after a reload a
  // stored visit is offered on the entry form and does not open by itself.
  const [visit, setVisit] = useState(() => storedSupportVisit.read());
  const [isOpen, setOpen] = useState(false);
  // Stands above the early returns because hooks must run in the same order on every render.
  useFocusAfter(isOpen);
  if (isPending) return <SkeletonRows />;
  // Covers two cases, a failed request without any answer and an answer that says the person is
  // not staff. The notice tells them apart.
  if (!me?.staff) {
    return (
      <>
        <PageHead title={translate('Support')} />
        <Notice kind="info">
          {me
            ? translateSaid(me.message) || translate('Support visits are for Halvo Support staff.')
            : translate('Support visits are not open for this vavado.')}
        </Notice>
      </>
    );
  }
  const enter = (scope: VisitScope) => {
    setVisit(scope);
    setOpen(true);
  };
  // Clears the visit's log, the stored visit and the state together, so that nothing offers a
  // return to it.
  const forget = () => {
    if (visit) forgetVisitLog(visit.visitId);
    storedSupportVisit.clear();
    setVisit(null);
    setOpen(false);
  };
  return visit && isOpen ? (
    <SessionWindow key={visit.visitId} scope={visit} onLeave={() => setOpen(false)} onEnd={forget} />
  ) : (
    <ConnectToVavado stored={visit} onEnter={enter} onReturn={() => setOpen(true)} onForget={forget} />
  );
}

/** The window took the focus along when it went. */
function useFocusAfter(isOpen: boolean): void {
  // Starts as false, so the heading gets the focus only after an open window has closed, not when
  // the page first appears.
  const wasOpen = useRef(false);
  useEffect(() => {
    if (wasOpen.current && !isOpen) document.querySelector<HTMLElement>('#main h1')?.focus();
    wasOpen.current = isOpen;
  }, [isOpen]);
}
