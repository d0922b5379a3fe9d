/** What becomes of a piece of news: a notification for everyone whom it concerns, a card on open pages, and a push. */

import { randomUUID } from 'node:crypto';
import { fromNow, now } from '#server/core/clock.ts';
import { anyOf, insert, run, sql, whenWritten } from '#server/core/database.ts';
import type { News } from '#server/core/domain.ts';
import { schedule } from '#server/core/jobs.ts';
import { emit } from '#server/core/live-events.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { type NewsKind, POPUP_KINDS } from '#shared/vocabulary/notifications.ts';
import { eventPlace } from './items.ts';
import { waitForMissed } from './missed.ts';
import type { PushedTo } from './pushing/payload.ts';
import { pushNews } from './pushing/push-news.ts';
import { mayReach, readersAmong } from './settings.ts';

/** It waits in My work, where people look when they have time to play. */
const isQuiet = (kind: NewsKind | undefined) => kind === 'game';

/** Whoever is given two hundred tickets in one step is tapped on the shoulder for the first few. */
const MOST_IN_ONE_WRITE = 5;
let tapped = new Map<string, number>();
const forgetTapped = () => {
  tapped = new Map();
};

function isTooMuch(membershipId: string): boolean {
  const times = (tapped.get(membershipId) ?? 0) + 1;
  tapped.set(membershipId, times);
  whenWritten(forgetTapped);
  return times > MOST_IN_ONE_WRITE;
}

/** Nobody looks for older ones. */
const KEPT_MS = 90 * DAY_MS;

/** Part of a write. */
export function takeNews({
  to,
  following = [],
  actorId,
  organizationId,
  urgent = false,
  silent = false,
  callId,
  ...about
}: News): void {
  const concerned = new Map<string, NewsKind>();
  for (const [kind, membershipIds] of Object.entries(to) as [NewsKind, readonly string[]][]) {
    for (const id of membershipIds) if (id !== actorId && !concerned.has(id)) concerned.set(id, kind);
  }
  const followers = following.filter(
    (id) => id !== actorId && (!concerned.has(id) || isQuiet(concerned.get(id))),
  );
  if (concerned.size === 0 && followers.length === 0) return;

  const id = randomUUID();
  const readers = readersAmong([...concerned.keys()]);
  const cards: string[] = [];
  const pushes: PushedTo[] = followers.map((membershipId) => ({ membershipId, kind: 'channel_message' }));
  for (const reader of readers) {
    const { membershipId } = reader;
    const kind = concerned.get(membershipId);
    if (!kind) continue;
    if (kind === 'call') {
      pushes.push({ membershipId, kind });
      continue;
    }
    // Whoever has not looked yet knows of some already.
    const knows =
      kind === 'drafts_ready' &&
      run(
        sql`delete from notifications where membershipId = ${membershipId} and kind = ${kind} and readAt is null`,
      ) > 0;
    insert('notifications', { id, membershipId, organizationId, kind, at: now(), actorId, ...about });
    waitForMissed(reader, kind);
    if (silent || knows || isQuiet(kind) || isTooMuch(membershipId)) continue;
    pushes.push({ membershipId, kind });
    const isCard = POPUP_KINDS.some((popup) => popup === kind);
    if (isCard && mayReach(reader, { kind, urgent, mailboxId: about.mailboxId })) cards.push(membershipId);
  }
  const told = readers.map(({ membershipId }) => membershipId);
  run(sql`delete from notifications where membershipId in ${anyOf(told)} and at < ${fromNow(-KEPT_MS)}`);
  emit({ membershipIds: told }, { type: 'notification' });
  if (cards.length > 0) {
    emit({ membershipIds: cards }, { type: 'popup', notificationId: id, ...eventPlace(about) });
  }
  const call = callId && { callId, callerId: actorId };
  if (pushes.length > 0)
    schedule(pushNews, now(), { id, organizationId, urgent, ...about, ...call, to: pushes });
}
