/** Who is on the clock, as Halvo Time told it last. Nothing of it is written down. */
import { setTimeout as wait } from 'node:timers/promises';
import { steadyInMs } from '#server/core/clock.ts';
import { all, sql } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { route } from '#server/core/routes.ts';
import type { TimeClockPeople, TimeClockPerson } from '#shared/records/time-tracker.ts';
import { timePresenceListRule, timePresenceRule } from '#shared/rules/time-tracker.ts';
import { keyOf, linkOf, noteEnd } from './connecting.ts';
import { askHalvoTime, TimeError } from './halvo-time.ts';

const EVERY_MS = 60_000;
/** Without news for so long, nobody can tell who is still there. */
const LASTS_MS = 5 * 60_000;
const AT_ONCE = 8;

type Presence = Pick<TimeClockPerson, 'status' | 'since'>;

/** By organization and e-mail address. */
const told = new Map<string, { at: number; people: ReadonlyMap<string, Presence> }>();

const isKnown = (organizationId: string): boolean =>
  steadyInMs() - (told.get(organizationId)?.at ?? -Infinity) <= LASTS_MS;

/** For a new link. */
export async function readAnew(organizationId: string): Promise<void> {
  told.delete(organizationId);
  await readPresence(organizationId);
}

export async function readPresence(organizationId: string): Promise<void> {
  const link = keyOf(organizationId);
  if (!link) return;
  try {
    const { people } = await askHalvoTime('/presence', timePresenceListRule, { key: link.key });
    // Connected to somebody else's meanwhile, this is not ours.
    if (keyOf(organizationId)?.sealedKey !== link.sealedKey) return;
    const known = people.flatMap((person) => {
      const { success, data } = timePresenceRule.safeParse(person);
      return success ? [[data.email, { status: data.status, since: data.since }] as const] : [];
    });
    const isNews = !isKnown(organizationId);
    told.set(organizationId, { at: steadyInMs(), people: new Map(known) });
    // Open pages ask once a minute.
    if (isNews) emit({ organizationId }, { type: 'settings' });
  } catch (error) {
    const hasEnded = error instanceof TimeError && [401, 403, 410].includes(error.status ?? 0);
    if (hasEnded) noteEnd(organizationId, link.sealedKey);
    // Once it is long ago, the log knows.
    else if (isKnown(organizationId))
      console.error(`Who is on the clock could not be read. ${String(error)}`);
  }
}

/** Reads it about once a minute, for a few organizations at a time: one that gets no answer holds up nobody else. */
export function keepReading(): () => void {
  const over = new AbortController();
  const { signal } = over;
  const readAll = async () => {
    const waiting = all<{ organizationId: string }>(
      sql`select organizationId from timeLinks where sealedKey is not null`,
    );
    const readNext = async (): Promise<void> => {
      const next = signal.aborted ? undefined : waiting.pop();
      if (!next) return;
      await readPresence(next.organizationId);
      await readNext();
    };
    await Promise.all(Array.from({ length: AT_ONCE }, readNext));
  };
  const goOn = async (): Promise<void> => {
    await readAll().catch(console.error);
    await wait(EVERY_MS, undefined, { signal, ref: false });
    await goOn();
  };
  // It ends when it is called off.
  goOn().catch(() => {});
  return () => over.abort();
}

const NOT_CONNECTED: TimeClockPeople = { connected: false, people: [], me: null, clockUrl: null };

export const presenceRoute = route('GET', '/time-suite/people', {}, ({ member }): TimeClockPeople => {
  const { organizationId, membershipId } = member;
  const link = linkOf(organizationId);
  if (!link || link.endedAt !== null) return NOT_CONNECTED;
  const people = peopleNow(organizationId);
  const me = people.find((person) => person.membershipId === membershipId);
  return { connected: true, people, me: me ? { status: me.status } : null, clockUrl: link.clockUrl };
});

function peopleNow(organizationId: string): TimeClockPerson[] {
  const last = told.get(organizationId);
  if (!last || !isKnown(organizationId)) return [];
  const members = all<{ membershipId: string; email: string }>(
    sql`select members.id as membershipId, lower(email) as email from members join users on users.id = userId
        where organizationId = ${organizationId} and not guest`,
  );
  return members.flatMap(({ membershipId, email }) => {
    const presence = last.people.get(email);
    return presence ? [{ membershipId, ...presence }] : [];
  });
}
