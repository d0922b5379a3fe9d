/** Invites colleagues to a presentation, and reminds those who have not come. */
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, sql, update, write } from '#server/core/database.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { directWith } from '#server/domains/chat/public/direct.ts';
import { postCard } from '#server/domains/chat/public/post-card.ts';
import { namedMembers, needMembers } from '#server/domains/people/public/members.ts';
import type { PresentationInvited, PresentationPeople } from '#shared/records/presentations.ts';
import {
  type PresentationInvite,
  presentationInviteRule,
  presentationNudgeRule,
} from '#shared/rules/presentations.ts';
import { ownPresentation, type PresentationRow } from './presentations.ts';
import { noteHeard } from './states.ts';

/**
 * Two minutes, as the refusal in remind tells them; change both together.
 */
const REMINDED_APART_MS = 120_000;

/**
 * Shared by the routes below, so that only the presenter gets through any of them.
 */
const sees = { presentation: ownPresentation };

export const invitingRoutes = [
  route(
    'GET',
    '/presentations/:presentation/people',
    { sees },
    ({ presentation: { id, organizationId } }): PresentationPeople => {
      // Asking for this list also counts as a sign that the presenter is there.
      noteHeard(id);
      // By rowid they come in the order in which they were first invited, as inviting again adds
      // no row.
      const invited = all<{ membershipId: string }>(
        sql`select membershipId from presentationInvitations where presentationId = ${id} order by rowid`,
      );
      return {
        people: namedMembers(
          organizationId,
          invited.map(({ membershipId }) => membershipId),
        ),
      };
    },
  ),
  route(
    'POST',
    '/presentations/:presentation/invite',
    { can: 'chat.use', sees, body: presentationInviteRule },
    ({ member, presentation, body }) => {
      needSameOrganization(member, presentation);
      // Messages and invitations are one write: if one conversation is refused, the others get no
      // card either.
      return write(() => invite(member, presentation, body));
    },
  ),
  route(
    'POST',
    '/presentations/:presentation/nudge',
    { can: 'chat.use', sees, body: presentationNudgeRule },
    ({ member, presentation, body }) => {
      needSameOrganization(member, presentation);
      write(() => remind(member, presentation, body.membershipId));
    },
  ),
];

/** Its presenter may be at work in another organization by now, whose people do not see it. */
function needSameOrganization(member: Member, { organizationId }: PresentationRow): void {
  if (member.organizationId === organizationId) return;
  throw new Refusal(
    409,
    'elsewhere',
    'You work in another organization now. Go back to the one of this presentation to invite people.',
  );
}

/** Part of a write. They get a message from the presenter, with the way in. */
function invite(
  member: Member,
  { id: presentationId, title }: PresentationRow,
  { conversationIds, membershipIds, clientKey, insteadOf }: PresentationInvite,
): PresentationInvited {
  const { organizationId, membershipId: presenterId } = member;
  needMembers(organizationId, membershipIds, 'membershipIds');
  const conversations = new Set(conversationIds);
  // The sets drop duplicates, and presenters do not invite themselves. Given A, A and the
  // presenter, one person is invited and counted.
  const people = new Set(membershipIds.filter((id) => id !== presenterId));
  const text = `${nameOf(member)} is hosting a meeting: ${title}`;
  const card = { name: 'presentation', recordId: presentationId } as const;
  // The list is built before the loop begins, so each direct conversation has been looked up
  // before the first card is posted. The same client key goes to each of them, which lets a
  // repeated request be recognized there.
  for (const id of [...conversations, ...people.values().map((person) => directWith(member, [person]))]) {
    postCard(member, id, { text, card, clientKey, insteadOf });
  }
  // Inviting somebody again leaves their row as it is, with the time of the last reminder, so it
  // does not shorten the wait for the next one.
  for (const id of people) {
    run(
      sql`insert into presentationInvitations (presentationId, membershipId) values (${presentationId}, ${id})
          on conflict do nothing`,
    );
  }
  return { conversations: conversations.size, people: people.size };
}

/** Part of a write. */
function remind(member: Member, { id: presentationId, title }: PresentationRow, membershipId: string): void {
  const which = sql`presentationId = ${presentationId} and membershipId = ${membershipId}`;
  const invited = get<{ remindedAt: string | null }>(
    sql`select remindedAt from presentationInvitations where ${which}`,
  );
  if (!invited) throw notFound('They were not invited.');
  // An invitation outlasts a membership, so whether they still belong to the organization is asked
  // again.
  needMembers(member.organizationId, [membershipId], 'membershipId');
  // Null means never reminded. Reminded at 12:00:00 and tried at 12:01:30, the limit is 11:59:30,
  // which is earlier than the reminder, so it is refused; at 12:02:01 the limit is 12:00:01 and it
  // passes.
  if (invited.remindedAt && invited.remindedAt > fromNow(-REMINDED_APART_MS)) {
    throw new Refusal(429, 'too_many', 'They were nudged a moment ago. Wait two minutes.');
  }
  // Noted in the same write as the message, so a second request finds the time already set.
  update('presentationInvitations', { remindedAt: now() }, which);
  postCard(member, directWith(member, [membershipId]), {
    text: `🔔 ${nameOf(member)} is waiting for you in the meeting: ${title}`,
    card: { name: 'presentation', recordId: presentationId },
  });
}

const nameOf = ({ organizationId, membershipId }: Member): string =>
  namedMembers(organizationId, [membershipId])[0]?.name ?? '';
