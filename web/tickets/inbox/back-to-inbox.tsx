import type { ReactNode } from 'react';
import { Link, useLocation, useNavigate } from 'react-router';

/** Leads back to the view that the ticket was opened from, as it was left. */
export function BackToInbox({ className, children }: { className?: string; children: ReactNode }) {
  const { state } = useLocation() as { state: { inbox?: string } | null };
  const navigate = useNavigate();
  return (
    <Link
      to={state?.inbox ?? '/app/inbox'}
      className={className}
      onClick={(event) => {
        const opensElsewhere = event.ctrlKey || event.metaKey || event.shiftKey || event.altKey;
        if (!state?.inbox || opensElsewhere) return;
        event.preventDefault();
        void navigate(-1);
      }}
    >
      {children}
    </Link>
  );
}
