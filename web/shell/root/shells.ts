import type { Me } from '#shared/records/me.ts';

/** Pages that take the place of the frame until the person has dealt with them. */
export type SpecialShell =
  'approve-sign-in' | 'first-organization' | 'new-organization' | 'choose-organization' | 'authenticator';

export function specialShell(me: Me, path: string): SpecialShell | null {
  if (path === '/app/approve-sign-in') return 'approve-sign-in';
  if (me.organizations.length === 0) return 'first-organization';
  if (path === '/app/new-organization') return 'new-organization';
  if (!me.organization) return 'choose-organization';
  return me.authenticatorRequired ? 'authenticator' : null;
}
