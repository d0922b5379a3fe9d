import { Fragment, type ReactNode } from 'react';
import { useCan } from '#web/foundation/me.tsx';
import type { SettingsPage } from './settings-pages.ts';

/** Shows the link to a settings page to those who find the page there. */
export function WhereListed({ page, children }: { page: SettingsPage; children: ReactNode }) {
  const { can: permission, Where = Fragment } = page;
  const can = useCan();
  return (!permission || can(permission)) && <Where>{children}</Where>;
}
