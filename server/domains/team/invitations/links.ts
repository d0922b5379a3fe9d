/** The link of an invitation: whoever has it learns what it is for, and its reader joins with it. */

import { randomBytes } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, sql, update, write } from '#server/core/database.ts';
import { hashOf } from '#server/core/keys.ts';
import { emit } from '#server/core/live-events.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { notFound } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { keepsAppEmails, sendAppEmail } from '#server/domains/mail/public/app-email.ts';
import { ts } from '#shared/i18n-server/ts.ts';
import { isLanguage, type Language } from '#shared/languages.ts';
import type { InvitationPreview } from '#shared/records/guests.ts';
import type { MemberHistory } from '#shared/vocabulary/chat.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { type MemberRole, ROLE_LABELS } from '#shared/vocabulary/membership.ts';
import { channelNames, channelsOf } from './channels.ts';

const LASTS_MS = 14 * DAY_MS;

export type InvitationRow = {
  id: string;
  organizationId: string;
  email: string;
  guest: number;
  role: MemberRole;
  /** How much guests see of what was said before. */
  history: MemberHistory;
  expiresAt: string;
  acceptedById: string | null;
};

/** One that still waits for its reader. */
export const invitation = recordOf<InvitationRow>(
  sql`invitations`,
  (member) => sql`${ofOrganization(member)} and acceptedById is null`,
  'This invitation is not here any more.',
);

type Invited = Pick<InvitationRow, 'email' | 'guest' | 'role'> & { channelIds: readonly string[] };

/** Answers what the invitation has to keep of its link. One that could not be sent is none. */
export async function sendLink(
  { membershipId, organizationId }: Member,
  invited: Invited,
): Promise<{ tokenHash: string; expiresAt: string }> {
  const token = randomBytes(24).toString('base64url');
  const { email: to } = invited;
  const from = get<{ name: string; company: string }>(
    sql`select displayName as name, organizations.name as company
        from memberships join users on users.id = userId join organizations on organizations.id = organizationId
        where memberships.id = ${membershipId} and organizationId = ${organizationId}`,
  );
  const { name, company } = from ?? { name: '', company: '' };
  const channels = channelNames(invited.channelIds)
    .map((channel) => `#${channel}`)
    .join(', ');
  const language = languageFor(to, membershipId);
  const place = invited.guest ? channels : company;
  await sendAppEmail({
    to,
    subject: ts(language, '{name} invites you to {place}', { name, place }),
    text: [
      invited.guest
        ? ts(language, '{name} of {company} invites you to follow {channels} on Halvo Varno, as a guest.', {
            name,
            company,
            channels,
          })
        : ts(language, '{name} invites you to join {company} on Halvo Varno. Your role: {role}.', {
            name,
            company,
            role: ts(language, ROLE_LABELS[invited.role]),
          }),
      `${ts(language, 'Open this link to join:')}\n${settings.url}/invite#token=${token}`,
      ts(
        language,
        'It works for {email} only, and for 14 days. If you did not expect it, you can ignore this email.',
        { email: to },
      ),
    ].join('\n\n'),
  });
  return { tokenHash: hashOf(token), expiresAt: fromNow(LASTS_MS) };
}

/** What its sender has to know of an invitation that does not reach anybody by itself. */
export const noteOfSending = (email: string): { note?: string } =>
  keepsAppEmails()
    ? {
        note: `This server cannot send emails yet. Whoever runs it finds the invitation for ${email} in its outbox.`,
      }
    : {};

/** Their own, where they have an account already, or else that of whoever invites them. */
function languageFor(email: string, inviterId: string): Language {
  const [language] = all<{ code: string }>(
    sql`select coalesce(language, deviceLanguage) as code from users
        where (lower(email) = lower(${email}) or id = (select userId from memberships where id = ${inviterId}))
          and code is not null
        order by lower(email) = lower(${email}) desc`,
  );
  return isLanguage(language?.code) ? language.code : 'en';
}

/** With a new link, which lasts as long as the first one did. Until it has gone, the old one holds. */
export async function sendAgain(member: Member, row: InvitationRow, role = row.role): Promise<void> {
  const link = await sendLink(member, { ...row, role, channelIds: channelsOf(row.id) });
  write(() => {
    if (!update('invitations', { ...link, role }, sql`id = ${row.id} and acceptedById is null`)) {
      throw notFound();
    }
    emit({ organizationId: member.organizationId }, { type: 'people' });
  });
}

export function invitationOf(token: string | null): InvitationRow {
  const row = get<InvitationRow>(sql`select * from invitations where tokenHash = ${hashOf(token ?? '')}`);
  if (!row) throw notFound('This invitation is not valid any more. Ask for a new one.');
  return row;
}

/**
 * Part of a write: the other invitations that somebody got do nothing any more. Without it, whoever is taken out of the
 * organization would come back by an older link. `which`: not all of them.
 */
export function withdrawInvitations(organizationId: string, membershipId: string, which = sql`true`): void {
  run(
    sql`delete from invitations where organizationId = ${organizationId} and acceptedById is null and ${which}
          and email = (select lower(users.email) from users join memberships on userId = users.id
            where memberships.id = ${membershipId})`,
  );
}

export function stateOf({ acceptedById, expiresAt }: InvitationRow): InvitationPreview['state'] {
  if (acceptedById) return 'used';
  return expiresAt < now() ? 'expired' : 'open';
}

export function invitedAddressOf(token: string): string | undefined {
  const row = get<InvitationRow>(sql`select * from invitations where tokenHash = ${hashOf(token)}`);
  return row && stateOf(row) === 'open' ? row.email : undefined;
}

export function previewOf(token: string | null): InvitationPreview {
  const row = invitationOf(token);
  const organization = get<{ name: string }>(
    sql`select name from organizations where id = ${row.organizationId}`,
  );
  return {
    organizationName: organization?.name ?? '',
    emailHint: row.email,
    role: row.role,
    state: stateOf(row),
  };
}
