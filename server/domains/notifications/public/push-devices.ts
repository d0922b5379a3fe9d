/** Where a person wants notifications: browsers, also while the app is closed there, and desktop apps. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { seal } from '#server/core/secrets.ts';
import type { PushedApp, WebPush } from '#shared/rules/push.ts';

export const pushTables = {
  'push devices': `
  create table pushDevices (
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
  // A desktop app has the platform "desktop", and as its token the id that it made for itself.
  'push devices tell the app’s version': `alter table pushDevices add column appVersion text;`,
  // Phones have the platforms "ios" and "android"; iPhones also "ios_voip", over which calls ring.
  'the keys of iPhones for calls': `alter table pushDevices add column callKey text; -- sealed: whose name it hides is in each call's push`,
};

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

/**
 * Keeps an app for this sign-in. It tells at each start, so one that was switched off from elsewhere stays off. It gets the
 * news of all of its person's organizations, from whichever of them it registers.
 */
export function keepPushDevice({ userId, sessionId }: Member, device: PushedApp): void {
  const { platform, token, appVersion } = device;
  const callKey = device.platform === 'ios_voip' && device.callKey ? seal(device.callKey) : null;
  write(() =>
    run(
      sql`insert into pushDevices (id, userId, sessionId, platform, token, appVersion, callKey, createdAt)
          values (${randomUUID()}, ${userId}, ${sessionId}, ${platform}, ${token}, ${appVersion}, ${callKey}, ${now()})
          on conflict do update set userId = excluded.userId, sessionId = excluded.sessionId,
            appVersion = excluded.appVersion, callKey = excluded.callKey, active = active or sessionId is not excluded.sessionId`,
    ),
  );
}

/** For a session that ends. What the person switched off is remembered, for when they sign in there again. */
export function dropPushDevices(sessionId: string): void {
  run(sql`delete from pushDevices where sessionId = ${sessionId} and active`);
}
