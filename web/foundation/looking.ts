/** Whether somebody looks at this page, and at what. */
import { varnoDesktop } from './host.ts';

/** The desktop app's page counts as visible while its window is closed or behind others: there only the focus tells. */
export const isLookedAt = (): boolean =>
  document.visibilityState === 'visible' && (!varnoDesktop || document.hasFocus());

/** Calls whenever that may have changed. Returns what ends it. */
export function whenLookedAt(listener: () => void): () => void {
  const look = () => isLookedAt() && listener();
  document.addEventListener('visibilitychange', look);
  addEventListener('focus', look);
  return () => {
    document.removeEventListener('visibilitychange', look);
    removeEventListener('focus', look);
  };
}

/** Whoever has the conversation or the ticket before them needs not be told what happens there. */
export const isOnScreen = ({
  conversationId,
  ticketId,
}: {
  conversationId?: string | undefined;
  ticketId?: string | undefined;
}): boolean =>
  isLookedAt() && [`/app/chat/${conversationId}`, `/app/tickets/${ticketId}`].includes(location.pathname);
