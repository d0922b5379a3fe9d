/** A visit from its beginning to its end. An organization has one at a time. */
import type { Account, Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, sql, update, whenWritten } from '#server/core/database.ts';
import { dueJob } from '#server/core/jobs.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type {
  RecordedVisit,
  RepVisit,
  SupportShownItem,
  SupportVisit,
  SupportVisitEvent,
  VisitEnd,
} from '#shared/records/support-visits.ts';
import { forgetLooks, recordEvent } from './record.ts';
import { type Rep, repOf } from './staff.ts';
import type { VisitRow } from './tables.ts';

export const isLive = ({ endedAt, expiresAt }: Pick<VisitRow, 'endedAt' | 'expiresAt'>): boolean =>
  endedAt === null && expiresAt > now();

const isOver = () => new Refusal(409, 'visit_ended', 'This visit has ended.');

/** Refuses whatever only makes sense while somebody is here. */
export function needLive(visit: VisitRow): void {
  if (!isLive(visit)) throw isOver();
}

/** For the team: any visit to their organization. */
export const visitHere = recordOf<VisitRow>(
  sql`supportVisits`,
  ({ organizationId }) => sql`organizationId = ${organizationId}`,
  'This visit is not here any more.',
);

/** For the visitor: their own, also once it is over. */
export function ownVisit(id: string, account: Account): VisitRow & { rep: Rep } {
  const rep = repOf(account);
  const visit = get<VisitRow>(
    sql`select * from supportVisits where id = ${id} and repUserId = ${account.userId}`,
  );
  if (!rep || !visit) throw notFound('This visit is not here any more.');
  return { ...visit, rep };
}

/** The same for whatever is seen and done in it. */
export function liveVisit(id: string, account: Account): VisitRow & { rep: Rep } {
  const visit = ownVisit(id, account);
  needLive(visit);
  return visit;
}

/** Part of a write, or a read. */
export const visitIn = (organizationId: string): VisitRow | undefined =>
  get(sql`select * from supportVisits where organizationId = ${organizationId} and endedAt is null`);

/** The team and the visitor read again how the visit stands. */
export function tellOfVisit({ organizationId, repUserId }: Pick<VisitRow, 'organizationId' | 'repUserId'>) {
  emit({ organizationId }, { type: 'support_visit' });
  if (repUserId) emit({ userIds: [repUserId] }, { type: 'support_visit' });
}

/** Part of a write. Ended twice, it ended the first time. */
export function endVisit(visit: VisitRow, by: VisitEnd, byId?: string): void {
  // What ran out before did so by itself.
  const endedBy = visit.expiresAt > now() ? by : 'expired';
  const endedAt = endedBy === 'expired' ? visit.expiresAt : now();
  if (!update('supportVisits', { endedAt, endedBy }, sql`id = ${visit.id} and endedAt is null`)) return;
  recordEvent(visit, {
    kind: 'ended',
    what: endedBy,
    byId: endedBy === 'customer' ? byId : null,
    at: endedAt,
  });
  whenWritten(() => forgetLooks(visit.id));
  tellOfVisit(visit);
}

export const endWhenDue = dueJob('end-support-visit', ({ id }: { id: string }) => {
  const visit = get<VisitRow>(sql`select * from supportVisits where id = ${id}`);
  if (visit) endVisit(visit, 'expired');
});

type ShownRow = SupportShownItem & { shownAt: string };

/** What the team shows in it now. */
const shownIn = (visitId: string): ShownRow[] =>
  all(
    sql`select id, kind, itemId, shownAt from supportShownItems
        where visitId = ${visitId} and unshownAt is null order by shownAt, id`,
  );

/** The visit that goes on, for whoever of the team asks. */
export function visitFor({ organizationId, permissions }: Member): SupportVisit | null {
  const visit = visitIn(organizationId);
  if (!visit || !isLive(visit)) return null;
  const { id, repFirstName, mode, expiresAt } = visit;
  const shown = shownIn(id).map(({ id: shownId, kind, itemId }) => ({ id: shownId, kind, itemId }));
  return { id, repFirstName, mode, expiresAt, canEnd: permissions.includes('varno.manage'), shown };
}

/** All of them with their record, the latest first. */
export function recordedVisits(organizationId: string): RecordedVisit[] {
  const visits = all<VisitRow>(
    sql`select * from supportVisits where organizationId = ${organizationId} order by openedAt desc, id`,
  );
  const theirs = sql`select id from supportVisits where organizationId = ${organizationId}`;
  type EventRow = Omit<SupportVisitEvent, 'detail'> & { visitId: string; count: number; byRep: number };
  const events = Map.groupBy(
    all<EventRow>(
      sql`select id, visitId, kind, what, count, at, ${memberName(sql`byId`)} as byName,
            kind in ('opened', 'viewed', 'change') or (kind = 'ended' and what = 'rep') as byRep
          from supportVisitEvents where visitId in (${theirs}) order by at, rowKey`,
    ),
    ({ visitId }) => visitId,
  );
  const shown = Map.groupBy(
    all<RecordedVisit['shown'][number] & { visitId: string }>(
      sql`select id, visitId, kind, itemId, shownAt, unshownAt, ${memberName(sql`byId`)} as byName
          from supportShownItems where visitId in (${theirs}) order by shownAt, id`,
    ),
    ({ visitId }) => visitId,
  );
  return visits.map(({ id, repFirstName, mode, openedAt, expiresAt, endedAt, endedBy }) => ({
    id,
    repFirstName,
    mode,
    openedAt,
    expiresAt,
    endedAt,
    endedBy,
    events: (events.get(id) ?? []).map(({ id: eventId, kind, what, at, count, byRep, byName }) => ({
      id: eventId,
      kind,
      what,
      at,
      detail: kind === 'viewed' ? { count } : {},
      byName: byRep ? repFirstName : byName,
    })),
    shown: shown.get(id) ?? [],
  }));
}

/** The visit as its visitor follows it. */
export function repVisit({ rep, ...visit }: VisitRow & { rep: Rep }): RepVisit {
  const { id, organizationId, mode, openedAt, expiresAt } = visit;
  const organization = get<{ name: string }>(
    sql`select name from organizations where id = ${organizationId}`,
  );
  const live = isLive(visit);
  // Its end may not be written down yet.
  const end = live ? null : (visit.endedBy ?? 'expired');
  return {
    id,
    organizationId,
    organizationName: organization?.name ?? '',
    repFirstName: visit.repFirstName,
    mode,
    level: rep.level,
    status: live ? 'live' : 'ended',
    openedAt,
    expiresAt,
    endedAt: live ? null : (visit.endedAt ?? expiresAt),
    endedBy: end,
    can: { fix: mode === 'fix' },
    shown: shownIn(id).map(({ id: shownId, kind, shownAt }) => ({ id: shownId, kind, shownAt })),
    now: now(),
  };
}
