/** The people who visit: the members of the organization that this server's people reach as Halvo Support. */
import { type Account, memberOf } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { forbidden } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import type { SupportRepMe } from '#shared/records/support-visits.ts';
import type { MemberRole } from '#shared/vocabulary/membership.ts';
import { firstNameOf } from './panes/harmless.ts';

/** Whoever may fix things has level 2. */
export type Rep = { userId: string; firstName: string; level: number };

const IN_CHARGE: readonly MemberRole[] = ['owner', 'admin', 'manager'];

const noStaff = 'Support visits are for Halvo Support staff.';

/** Whichever organization they work in at the moment. Nothing for everybody else. */
export function repOf(account: Account): Rep | undefined {
  const member = memberOf({ ...account, organizationId: settings.supportOrganization });
  if (!member || member.guest || member.authenticatorMissing) return undefined;
  const person = get<{ name: string }>(
    sql`select displayName as name from users where id = ${account.userId}`,
  );
  const level = IN_CHARGE.includes(member.role) ? 2 : 1;
  return { userId: account.userId, firstName: firstNameOf(person?.name ?? ''), level };
}

export function needRep(account: Account): Rep {
  const rep = repOf(account);
  if (!rep) throw forbidden(noStaff);
  return rep;
}

export function aboutRep(account: Account): SupportRepMe {
  if (repOf(account)) return { staff: true, message: '' };
  const member = memberOf({ ...account, organizationId: settings.supportOrganization });
  const message = member?.authenticatorMissing
    ? 'Confirm this sign-in with your authenticator app first.'
    : noStaff;
  return { staff: false, message };
}
