/** What happened in a visit, for the team that let it in. */
import { randomUUID } from 'node:crypto';
import { now, steadyInMs } from '#server/core/clock.ts';
import { insert, run, sql, write } from '#server/core/database.ts';
import type { SupportVisitEvent } from '#shared/records/support-visits.ts';
import type { VisitRow } from './tables.ts';

type ViewedArea =
  | 'overview'
  | 'tickets'
  | 'ticket'
  | 'conversations'
  | 'messages'
  | 'files'
  | 'people'
  | 'devices'
  | 'mailboxes'
  | 'file';

type Happening = Pick<SupportVisitEvent, 'kind' | 'what'> & { byId?: string | null; at?: string };

/** Part of a write. `byId`: whoever of the team did it. */
export function recordEvent(
  { id: visitId, organizationId }: Pick<VisitRow, 'id' | 'organizationId'>,
  { kind, what, byId, at = now() }: Happening,
): void {
  insert('supportVisitEvents', { id: randomUUID(), organizationId, visitId, kind, what, byId, at });
}

/** The console asks every half minute for what it shows, and rests while its window is hidden. */
const PAUSE_MS = 2 * 60_000;

/** When each visit last asked for something, by the area and the record there. */
const asked = new Map<string, Map<string, number>>();

/**
 * The visitor gets to see something. It counts once for as long as they go on looking. Nobody is told of it: whatever the
 * console shows would be read again, and be the next look.
 */
export function recordLook(visit: VisitRow, area: ViewedArea, recordId = ''): void {
  const looks = asked.get(visit.id) ?? new Map<string, number>();
  const key = `${area} ${recordId}`;
  const before = looks.get(key);
  if (before === undefined || steadyInMs() - before > PAUSE_MS) {
    write(() => {
      const isKnown = run(
        sql`update supportVisitEvents set count = count + 1
            where visitId = ${visit.id} and kind = 'viewed' and what = ${area}`,
      );
      if (!isKnown) recordEvent(visit, { kind: 'viewed', what: area });
    });
  }
  // Only now: a look that could not be recorded is one at the next try.
  asked.set(visit.id, looks.set(key, steadyInMs()));
}

export const forgetLooks = (visitId: string): void => void asked.delete(visitId);
