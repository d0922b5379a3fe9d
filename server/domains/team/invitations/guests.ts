/** People from outside the company: who is here, and who is invited to which channels. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, insert, run, type Sql, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { ofOrganization } from '#server/core/records.ts';
import { notFound } from '#server/core/refusal.ts';
import { openRoute, route } from '#server/core/routes.ts';
import { newestInChannel } from '#server/domains/chat/public/guests.ts';
import type { Guest, GuestInvitation, GuestPreview, Guests, SentInvitation } from '#shared/records/guests.ts';
import { type NewGuest, newGuestRule } from '#shared/rules/guests.ts';
import { channelNames, channelsOf } from './channels.ts';
import { needNotOnTeam } from './colleagues.ts';
import { type InvitationRow, invitation, invitationOf, noteOfSending, sendAgain, sendLink } from './links.ts';

/**
 * The first three routes need varno.manage. The preview takes no member at all and finds its
 * invitation by the token in the query.
 */
export const guestRoutes = [
  route('GET', '/guests', { can: 'varno.manage' }, ({ member }): Guests => {
    return { guests: guestsOf(member), invitations: invitationsWhere(ofOrganization(member)) };
  }),
  route('POST', '/guests/invitations', { can: 'varno.manage', body: newGuestRule }, ({ member, body }) =>
    inviteGuest(member, body),
  ),
  route(
    'POST',
    '/guests/invitations/:invitation/resend',
    { can: 'varno.manage', sees: { invitation } },
    async ({ member, invitation: row }) => {
      await sendAgain(member, row);
      // Read again from the table, because sendAgain has just given the row another expiry and
      // `row` still has the one from before.
      return sent(row.id);
    },
  ),
  openRoute('GET', '/api/v1/guests/preview', (request): GuestPreview => {
    // The token is looked up by its hash, and one that matches no row is refused as not found.
    const { id, guest } = invitationOf(new URL(request.url).searchParams.get('token'));
    return { guest: guest === 1, channels: channelNames(channelsOf(id)) };
  }),
];

/** Whoever was invited to the same channels already gets the same invitation again. */
async function inviteGuest(member: Member, { email, history, ...guest }: NewGuest): Promise<SentInvitation> {
  const { organizationId } = member;
  needNotOnTeam(organizationId, email);
  // Once each, as the key of invitedChannels takes a channel only once per invitation, and sorted,
  // so that findSame can compare the lists as text: b, a, b becomes a, b.
  const channelIds = [...new Set(guest.channelIds)].toSorted();
  // Settled before the e-mail goes, so what is written meanwhile counts as new. With from_now and
  // 41 as the newest message, hiddenSeq is 41 and message 42 is the first one to be seen; with the
  // whole history it is 0 and hides nothing.
  const channels = channelIds.map((conversationId) => {
    const newest = newestInChannel(member, conversationId);
    return { conversationId, hiddenSeq: history === 'from_now' ? newest : 0 };
  });
  // A function, since it is asked twice: before the e-mail and again inside the write. The same
  // channels with another history make another invitation. One that has expired but was never
  // accepted is found too, and sendAgain renews it.
  const findSame = () =>
    all<InvitationRow>(
      sql`select * from invitations
          where organizationId = ${organizationId} and email = ${email} and guest and acceptedById is null`,
    ).find((one) => one.history === history && channelsOf(one.id).toSorted().join() === channelIds.join());
  const earlier = findSame();
  if (earlier) {
    await sendAgain(member, earlier);
    return sent(earlier.id);
  }

  const id = randomUUID();
  // Sent before anything is stored: if sending throws, no invitation is left behind that nobody
  // got. The answer holds only the hash and the expiry; the token itself goes out in the e-mail.
  const link = await sendLink(member, { email, guest: 1, role: 'read_only', channelIds });
  write(() => {
    // The same request may have come a second time while the e-mail went. The newest link holds.
    run(sql`delete from invitations where id = ${findSame()?.id}`);
    const by = { invitedById: member.membershipId, createdAt: now() };
    insert('invitations', { id, organizationId, email, history, ...link, ...by });
    // After the invitation itself, which these rows refer to. In the same write, so no invitation
    // is stored with only some of its channels.
    for (const channel of channels)
      insert('invitedChannels', { invitationId: id, organizationId, ...channel });
    emit({ organizationId }, { type: 'people' });
  });
  return sent(id);
}

/**
 * Answers in the same shape as the list, with a note added where the server keeps its e-mails. An
 * invitation accepted or withdrawn in the meantime is refused here.
 */
function sent(id: string): SentInvitation {
  const [row] = invitationsWhere(sql`id = ${id}`);
  if (!row) throw notFound('This invitation is not here any more.');
  return { ...row, ...noteOfSending(row.email) };
}

/**
 * The condition only narrows the guest invitations that nobody has accepted: the id of an
 * invitation to the team finds nothing here.
 */
function invitationsWhere(condition: Sql): GuestInvitation[] {
  // The channels come as JSON text from a subquery, so each invitation stays one row however many
  // it has. Without channels the text is [], which parses to an empty list.
  const rows = all<InvitationRow & { channels: string }>(
    sql`select id, email, history, expiresAt,
          (select json_group_array(json_object('id', conversations.id, 'name', name) order by name)
            from invitedChannels join conversations on conversations.id = conversationId
            where invitationId = invitations.id) as channels
        from invitations where guest and acceptedById is null and ${condition} order by createdAt desc`,
  );
  return rows.map(({ id, email, history, expiresAt, channels }) => ({
    id,
    email,
    channels: JSON.parse(channels) as GuestInvitation['channels'],
    expiresAt,
    history,
  }));
}

function guestsOf({ organizationId }: Member): Guest[] {
  // Counts only channels that are not archived, so other kinds of conversation do not show. A
  // guest who is in none is still listed, with an empty list.
  const rows = all<Omit<Guest, 'channels'> & { channels: string }>(
    sql`select members.id as membershipId, displayName as name, email, members.createdAt as since,
          (select json_group_array(json_object('id', conversations.id, 'name', name) order by name)
            from conversationMembers join conversations on conversations.id = conversationId
            where membershipId = members.id and kind = 'channel' and not archived) as channels
        from members join users on users.id = userId
        where organizationId = ${organizationId} and guest order by displayName collate nocase`,
  );
  return rows.map((row) => ({ ...row, channels: JSON.parse(row.channels) as Guest['channels'] }));
}
