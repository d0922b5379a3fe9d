/** What is done under one key is done once, however often it comes, and can be taken back by that key. */
import type { Context } from 'hono';
import { get, run, sql, update, write } from '#server/core/database.ts';
import { type Change, type Contents, changeRecord, type Kind, keep, record } from '../records.ts';
import { type Caller, refuse } from '../requests.ts';

type Doing = {
  /** Answers the new record's id. */
  make: <Of extends Kind>(kind: Of, content: Contents[Of], clientId: string | null) => string;
  change: <Of extends Kind>(kind: Of, id: string, change: Partial<Contents[Of]>) => void;
};

const contentOf = (id: string): string | null =>
  get<{ content: string }>(sql`select content from standInCrm where id = ${id}`)?.content ?? null;

/**
 * A null key finds nothing, because in SQL a comparison with null is never true. Work without a
 * key is therefore done each time it is asked for.
 */
function deedOf(company: string, key: string | null) {
  const row = get<{ id: string }>(
    sql`select id from standInCrm where company = ${company} and onceAs = ${key} and kind = 'deed'`,
  );
  return row && record('deed', row.id);
}

/**
 * The lookup, the work and the deed share one synchronous write, so no other request of this
 * process can slip in between. That is why work cannot be async and callers read the body
 * beforehand. A repeated key gets the first answer back without running work, even if the body
 * differs.
 */
export function once(c: Context<Caller>, work: (doing: Doing) => object): Response {
  const company = c.get('company');
  const key = c.req.header('idempotency-key') ?? null;
  const answer = write(() => {
    const earlier = deedOf(company, key);
    if (earlier?.takenBack) throw refuse(409, 'This was taken back.', 'changed');
    if (earlier) return earlier.answer;
    const touched = new Map<string, string | null>();
    // Just the first content is remembered. If work changes a record twice, before still holds
    // what stood there ahead of both changes.
    const touch = (id: string) => touched.has(id) || touched.set(id, contentOf(id));
    const done = work({
      make: (kind, content, clientId) => {
        const id = keep(kind, content, { company, clientId });
        // Null as the earlier content marks a record that this work made, which takeBack deletes
        // rather than restores.
        touched.set(id, null);
        return id;
      },
      change: (kind, id, change) => {
        // This has to come before changeRecord, or the new content would be remembered as the old.
        touch(id);
        changeRecord(kind, id, change);
      },
    });
    const changes: Change[] = [...touched].map(([id, before]) => ({ id, before, after: contentOf(id) }));
    if (key !== null) keep('deed', { answer: done, changes, takenBack: false }, { company, onceAs: key });
    return done;
  });
  return c.json(answer);
}

/** Part of a write. What has not come yet will not be done when it does. */
export function takeBack(company: string, key: string): void {
  const deed = deedOf(company, key);
  if (!deed) {
    // A deed marked as taken back is left under the unknown key, so that once refuses with 409 if
    // the request arrives late.
    keep('deed', { answer: {}, changes: [], takenBack: true }, { company, onceAs: key });
    return;
  }
  if (deed.takenBack) return;
  // Everything is compared before anything is undone, so a refusal leaves no half of the deed
  // reverted. A record made by the deed also counts as used when others name it as their client.
  for (const { id, before, after } of deed.changes) {
    const isUsed = before === null && get(sql`select 1 from standInCrm where clientId = ${id}`);
    if (contentOf(id) !== after || isUsed) {
      throw refuse(409, 'Somebody has changed that in Halvo CRM since.', 'changed');
    }
  }
  for (const { id, before } of deed.changes) {
    if (before === null) run(sql`delete from standInCrm where id = ${id}`);
    else update('standInCrm', { content: before }, sql`id = ${id}`);
  }
  changeRecord('deed', deed.id, { takenBack: true });
}
