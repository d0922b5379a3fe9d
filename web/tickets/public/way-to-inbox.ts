import type { MouseEvent } from 'react';
import { useLocation, useNavigate } from 'react-router';

/** What a link to the inbox takes: from a ticket, it leads back to the view that this was opened from, as it was left. */
export function useWayToInbox(): { to: string; onClick: (event: MouseEvent) => void } {
  const { state } = useLocation() as { state: { inbox?: string } | null };
  const navigate = useNavigate();
  return {
    to: state?.inbox ?? '/app/inbox',
    onClick: (event) => {
      const opensElsewhere = event.ctrlKey || event.metaKey || event.shiftKey || event.altKey;
      if (!state?.inbox || opensElsewhere) return;
      event.preventDefault();
      // The second press of a double click would go back once more, past the inbox.
      if (event.detail < 2) void navigate(-1);
    },
  };
}
