/*
 * Makes the rows that support routes need and returns the ids for their paths, keyed by route.
 * Entries under `team` work in the organization they are given, while those under `own` take the
 * visitor's side, with another organization being visited. Entries deeper in a path get the
 * visit's id and use it to find the organization in which to make their ticket, person or file.
 */
import { randomUUID } from 'node:crypto';
import { fromNow, now } from '#server/core/clock.ts';
import { get, insert, sql, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { type Examples, makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';

const forRep = '/api/support/v1';

/**
 * Without `endedAt` the visit is still running, with an hour left.
 */
function addVisit(organizationId: string, repUserId: string, endedAt?: string): string {
  const id = randomUUID();
  const times = { openedAt: now(), expiresAt: fromNow(HOUR_MS), endedAt };
  write(() =>
    insert('supportVisits', { id, organizationId, repUserId, repFirstName: 'Ann', mode: 'fix', ...times }),
  );
  return id;
}

function addShown(visitId: string, kind: string, itemId: string): string {
  const id = randomUUID();
  const organizationId = visitedIn(visitId);
  write(() => insert('supportShownItems', { id, organizationId, visitId, kind, itemId, shownAt: now() }));
  return id;
}

/**
 * Gives an empty string when no visit has this id, instead of throwing.
 */
const visitedIn = (visitId = ''): string =>
  get<{ organizationId: string }>(sql`select organizationId from supportVisits where id = ${visitId}`)
    ?.organizationId ?? '';

export const examples: Examples = {
  team: {
    '/support/codes/:code': ({ organizationId }) => {
      const id = randomUUID();
      // The row's own id serves as the hash, which keeps rows distinct without making digits. The
      // code runs out after 900,000 ms, a quarter of an hour.
      const code = { mode: 'look', hours: 1, codeHash: id, createdAt: now(), expiresAt: fromNow(900_000) };
      write(() => insert('supportCodes', { id, organizationId, ...code }));
      return id;
    },
    // An organization has one at a time.
    '/support/visits/:visit': ({ organizationId, userId }) => addVisit(organizationId, userId, now()),
    '/support/visits/:visit/show/:shown': (_, { visit = '' }) => addShown(visit, 'message', randomUUID()),
  },
  own: {
    [`${forRep}/visits/:visit`]: ({ organizationId, userId }) => {
      // They and their colleagues work for the support that visits others.
      settings.supportOrganization = organizationId;
      return addVisit(makeOrganization(), userId);
    },
    [`${forRep}/visits/:visit/tickets/:ticket`]: (_, { visit }) => makeTicket(visitedIn(visit)),
    [`${forRep}/visits/:visit/conversations/:conversation`]: (_, { visit }) =>
      makeConversation([makePerson(visitedIn(visit), 'Ben')]),
    [`${forRep}/visits/:visit/people/:person`]: (_, { visit }) =>
      makePerson(visitedIn(visit), 'Ben').membershipId,
    // A file takes two rows: the file itself in the visited organization, and the note that it was
    // shown in this visit.
    [`${forRep}/visits/:visit/files/:file`]: (_, { visit = '' }) => {
      const id = randomUUID();
      const file = { id, organizationId: visitedIn(visit), name: 'plan.pdf', size: 1, createdAt: now() };
      write(() => insert('files', file));
      addShown(visit, 'file', id);
      return id;
    },
  },
};
