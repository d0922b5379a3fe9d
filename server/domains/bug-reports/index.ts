/** What people tell the makers of Halvo Varno when something went wrong. */
import { put, withId } from '#server/core/attempts.ts';
import { now } from '#server/core/clock.ts';
import { get, sql, update, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { asJpeg } from '#server/core/files/pictures.ts';
import { keepFile, removeFile, withTemporaryFile } from '#server/core/files.ts';
import { recordOf } from '#server/core/records.ts';
import { uploadOf } from '#server/core/requests/bodies.ts';
import { route } from '#server/core/routes.ts';
import type { SentBugReport } from '#shared/records/bug-reports.ts';
import { bugReportRule } from '#shared/rules/bug-reports.ts';

/**
 * Handed to uploadOf as the most it may take; one byte more is answered with 413.
 */
const MAX_SCREENSHOT_BYTES = 20 * 1024 * 1024;

/** One's own, while it can still get its screenshot. */
const ownReport = recordOf<{ screenshotId: string | null }>(
  sql`bugReports`,
  ({ membershipId }) => sql`membershipId = ${membershipId} and withScreenshot`,
);

/**
 * A report comes in two requests: the text first, which returns an id, then the picture under that
 * id. The second is accepted only from the same membership and only if the first announced it.
 */
export const domain: Domain = {
  name: 'bug-reports',
  notExported: ['bugReports'],
  tables: {
    'bug reports': `
    create table bugReports (
      number integer primary key autoincrement,       -- by which people and makers speak of it
      id text not null unique,
      organizationId text not null references organizations on delete cascade,
      membershipId text references memberships on delete set null,
      clientKey text not null,
      text text not null,
      topic text,
      screen text not null,
      platform text not null,
      version text not null,
      device text not null,
      withScreenshot integer not null,                -- one was announced; it comes after the report
      screenshotId text references files on delete set null,
      createdAt text not null,
      unique (membershipId, clientKey)
    ) strict;`,
  },
  routes: [
    route(
      'POST',
      '/bug-reports',
      { can: 'everyone', guests: true, body: bugReportRule },
      ({ member, body }) => {
        const { membershipId, organizationId } = member;
        // Takes app out of the body so that platform, version and device land in columns of their
        // own beside the rest.
        const { app, ...told } = withId(member, body);
        // The pair of membershipId and clientKey identifies a report. Sending it again with the
        // same key changes the text but keeps the id and number.
        const ofNew = { organizationId, membershipId, clientKey: body.clientKey, createdAt: now() };
        return write(() => {
          put('bugReports', { ...told, ...app }, ofNew);
          // Read back because the database assigns the number, and a repeated report has to get
          // the one it already has.
          return get<SentBugReport>(sql`select id, number from bugReports where id = ${told.id}`);
        });
      },
    ),
    route(
      'PUT',
      '/bug-reports/:report/screenshot',
      { can: 'everyone', guests: true, sees: { report: ownReport } },
      async ({ member, report, request }) => {
        const { organizationId } = member;
        // The picture is converted before anything is kept, so bytes that cannot be read as an
        // accepted picture leave the report as it was.
        await withTemporaryFile(uploadOf(request, MAX_SCREENSHOT_BYTES), async (picture) =>
          keepFile([await asJpeg(picture)], { organizationId, name: 'screenshot.jpg' }, ({ id }) => {
            // Another one may have come meanwhile.
            const earlier = ownReport(report.id, member).screenshotId;
            // The report names the new file before the earlier one goes, so "on delete set null"
            // finds nothing to clear. On a first upload there is no earlier file to remove.
            update('bugReports', { screenshotId: id }, sql`id = ${report.id}`);
            if (earlier) removeFile(earlier);
          }),
        );
      },
    ),
  ],
};
