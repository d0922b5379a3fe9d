/** The cards as they are kept, each for its person alone, and as pages read them. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, type Columns, get, insert, sql, update } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { ActionResult, SibboAction } from '#shared/records/sibbo.ts';
import type { ActionKind, Proposed } from '#shared/rules/sibbo-actions.ts';
import type { ActionFailure, ActionState } from '#shared/vocabulary/sibbo.ts';
import { SAVED_WORK } from '#shared/vocabulary/sibbo-week.ts';
import { tellPerson } from '../tell-person.ts';
import { type Drawn, doorOf } from './doors.ts';

export type ActionRow = {
  id: string;
  membershipId: string;
  turnId: string | null;
  kind: ActionKind;
  payload: string;
  card: string;
  seen: string;
  result: string | null;
  before: string | null;
  status: ActionState;
  failure: ActionFailure | null;
  batchId: string | null;
  since: string;
  createdAt: string;
  doneAt: string | null;
  undoUntil: string | null;
  /** Since then another server may have done its part. */
  reachedAt: string | null;
};

export const ownAction = recordOf<ActionRow>(
  sql`sibboActions`,
  ({ membershipId }) => sql`membershipId = ${membershipId}`,
  'That is no longer there.',
);

/** `turnId`: null where it stands outside of a chat. */
type Place = { turnId: string | null; position: number; batchId: string | null; since: string };

/** Part of a write. */
export function addAction(
  { organizationId, membershipId }: Member,
  kind: ActionKind,
  drawn: Drawn,
  place: Place,
): void {
  insert('sibboActions', {
    id: randomUUID(),
    organizationId,
    membershipId,
    ...place,
    ...drawn,
    kind,
    createdAt: now(),
  });
}

/** By their turns, each in the order of the answer. `+`: not by their person, who may have thousands. */
export function actionsOfTurns(member: Member, turnIds: readonly string[]): Map<string, SibboAction[]> {
  const rows = all<ActionRow>(
    sql`select * from sibboActions where turnId in ${anyOf(turnIds)} and +membershipId = ${member.membershipId}
        order by position`,
  );
  const byTurn = Map.groupBy(rows, ({ turnId }) => turnId ?? '');
  return new Map([...byTurn].map(([turnId, found]) => [turnId, found.map(asAction)]));
}

export function asAction(row: ActionRow): SibboAction {
  const { id, kind, status, failure, batchId, createdAt, doneAt, undoUntil } = row;
  const stored = row.result === null ? null : (JSON.parse(row.result) as ActionResult);
  const standing = status === 'done' ? howItStands(row) : {};
  const drawn = JSON.parse(row.card) as object;
  const waiting = status === 'proposed' && doorOf(kind)?.waiting;
  const card = waiting ? (waiting(drawn, JSON.parse(row.payload)) as object) : drawn;
  return {
    id,
    kind,
    status,
    card: { kind, ...card },
    ...(status === 'proposed' && row.reachedAt !== null && { mayBeDone: true }),
    result: stored && { ...stored, ...standing },
    undoUntil: status === 'done' ? undoUntil : null,
    failure,
    batchId,
    createdAt,
    doneAt,
    minutesSaved: (SAVED_WORK[kind]?.minutes ?? 0) * (stored?.changed ?? 1),
  } as SibboAction;
}

/** What became of it elsewhere since it was done, such as of its e-mail. */
export const howItStands = (row: Pick<ActionRow, 'id' | 'membershipId' | 'kind' | 'payload'>): ActionResult =>
  doorOf(row.kind)?.standing?.({
    id: row.id,
    membershipId: row.membershipId,
    payload: JSON.parse(row.payload),
  }) ?? {};

/** What waits to be pressed, or what was done, with what was undone since. The latest first. */
export function latestActions(
  { membershipId }: Member,
  { status, limit }: { status: 'proposed' | 'done'; limit: number },
): SibboAction[] {
  const which =
    status === 'done'
      ? sql`doneAt is not null and status in ('done', 'undone') order by doneAt desc`
      : sql`doneAt is null and status = 'proposed' order by createdAt desc`;
  return all<ActionRow>(
    sql`select * from sibboActions where membershipId = ${membershipId} and ${which}, position limit ${limit}`,
  ).map(asAction);
}

export const actionFor = (member: Member, id: string): SibboAction => asAction(ownAction(id, member));

export function needProposed({ status, reachedAt }: ActionRow): void {
  if (status !== 'proposed') {
    throw new Refusal(409, 'pressed', 'This was pressed already, perhaps in another window.');
  }
  if (reachedAt !== null) {
    const message = 'This was pressed already, and may be done. Press it again to see what came of it.';
    throw new Refusal(409, 'pressed', message);
  }
}

export type Change = Columns<'sibboActions'>;

/** Part of a write. */
export function change({ membershipId }: Member, id: string, columns: Change): void {
  update('sibboActions', columns, sql`id = ${id}`);
  tellPerson(membershipId);
}

/** What stands on a card of theirs, for whoever writes it anew. */
export function proposalOf(member: Member, id: string): Proposed | null {
  const row = get<ActionRow>(
    sql`select * from sibboActions where id = ${id} and membershipId = ${member.membershipId}`,
  );
  return row ? { kind: row.kind, payload: JSON.parse(row.payload) } : null;
}

/** What was seen for a card that still waits to be pressed, and says what it did then. */
export function waitingCard(
  member: Member,
  id: string,
  { payload }: Proposed,
): { earlier: unknown } | undefined {
  const row = get<ActionRow>(
    sql`select * from sibboActions where id = ${id} and membershipId = ${member.membershipId}
          and status = 'proposed' and reachedAt is null and payload = ${JSON.stringify(payload)}`,
  );
  return row && { earlier: JSON.parse(row.seen) };
}

/** Part of a write: another card has taken its place. */
export const expireAction = (member: Member, id: string): void => change(member, id, { status: 'expired' });

const stillWaiting = ({ membershipId }: Member, ids: readonly string[]) =>
  sql`id in ${anyOf(ids)} and +membershipId = ${membershipId} and status = 'proposed' and reachedAt is null`;

/** What stands on those that nobody has pressed. */
export const waitingAmong = (member: Member, ids: readonly string[]): Proposed[] =>
  all<ActionRow>(
    sql`select * from sibboActions where ${stillWaiting(member, ids)} order by createdAt, position`,
  ).map(({ kind, payload }) => ({ kind, payload: JSON.parse(payload) }));

/** Part of a write: the cards of a new answer take the place of these. Where it has none, these go on below its words. */
export function makeWay(member: Member, ids: readonly string[], turnId: string): void {
  if (ids.length === 0) return;
  const hasNew = get(sql`select 1 from sibboActions where turnId = ${turnId}`) !== undefined;
  update('sibboActions', hasNew ? { status: 'expired' } : { turnId }, stillWaiting(member, ids));
  tellPerson(member.membershipId);
}
