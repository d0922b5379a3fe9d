/**
 * What Sibbo proposed, as cards. Nothing but the person's own press carries one out, with the rights that they have then, and
 * however often it comes, it happens once.
 */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import type { SibboActionOf } from '#server/core/assistant.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, insert, sql, update, wholly, write } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { nextTurn } from '#server/core/turns.ts';
import type { ActionResult, SibboAction } from '#shared/records/sibbo.ts';
import { applyRule } from '#shared/rules/form.ts';
import {
  type ActionEdit,
  type ActionKind,
  NOTHING_TO_CHANGE,
  type Proposed,
  proposalRule,
} from '#shared/rules/sibbo-actions.ts';
import { ACTION_FAILURES, type ActionFailure, type ActionState } from '#shared/vocabulary/sibbo.ts';
import { SAVED_WORK } from '#shared/vocabulary/sibbo-week.ts';
import { editedPayload } from './editing.ts';
import { tellPerson } from './tell-person.ts';

type ActionRow = {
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

// oxlint-disable-next-line typescript/no-explicit-any -- the area of each kind reads what it has written itself
type Door = SibboActionOf<any, any, any, any, any>;

/** Nothing where no area does this yet. */
export function doorOf(kind: ActionKind): Door | undefined {
  for (const [, actions] of fromAreas('sibboActions')) {
    const door: Door | undefined = actions[kind];
    if (door) return door;
  }
  return undefined;
}

function needDoor(member: Member, kind: ActionKind): Door {
  const door = doorOf(kind);
  if (!door) throw new Refusal(409, 'not_yet', 'Sibbo can’t do that yet.');
  if (door.can && !member.permissions.includes(door.can)) throw forbidden();
  return door;
}

/** Why something is over for good; nothing where it may still work later. */
export function failureOf(error: unknown): ActionFailure | undefined {
  if (!(error instanceof Refusal) || error.code === 'unavailable') return undefined;
  const named = ACTION_FAILURES.find((one) => one === error.code);
  return named ?? (error.status === 404 ? 'gone' : error.status === 403 ? 'not_allowed' : undefined);
}

/** What a row keeps of a proposal. */
type Drawn = Pick<ActionRow, 'payload' | 'card' | 'seen'>;

/** What other servers know of it, or their refusal, thrown when the card is drawn. */
export type Found = () => unknown;
const nothingFound: Found = () => undefined;

/** Asks them, before the write in which the card is drawn. */
export async function findFor(
  member: Member,
  { kind, payload }: Proposed,
  earlier?: unknown,
): Promise<Found> {
  try {
    const found: unknown = await needDoor(member, kind).find?.(member, payload, earlier);
    return () => found;
  } catch (error) {
    return () => {
      throw error;
    };
  }
}

/**
 * Draws the card, and changes nothing. Refuses what the person may not do, or what cannot be. `earlier`: what was seen for the card
 * whose place it takes.
 */
export function drawCard(
  member: Member,
  { kind, payload }: Proposed,
  { found = nothingFound, ...when }: { since: string; earlier?: unknown; found?: Found },
): Drawn {
  const door = needDoor(member, kind);
  const { card, seen } = door.propose(member, payload, { ...when, found: found() });
  return {
    payload: JSON.stringify(payload),
    card: JSON.stringify(card),
    seen: JSON.stringify(seen ?? null),
  };
}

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

function asAction(row: ActionRow): SibboAction {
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

const pressed = ({ id, payload, card, seen, since }: ActionRow) => ({
  id,
  payload: JSON.parse(payload) as never,
  card: JSON.parse(card) as never,
  seen: JSON.parse(seen) as unknown,
  since,
});

/** Whoever presses twice, or lost the answer, gets what came of the first time. */
export async function confirmAction(member: Member, id: string): Promise<SibboAction> {
  const row = ownAction(id, member);
  await needAsShown(member, row);
  const reached = row.status === 'proposed' ? await reachFor(member, row) : nothingReached;
  const isTakenBack = write(() => {
    const current = ownAction(id, member);
    if (current.status !== 'proposed') return false;
    const outcome = outcomeOf(member, current, reached);
    change(member, id, outcome);
    return outcome.status === 'failed' && reached.has;
  });
  if (isTakenBack) await tellWhatIsLeft(member, id, 'skipped');
  return actionFor(member, id);
}

/** Nobody gets another invoice than the one on their card. What may be done already is only asked about. */
async function needAsShown(member: Member, row: ActionRow): Promise<void> {
  const door = doorOf(row.kind);
  if (row.status !== 'proposed' || row.reachedAt !== null || !door?.stillSo) return;
  if (await door.stillSo(member, pressed(row))) return;
  const proposal: Proposed = { kind: row.kind, payload: JSON.parse(row.payload) };
  const found = await findFor(member, proposal);
  write(() => {
    const current = ownAction(row.id, member);
    if (current.status === 'proposed' && current.payload === row.payload) {
      change(member, row.id, drawCard(member, proposal, { since: row.since, found }));
    }
  });
  throw new Refusal(
    409,
    'renewed',
    'This has changed in the meantime. Look at it once more, and press again.',
  );
}

/** What another server did not take back, the card says. */
async function tellWhatIsLeft(member: Member, id: string, as: 'skipped' | 'leftAlone'): Promise<void> {
  const row = ownAction(id, member);
  const left = (await doorOf(row.kind)?.leftElsewhere?.(member, pressed(row))) ?? [];
  if (left.length === 0) return;
  write(() => {
    const result = JSON.parse(ownAction(id, member).result ?? '{}') as ActionResult;
    change(member, id, { result: JSON.stringify({ ...result, [as]: left } satisfies ActionResult) });
  });
}

/** What other servers did for it, or their refusal, thrown when it is carried out. */
type Reached = { has: boolean; what: () => unknown };
const nothingReached: Reached = { has: false, what: () => undefined };

async function reachFor(member: Member, row: ActionRow): Promise<Reached> {
  const door = doorOf(row.kind);
  if (door?.reach) return reachOutside(member, row.id);
  if (!door?.fetch) return nothingReached;
  try {
    const fetched: unknown = await needDoor(member, row.kind).fetch?.(member, pressed(row));
    return { has: false, what: () => fetched };
  } catch (error) {
    return refusing(error);
  }
}

const refusing = (error: unknown): Reached => ({
  has: false,
  what: () => {
    throw error;
  },
});

async function reachOutside(member: Member, id: string): Promise<Reached> {
  const row = write(() => {
    const waiting = ownAction(id, member);
    // From now on the card says what may have happened already, so nobody changes it.
    if (waiting.reachedAt === null) update('sibboActions', { reachedAt: now() }, sql`id = ${id}`);
    return waiting;
  });
  const isUnchanged = () =>
    write(() => update('sibboActions', { reachedAt: row.reachedAt }, sql`id = ${id}`));
  try {
    const what: unknown = await needDoor(member, row.kind).reach?.(member, pressed(row));
    if (what !== undefined) return { has: true, what: () => what };
    isUnchanged();
    return nothingReached;
  } catch (error) {
    const isKnown =
      failureOf(error) !== undefined ||
      (error instanceof Refusal && (error.status < 500 || error.code === 'unavailable'));
    if (!isKnown) throw noAnswer(error);
    isUnchanged();
    return refusing(error);
  }
}

/** Nobody knows whether it has happened. */
function noAnswer(error: unknown): unknown {
  if (!(error instanceof Refusal)) return error;
  const message = 'No answer came, so this may be done already. Press it again in a moment: it happens once.';
  return new Refusal(error.status, error.code, message);
}

type Change = Partial<Record<keyof ActionRow, string | null>>;

function outcomeOf(member: Member, row: ActionRow, reached: Reached): Change {
  const door = doorOf(row.kind);
  try {
    const { result, undo } = wholly(() =>
      needDoor(member, row.kind).carryOut(member, pressed(row), reached.what()),
    );
    const done = { result: JSON.stringify(result), doneAt: now() };
    // Others were quicker, everywhere.
    if (result.changed === 0) return { ...done, status: 'failed', failure: 'changed' };
    const back = undo && { before: JSON.stringify(undo.before ?? null), undoUntil: undo.until };
    return { ...done, status: 'done', ...back };
  } catch (error) {
    const failure = failureOf(error) ?? (reached.has && error instanceof Refusal ? 'unavailable' : undefined);
    if (!failure) throw error;
    if (reached.has) door?.takeBack?.(member, pressed(row), reached.what());
    return { status: 'failed', failure };
  }
}

/**
 * Each for itself, so that everybody else gets their turn: a plan may change hundreds of tickets. One that cannot be done now stays
 * as it was. Refuses only where that is all of them.
 */
export async function confirmActions(member: Member, ids: readonly string[]): Promise<SibboAction[]> {
  const refusals: Refusal[] = [];
  const actions: SibboAction[] = [];
  const chosen = new Set(ids);
  for (const id of chosen) {
    await nextTurn();
    try {
      actions.push(await confirmAction(member, id));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      refusals.push(error);
      actions.push(...stillThere(member, id));
    }
  }
  const [first] = refusals;
  if (first && refusals.length === chosen.size) throw first;
  return actions;
}

const stillThere = (member: Member, id: string): SibboAction[] =>
  get(sql`select 1 from sibboActions where id = ${id} and membershipId = ${member.membershipId}`)
    ? [actionFor(member, id)]
    : [];

export async function editAction(member: Member, id: string, edit: ActionEdit): Promise<SibboAction> {
  const row = ownAction(id, member);
  // The last ticket was left out already, and the answer was lost.
  if (row.status === 'expired' && edit.dropTicketIds) return asAction(row);
  needProposed(row);
  const payload = editedPayload(row, edit);
  const changed = payload && checkedPayload(row.kind, payload);
  const earlier: unknown = JSON.parse(row.seen);
  const found = changed ? await findFor(member, changed, earlier) : nothingFound;
  const edited = write(() => {
    const current = ownAction(id, member);
    needProposed(current);
    // In another window, meanwhile: what was changed there stays.
    if (current.payload !== row.payload) return undefined;
    // All of its tickets were left out.
    if (!changed) {
      change(member, id, { status: 'expired', failure: 'dismissed' });
      return actionFor(member, id);
    }
    try {
      change(member, id, drawCard(member, changed, { since: row.since, earlier, found }));
    } catch (error) {
      // Nothing is left of it but what is gone.
      if (!edit.dropTicketIds || failureOf(error) !== 'gone') throw error;
      change(member, id, { status: 'expired', failure: 'gone' });
    }
    return actionFor(member, id);
  });
  return edited ?? editAction(member, id, edit);
}

function checkedPayload(kind: ActionKind, payload: object): Proposed {
  const checked = applyRule(proposalRule, { ref: 'p1', kind, payload });
  if (checked.ok) return checked.value;
  const [failure] = checked.failures;
  throw new Refusal(422, 'invalid', failure?.message ?? NOTHING_TO_CHANGE);
}

function needProposed({ status, reachedAt }: ActionRow): void {
  if (status !== 'proposed') {
    throw new Refusal(409, 'pressed', 'This was pressed already, perhaps in another window.');
  }
  if (reachedAt !== null) {
    const message = 'This was pressed already, and may be done. Press it again to see what came of it.';
    throw new Refusal(409, 'pressed', message);
  }
}

/** Whoever lost the answer gets it again. */
export async function undoAction(member: Member, id: string): Promise<SibboAction> {
  const done = ownAction(id, member);
  if (done.status === 'undone') return asAction(done);
  await needUndo(member, done).reachBack?.(member, pressed(done));
  write(() => {
    const row = ownAction(id, member);
    if (row.status === 'undone') return;
    const back = needUndo(member, row).undo?.(member, pressed(row), JSON.parse(row.before ?? 'null'));
    const result = { ...(JSON.parse(row.result ?? '{}') as ActionResult), ...back };
    change(member, id, { status: 'undone', result: JSON.stringify(result) });
  });
  await tellWhatIsLeft(member, id, 'leftAlone');
  return actionFor(member, id);
}

function needUndo(member: Member, { kind, status, undoUntil }: ActionRow): Door {
  const door = doorOf(kind);
  const isInTime = status === 'done' && undoUntil !== null && undoUntil > now();
  if (!isInTime || !door?.undo) throw tooLate();
  if (door.can && !member.permissions.includes(door.can)) throw forbidden();
  return door;
}

const tooLate = () => new Refusal(409, 'too_late', 'It’s too late to undo that.');

export function dismissAction(member: Member, id: string): void {
  write(() => {
    const row = ownAction(id, member);
    if (row.status === 'expired') return;
    needProposed(row);
    change(member, id, { status: 'expired', failure: 'dismissed' });
  });
}

/** Part of a write. */
function change({ membershipId }: Member, id: string, columns: Change): void {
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
