/**
 * Carries out what a card shows, and takes it back. Nothing but the person's own press does that, with the rights that they have
 * then, and however often it comes, it happens once.
 */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, sql, update, wholly, write } from '#server/core/database.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { nextTurn } from '#server/core/turns.ts';
import type { ActionResult, SibboAction } from '#shared/records/sibbo.ts';
import type { Proposed } from '#shared/rules/sibbo-actions.ts';
import { type Door, doorOf, drawCard, failureOf, findFor, needDoor } from './doors.ts';
import { type ActionRow, actionFor, asAction, type Change, change, ownAction } from './stored.ts';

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
  try {
    if (await door.stillSo(member, pressed(row))) return;
  } catch (error) {
    // Whoever may not do it any more hears so from the attempt itself.
    if (failureOf(error)) return;
    throw error;
  }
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
