import { Navigate, useLocation } from 'react-router';

/** Leads on to another path without leaving this one in the history. */
export function ReplaceRedirect({ to }: { to: string }) {
  const { pathname } = useLocation();
  // While the browser is already on its way elsewhere, a redirect would lead it back.
  const here = new URL(pathname, location.origin).pathname === location.pathname;
  return here ? <Navigate to={to} replace /> : null;
}
