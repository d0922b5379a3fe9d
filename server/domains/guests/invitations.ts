/** From the invitation of somebody outside the company to their first look at a channel. */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import type { Account, Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { closeStreamsOf } from '#server/core/event-streams.ts';
import { emit } from '#server/core/live-events.ts';
import { forbidden, notFound, Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { letGuestIn, newestInChannel } from '#server/domains/chat/public/guests.ts';
import { sendAppEmail } from '#server/domains/mail/public/app-email.ts';
import type { GuestInvitation, GuestPreview, InvitationPreview } from '#shared/records/guests.ts';
import type { NewGuest } from '#shared/rules/guests.ts';
import type { MemberHistory } from '#shared/vocabulary/chat.ts';

/**
 * Fourteen days. The email in sendLink says so in words, so both have to change together.
 */
const LASTS_MS = 14 * 24 * 60 * 60_000;

/**
 * A row of guestInvitations as the functions here read it. The email is in lower case, which
 * inviteGuest and acceptInvitation rely on when they compare it.
 */
export type InvitationRow = {
  id: string;
  organizationId: string;
  email: string;
  history: MemberHistory;
  expiresAt: string;
  /**
   * Null until somebody accepts. This alone decides whether an invitation still counts as pending,
   * even after it has expired.
   */
  acceptedById: string | null;
};
/**
 * Messages up to hiddenSeq stay hidden from the guest; 0 hides none.
 */
type Channel = { conversationId: string; hiddenSeq: number };

/**
 * Only the hash is stored, so a link cannot be built again from the database, and sending again
 * needs a new token. The same token must give the same hash each time, because invitationOf
 * searches by it.
 */
const hashOf = (token: string) => createHash('sha256').update(token).digest('hex');

/** Whoever was invited to the same channels already gets the same invitation again. */
export async function inviteGuest(member: Member, guest: NewGuest): Promise<GuestInvitation> {
  const { organizationId } = member;
  const { email, history } = guest;
  // Guests do not count as being on the team, so a guest can be invited to further channels.
  const isOnTeam = get(
    sql`select 1 from members join users on users.id = userId
        where organizationId = ${organizationId} and lower(email) = ${email} and not guest`,
  );
  if (isOnTeam) throw new Refusal(409, 'member', 'This person is on the team already.', ['email']);
  // Without duplicates and in order of id, as areSame compares the list with what channelsOf reads
  // in that order. If the newest message is number 41, "from_now" stores 41 and "all" stores 0.
  const channels = [...new Set(guest.channelIds)].toSorted().map((conversationId) => {
    const newest = newestInChannel(member, conversationId);
    return { conversationId, hiddenSeq: history === 'from_now' ? newest : 0 };
  });
  // Expired invitations are found too, and sending again renews them. A different history or set
  // of channels makes a separate invitation. hiddenSeq is not compared: the earlier rows stay as
  // they are, so "from_now" still counts from the first invitation.
  const earlier = all<InvitationRow>(
    sql`select * from guestInvitations
        where organizationId = ${organizationId} and email = ${email} and acceptedById is null`,
  ).find(({ id, ...one }) => one.history === history && areSame(channelsOf(id), channels));
  if (earlier) return sendAgain(member, earlier);

  const id = randomUUID();
  // 24 random bytes become 32 characters that can stand in a link without escaping.
  const token = randomBytes(24).toString('base64url');
  // An invitation that could not be sent is none.
  await sendLink(member, email, channels, token);
  const expiresAt = fromNow(LASTS_MS);
  // The invitation goes in before its channels, which refer to it. In one write, nobody can find
  // it with only some of them.
  write(() => {
    const row = { id, organizationId, email, history, expiresAt };
    const invitedById = member.membershipId;
    insert('guestInvitations', { ...row, tokenHash: hashOf(token), invitedById, createdAt: now() });
    for (const channel of channels)
      insert('invitedChannels', { invitationId: id, organizationId, ...channel });
    emit({ organizationId }, { type: 'people' });
  });
  return shown(id);
}

/** With a new link, which lasts as long as the first one did. Until it has gone, the old one holds. */
export async function sendAgain(member: Member, { id, email }: InvitationRow): Promise<GuestInvitation> {
  const token = randomBytes(24).toString('base64url');
  await sendLink(member, email, channelsOf(id), token);
  // While the email was on its way, the invitation may have been accepted or deleted. The
  // condition in the update checks this again, and when no row is left to change, the answer is
  // "not found".
  write(() => {
    const link = { tokenHash: hashOf(token), expiresAt: fromNow(LASTS_MS) };
    if (!update('guestInvitations', link, sql`id = ${id} and acceptedById is null`)) throw notFound();
    emit({ organizationId: member.organizationId }, { type: 'people' });
  });
  return shown(id);
}

/**
 * The order by id is part of the contract: areSame compares place by place.
 */
const channelsOf = (invitationId: string): Channel[] =>
  all(
    sql`select conversationId, hiddenSeq from invitedChannels where invitationId = ${invitationId}
        order by conversationId`,
  );

/**
 * Compares ids only, joined to one text, so both lists must be sorted the same way: "a,b" and
 * "b,a" would count as different.
 */
const areSame = (some: readonly Channel[], others: readonly Channel[]) =>
  some.map(({ conversationId }) => conversationId).join() ===
  others.map(({ conversationId }) => conversationId).join();

/**
 * A channel that is gone gives an empty list, which flatMap drops, so the names can be fewer than
 * the channels.
 */
const namesOf = (channels: readonly Channel[]): string[] =>
  channels.flatMap(
    ({ conversationId }) =>
      get<{ name: string }>(sql`select name from conversations where id = ${conversationId}`)?.name ?? [],
  );

/**
 * The token leaves the server only in this email. It stands behind the # of the link, a part that
 * browsers do not send with the request for the page. If sending fails, the error reaches the
 * caller before it has written anything.
 */
async function sendLink(
  { membershipId, organizationId }: Member,
  to: string,
  channels: readonly Channel[],
  token: string,
): Promise<void> {
  const from = get<{ name: string; company: string }>(
    sql`select displayName as name, organizations.name as company
        from memberships join users on users.id = userId join organizations on organizations.id = organizationId
        where memberships.id = ${membershipId} and organizationId = ${organizationId}`,
  );
  const names = namesOf(channels)
    .map((name) => `#${name}`)
    .join(', ');
  await sendAppEmail({
    to,
    subject: `${from?.name} invites you to ${names}`,
    text: [
      `${from?.name} of ${from?.company} invites you to follow ${names} on Halvo Varno, as a guest.`,
      `Open this link to join:\n${settings.url}/invite#token=${token}`,
      `It works for ${to} only, and for 14 days. If you did not expect it, you can ignore this email.`,
    ].join('\n\n'),
  });
}

/**
 * Reads the invitation back the way the list shows it, with the names of its channels. One that
 * was accepted in the meantime counts as gone.
 */
export const shown = (id: string): GuestInvitation => {
  const [invitation] = invitationsWhere(sql`id = ${id}`);
  if (!invitation) throw notFound('This invitation is not here any more.');
  return invitation;
};

/**
 * Pending invitations, newest first, expired ones among them so that they can be sent again. The
 * condition is put into the outer query, so it speaks of the columns of guestInvitations.
 */
export function invitationsWhere(condition: ReturnType<typeof sql>): GuestInvitation[] {
  const rows = all<InvitationRow & { channels: string }>(
    sql`select id, email, history, expiresAt,
          (select json_group_array(json_object('id', conversations.id, 'name', name) order by name)
            from invitedChannels join conversations on conversations.id = conversationId
            where invitationId = guestInvitations.id) as channels
        from guestInvitations where acceptedById is null and ${condition} order by createdAt desc`,
  );
  return rows.map(({ id, email, history, expiresAt, channels }) => ({
    id,
    email,
    channels: JSON.parse(channels) as GuestInvitation['channels'],
    expiresAt,
    history,
  }));
}

/**
 * Finds the row by the token's hash, whatever its state: callers have to ask stateOf themselves.
 * After sendAgain has replaced the hash, the older link ends here with "not found".
 */
function invitationOf(token: string | null): InvitationRow {
  const row = get<InvitationRow>(
    sql`select * from guestInvitations where tokenHash = ${hashOf(token ?? '')}`,
  );
  if (!row) throw notFound('This invitation is not valid any more. Ask for a new one.');
  return row;
}

/**
 * Acceptance is looked at first, so an invitation that was used and has since run out is "used".
 * The times are compared as text, which needs both in the one format that sorts by time.
 */
function stateOf({ acceptedById, expiresAt }: InvitationRow): InvitationPreview['state'] {
  if (acceptedById) return 'used';
  return expiresAt < now() ? 'expired' : 'open';
}

/**
 * A used or expired invitation is still described, with its state, so the page can say what is
 * wrong. Only an unknown token is refused.
 */
export function previewOf(token: string | null): InvitationPreview {
  const invitation = invitationOf(token);
  const organization = get<{ name: string }>(
    sql`select name from organizations where id = ${invitation.organizationId}`,
  );
  return {
    organizationName: organization?.name ?? '',
    emailHint: invitation.email,
    role: 'read_only',
    state: stateOf(invitation),
  };
}

export const guestPreviewOf = (token: string | null): GuestPreview => ({
  guest: true,
  channels: namesOf(channelsOf(invitationOf(token).id)),
});

/** The person sees the channels from now on, and works in the organization. A second time changes nothing. */
export function acceptInvitation(account: Account, token: string): void {
  const invitation = invitationOf(token);
  const { userId, sessionId } = account;
  const { id, organizationId, email } = invitation;
  // Having the link is not enough: the account must have the invited address. The account's side
  // is put in lower case, as the stored one already is. If no user is found, the comparison fails
  // as well.
  const person = get<{ email: string }>(sql`select email from users where id = ${userId}`);
  if (person?.email.toLowerCase() !== email) {
    throw forbidden(`This invitation is for ${email}. Sign in with that address to join.`);
  }
  const state = stateOf(invitation);
  // Whoever accepted it may open the link again and gets past this. An expired one has
  // acceptedById null, which equals no user, so it is refused for everybody.
  if (state !== 'open' && invitation.acceptedById !== userId) {
    throw new Refusal(409, state, 'This invitation cannot be used any more. Ask for a new one.');
  }
  write(() => {
    // Only the first time gives membership and channels. Later visits skip to the session below,
    // so they cannot bring back access that was taken away since.
    if (state === 'open') {
      const membershipId = membershipIn(organizationId, userId);
      for (const { conversationId, hiddenSeq } of channelsOf(id)) {
        letGuestIn(conversationId, membershipId, hiddenSeq);
      }
      update('guestInvitations', { acceptedById: userId }, sql`id = ${id}`);
      emit({ organizationId }, { type: 'people' });
    }
    // Moves this session to the organization, but only if the person is among its members now.
    // Somebody who accepted and was removed later stays where they were.
    run(
      sql`update sessions set organizationId = ${organizationId} where id = ${sessionId}
          and exists (select 1 from members where organizationId = ${organizationId} and userId = ${userId})`,
    );
  });
  // Pages that are open for another organization connect again.
  closeStreamsOf(sessionId);
}

/** Part of a write: as a guest, unless they are on the team. Who had left comes back to what they had written. */
function membershipIn(organizationId: string, userId: string): string {
  // Three cases: a new person gets a membership, somebody who had left gets the old one back as a
  // guest, and an active member keeps their role untouched.
  const known = get<{ id: string; leftAt: string | null }>(
    sql`select id, leftAt from memberships where organizationId = ${organizationId} and userId = ${userId}`,
  );
  const guest = { role: 'read_only', guest: true };
  if (!known) {
    const id = randomUUID();
    insert('memberships', { id, organizationId, userId, ...guest, createdAt: now() });
    return id;
  }
  if (known.leftAt !== null) {
    // What they were in then, they are not in now.
    run(sql`delete from conversationMembers where membershipId = ${known.id}`);
    // The id stays the same, so what refers to this membership still belongs to the person,
    // whatever role they had before.
    update('memberships', { ...guest, leftAt: null }, sql`id = ${known.id}`);
  }
  return known.id;
}
