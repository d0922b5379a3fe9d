/**
 * Halvo Time, the team's time tracker, by two links that know nothing of each other.
 *
 * halvo-time.ts   where it answers. A server for this computer alone has a stand-in
 * connecting.ts   the link that tells who is on the clock, and its consent
 * presence.ts     who is on the clock now
 * time-off.ts     the link by which time off is asked for and answered in chat
 */
import { run, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { connectingRoutes } from './connecting.ts';
import { keepReading, presenceRoute, readAnew } from './presence.ts';
import { tellOfDecision, timeOffRoutes } from './time-off.ts';

export const domain: Domain = {
  name: 'time-tracker',
  after: ['approvals'],
  notExported: ['timeLinks', 'timeOffLinks', 'timeOffRequests'],
  tables: {
    'links to the time tracker': `
    create table timeLinks (                    -- tells who is on the clock
      organizationId text primary key references organizations on delete cascade,
      sealedKey text,                           -- null once Halvo Time has ended the link
      vavadoName text not null,                 -- what the organization is called there
      clockUrl text not null,
      connectedAt text not null,
      endedAt text
    ) strict, without rowid;
    create table timeOffLinks (
      organizationId text primary key references organizations on delete cascade,
      keyHash text not null unique,             -- of what Halvo Time brings along
      sealedSecret text not null,               -- signs what goes there
      sealedAddress text not null,              -- where answers go: whoever knows it could answer too
      createdAt text not null
    ) strict, without rowid;
    create table timeOffRequests (              -- what was asked for in Halvo Time
      organizationId text not null references organizations on delete cascade,
      requestId text not null,                  -- its id there
      approvalId text not null unique references approvals on delete cascade,
      unmatched integer not null,               -- approvers who are not on the team here
      decidedThere integer not null default 0,
      primary key (organizationId, requestId)
    ) strict, without rowid;`,
  },
  routes: [...connectingRoutes(readAnew), presenceRoute, ...timeOffRoutes],
  start: keepReading,
  atEnd: {
    approval: tellOfDecision,
    organization: ({ organizationId }) => {
      run(sql`delete from timeLinks where organizationId = ${organizationId}`);
      run(sql`delete from timeOffLinks where organizationId = ${organizationId}`);
    },
  },
};
