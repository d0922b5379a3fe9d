/** Time off as people ask for it in Halvo Time. */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { all, get, insert, sql, update, write } from '#server/core/database.ts';
import { newKey } from '#server/core/keys.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { isSigned } from '#server/core/signed.ts';
import type { LeaveDecided, LeaveDecision, LeaveRequest } from '#shared/rules/time-tracker.ts';

/**
 * The code serves both directions: whole, it is the bearer token for calls to Halvo Varno, and its
 * part after the first dot is the key that checks what comes back.
 */
type Hook = { secret: string; code: string | null };

/** Where Halvo Varno tells what was answered there. */
export function hookOf(organizationId: string): Hook {
  const found = get<Hook>(
    sql`select secret, code from standInTimeHooks where organizationId = ${organizationId}`,
  );
  // The secret is made once and then stays, because the events address that was handed over ends
  // with it. A new one would cut off the answers.
  if (found) return found;
  const made = { secret: newKey(), code: null };
  write(() => insert('standInTimeHooks', { organizationId, ...made }));
  return made;
}

export const keepCode = (organizationId: string, code: string): void =>
  write(() => {
    // An empty code is stored as null, which tellVarno reports as not connected and takeAnswer
    // refuses.
    update('standInTimeHooks', { code: code || null }, sql`organizationId = ${organizationId}`);
  });

type TimeOff = { id: string; asked: LeaveRequest; state: string; note: string | null };

export const timeOffOf = (organizationId: string): TimeOff[] =>
  all<Omit<TimeOff, 'asked'> & { asked: string }>(
    sql`select id, asked, state, note from standInTimeOff where organizationId = ${organizationId} order by at desc`,
  ).map((row) => ({ ...row, asked: JSON.parse(row.asked) as LeaveRequest }));

export async function askInChat(organizationId: string, home: string, form: URLSearchParams): Promise<void> {
  const asked: LeaveRequest = {
    requestId: randomUUID(),
    requester: { email: form.get('requester') ?? '' },
    approvers: form.getAll('approver').map((email) => ({ email })),
    rule: 'any',
    title: form.get('title') ?? '',
    dates: { from: form.get('from') ?? '', to: form.get('to') ?? '' },
    reason: form.get('reason') || null,
  };
  // The id sent with the request is also the row's id. That is how a later decision, and the
  // sourceRef of an answer, find their way back to this row.
  const id = asked.requestId;
  // The row is written before the request is sent, so that an answer has something to update. If
  // sending fails, the request stays waiting and its note says why.
  write(() =>
    insert('standInTimeOff', {
      id,
      organizationId,
      asked: JSON.stringify(asked),
      state: 'waiting',
      at: now(),
    }),
  );
  const note = await tellVarno(organizationId, home, '/leave', asked);
  write(() => update('standInTimeOff', { note }, sql`id = ${id}`));
}

export async function decideHere(
  home: string,
  id: string,
  decision: LeaveDecision['decision'],
  by: string | null,
): Promise<void> {
  const row = get<{ organizationId: string }>(
    sql`select organizationId from standInTimeOff where id = ${id}`,
  );
  if (!row) throw notFound();
  const decided: LeaveDecision = { decision, by: by ? { email: by } : null, reason: null };
  const note = await tellVarno(row.organizationId, home, `/leave/${id}/decision`, decided);
  // The new state is stored only if Halvo Varno took the decision. If it refused, note holds the
  // reason, the spread adds nothing, and the request keeps its state. On success the note is
  // cleared.
  write(() => update('standInTimeOff', { note, ...(!note && { state: decision }) }, sql`id = ${id}`));
}

/** Answers why it did not work. */
async function tellVarno(
  organizationId: string,
  home: string,
  path: string,
  body: object,
): Promise<string | null> {
  const { code } = hookOf(organizationId);
  // Nothing is sent without a code. The reason comes back as text to show beside the request, just
  // like a refusal from the other side, while null means that it worked.
  if (!code) return 'Halvo Varno is not connected.';
  const answer = await fetch(`${home}/api/time/v1${path}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${code}`, 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
  if (answer.ok) return null;
  const { error } = (await answer.json()) as { error: { message: string } };
  return `Halvo Varno: ${error.message}`;
}

/** Halvo Varno tells that a request was answered there. It may tell so more than once. */
export async function takeAnswer(request: Request, secret: string): Promise<void> {
  const hook = get<{ code: string | null }>(sql`select code from standInTimeHooks where secret = ${secret}`);
  // The signature covers the body as it was sent, so the raw text is read and checked first and
  // parsed only after that.
  const body = await request.text();
  // A code "a.b" gives the key "b". An unknown secret, a hook without a code and a code without a
  // dot all leave no key, and they get the same 401 as a wrong signature.
  const key = hook?.code?.split('.')[1];
  if (!key || !isSigned(key, request, body)) {
    throw new Refusal(401, 'not_signed', 'This did not come from Halvo Varno.');
  }
  const { sourceRef, state, decidedBy, reason } = JSON.parse(body) as LeaveDecided;
  // With both parts the note reads "by", the email, a colon and the reason. With one it is that
  // part alone, and with neither the empty text becomes null.
  const note = [decidedBy && `by ${decidedBy.email}`, reason].filter(Boolean).join(': ') || null;
  write(() => {
    // The values are set outright, not added to, so hearing the same answer twice leaves the row
    // as it was after the first.
    update('standInTimeOff', { state, note }, sql`id = ${sourceRef}`);
  });
}
