/** The browsers in which a person wants notifications while the app is closed. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import type { WebPush } from '#shared/rules/push.ts';

export const pushTables = [
  `create table pushDevices (
    id text primary key,
    userId text not null references users,
    sessionId text references sessions on delete set null, -- none: signed out there, so nothing is sent
    platform text not null,           -- web
    token text not null,              -- of a browser: the address that its push service gave it
    subscription text,                -- of a browser: how to encrypt for it, as JSON
    label text,
    active integer not null default 1, -- 0: the person switched it off from another device
    createdAt text not null,
    unique (platform, token)
  ) strict;
  create index pushDevicesOfUser on pushDevices (userId);`,
];

/**
 * Keeps a browser's subscription for this sign-in; whoever used the browser before gets nothing there any more.
 * Answers false for a browser that only renews what the person has switched off from elsewhere.
 */
export function keepWebPush({ userId, sessionId }: Member, { subscription, label, renew }: WebPush): boolean {
  const { endpoint } = subscription;
  return write(() => {
    const known = get<{ userId: string; active: number }>(
      sql`select userId, active from pushDevices where platform = 'web' and token = ${endpoint}`,
    );
    if (renew && known?.userId === userId && !known.active) return false;
    run(
      sql`insert into pushDevices (id, userId, sessionId, platform, token, subscription, label, createdAt)
          values (${randomUUID()}, ${userId}, ${sessionId}, 'web', ${endpoint}, ${JSON.stringify(subscription)}, ${label}, ${now()})
          on conflict do update set userId = excluded.userId, sessionId = excluded.sessionId,
            subscription = excluded.subscription, label = excluded.label, active = 1`,
    );
    return true;
  });
}
