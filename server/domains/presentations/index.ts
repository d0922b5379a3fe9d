/**
 * Files that somebody presents to people who follow live.
 *
 * presentations.ts  how they are stored, begin and end
 * presenting.ts     what the presenter's page asks; inviting.ts: whom it calls
 * following.ts      how others come, by code, link or card; card.ts: on the message that invites them
 * room.ts           where the pages hear each other; states.ts: for those without a place in it
 * speaking.ts       who may speak there
 */
import { all, run, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { memberIdentity } from '#shared/vocabulary/presentations.ts';
import { presentationCard } from './card.ts';
import { followingRoutes } from './following.ts';
import { invitingRoutes } from './inviting.ts';
import { endPresentation, hearPresenter } from './presentations.ts';
import { presentingRoutes } from './presenting.ts';
import { openRooms, takeOut } from './room.ts';
import { presentationTables } from './tables.ts';

export const domain: Domain = {
  name: 'presentations',
  after: ['people', 'file-records', 'chat'],
  tables: presentationTables,
  start: () => {
    // While the server was stopped no presenter could tell that they are there.
    write(() => hearPresenter(sql`true`));
    return openRooms();
  },
  messageCards: { presentation: presentationCard },
  readableFiles: ({ membershipId }) =>
    sql`exists (select 1 from presentations
        where presentations.id = fileCarriers.placeId and presenterId = ${membershipId})`,
  notExported: [
    'presentationStates',
    'presentationInvitations',
    'presentationViewers',
    'presentationPlaces',
    'presentationSpeakers',
  ],
  atEnd: {
    organization: ({ organizationId }) => endAll(sql`organizationId = ${organizationId}`),
    membership: ({ membershipId }) => {
      endAll(sql`presenterId = ${membershipId}`);
      const followed = all<{ id: string }>(
        sql`select distinct presentationId as id from presentationViewers where membershipId = ${membershipId}`,
      ).map(({ id }) => id);
      run(sql`delete from presentationViewers where membershipId = ${membershipId}`);
      takeOut(followed, memberIdentity(membershipId));
    },
  },
  routes: [...presentingRoutes, ...invitingRoutes, ...followingRoutes],
};

function endAll(which: ReturnType<typeof sql>): void {
  const running = all<{ id: string }>(sql`select id from presentations where endedAt is null and ${which}`);
  for (const { id } of running) endPresentation(id);
}
