/** The maker's other apps in which somebody is at work too: they can be asked to take them out as well. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, anyOf, get, insert, sql, update, whenWritten, write } from '#server/core/database.ts';
import { needFreshSignIn } from '#server/core/fresh-sign-in.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { note } from '#server/core/no-room.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { route } from '#server/core/routes.ts';
import { appsOf, removeFromApp } from '#server/outside/halvo-apps/index.ts';
import type { ElsewhereApp, ElsewhereRemoval } from '#shared/records/team.ts';
import { removalStatusRule, removeElsewhereRule } from '#shared/rules/team.ts';

/** Whoever has just removed somebody here is not asked once more who they are. */
const GRACE_MS = 60_000;

/** Also of those who have left. */
const anybody = recordOf<{ userId: string }>(sql`memberships`, ofOrganization);

/**
 * A removal is asked for in one request and answered later: the second route gives back ids, and
 * the third tells for those ids how far each one is. It looks just within the asker's own
 * organization, so ids from another one are left out.
 */
export const elsewhereRoutes = [
  route(
    'GET',
    '/organization/members/:anybody/elsewhere',
    { can: 'member.remove', sees: { anybody } },
    ({ anybody: { id, userId } }) => ({ apps: appsElsewhere(id, userId) }),
  ),
  route(
    'POST',
    '/organization/members/:anybody/remove-elsewhere',
    { can: 'member.remove', sees: { anybody }, body: removeElsewhereRule },
    ({ member, anybody: { id, userId }, body }) => {
      needFreshSignIn(member, GRACE_MS);
      // The targets from the request do no more than pick from the list worked out here. A place
      // where the person has no seat, that cannot be asked, or that was asked already drops out
      // silently.
      const wanted = new Set(body.targets.map(keyOf));
      const apps = appsElsewhere(id, userId).filter(
        (app) => app.canRemove && !app.pending && wanted.has(keyOf(app)),
      );
      // One write for all of them, so either every request is recorded with its job or none is.
      return write(() => ({ requested: apps.map((app) => askToRemove(member, id, app)) }));
    },
  ),
  route(
    'POST',
    '/organization/removals/status',
    { can: 'member.remove', body: removalStatusRule },
    ({ member, body }) => ({
      removals: all<ElsewhereRemoval>(
        sql`select id, app, status, reason from removalsElsewhere
            where id in ${anyOf(body.ids)} and ${ofOrganization(member)}`,
      ),
    }),
  ),
];

/**
 * The product alone is not enough, since somebody can be in two organizations of the same one:
 * "halvobookkeeping:books" and "halvobookkeeping:shop" are different places.
 */
const keyOf = ({ product, orgId }: { product: string; orgId: string }) => `${product}:${orgId}`;

/**
 * The seats are found by the user, but the open requests by the membership. Requests that were
 * answered do not count, so after a refusal the app can be asked again.
 */
function appsElsewhere(membershipId: string, userId: string): ElsewhereApp[] {
  const waiting = all<{ product: string; orgId: string }>(
    sql`select product, orgId from removalsElsewhere where membershipId = ${membershipId} and status = 'pending'`,
  );
  const asked = new Set(waiting.map(keyOf));
  return appsOf(userId).map((app) => ({ ...app, pending: asked.has(keyOf(app)) }));
}

/**
 * Has to run inside a write. The membershipId passed in is that of the person to remove, while the
 * one of member is kept as askedById, because the app is asked in that person's name.
 */
function askToRemove(member: Member, membershipId: string, { product, orgId, app }: ElsewhereApp) {
  const id = randomUUID();
  const { organizationId, membershipId: askedById } = member;
  const asked = { id, organizationId, membershipId, askedById, at: now() };
  // No status is given, so the table's own default has to be 'pending': the job and appsElsewhere
  // both look for that.
  insert('removalsElsewhere', { ...asked, product, orgId, app });
  schedule(removal, now(), { id });
  return { id, app };
}

/**
 * Also the time an app has to answer before it may be asked a second time.
 */
const RETRY_MS = 60_000;

/** Goes on until the app has answered, also when the server stops in between. */
const removal = dueJob('remove-from-other-app', ({ id }: { id: string }) => {
  const asked = get<{ product: string; orgId: string; userId: string; byId: string }>(
    sql`select product, orgId, theirs.userId, askers.userId as byId
        from removalsElsewhere join memberships as theirs on theirs.id = membershipId
          join memberships as askers on askers.id = askedById
        where removalsElsewhere.id = ${id} and status = 'pending'`,
  );
  // This ends the chain of retries: once the answer is stored, the run that was planned ahead
  // finds nothing pending and plans no other.
  if (!asked) return;
  // The next try is planned before the app is asked. If the call fails or the server stops, the
  // row is still pending and this run asks again a minute later.
  schedule(removal, fromNow(RETRY_MS), { id });
  // The app is asked after the write is through, so no request goes out for a write that is
  // undone, and the database is not held while waiting. A null reason means removed, and any other
  // is kept as a refusal. A failed call is just logged and leaves the row pending.
  whenWritten(() => {
    removeFromApp(asked)
      .then((reason) =>
        note(() =>
          update(
            'removalsElsewhere',
            { status: reason === null ? 'removed' : 'refused', reason },
            sql`id = ${id}`,
          ),
        ),
      )
      .catch(console.error);
  });
});
