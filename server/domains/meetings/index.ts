/**
 * Meetings in a room, of which Sibbo takes notes. Only the host reads them, until they post the summary.
 *
 * recorded-time.ts   what counts is when something was recorded, not when it arrives
 * life.ts            how a meeting begins, pauses and ends, also by itself (coming-end.ts)
 * pieces.ts          its sound, as devices send it
 * writing-down.ts    what was said, in writing; passages.ts tells what belongs together
 * meetings.ts        what pages get of it
 * minutes.ts         how much of it there is in a month
 * speakers.ts        who said it
 * keeping.ts         how long it stays
 * exports.ts         what its host takes along
 * listening/         the same in calls and presentations, where each person is heard on their own
 * summary/           notes, the summary, and all that its host does with it
 */
import { nowInMs } from '#server/core/clock.ts';
import { all, sql, update, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { accountRoute, route } from '#server/core/routes.ts';
import { hasQimo } from '#server/domains/qimo/public/access.ts';
import { isWrittenDown } from '#server/domains/voice/public/sound.ts';
import type { MeetingsStatus } from '#shared/records/meetings.ts';
import {
  audioPieceHeaders,
  meetingStartRule,
  placeChangeRule,
  pressedRule,
  uploadFailureRule,
} from '#shared/rules/meetings.ts';
import { meetingExports } from './exports.ts';
import { beginForgetting } from './keeping.ts';
import {
  announce,
  changePlace,
  endAt,
  endMeeting,
  pauseMeeting,
  resumeMeeting,
  startMeeting,
} from './life.ts';
import { endWithPresentation, followCall } from './listening/life.ts';
import { listeningRoutes } from './listening/routes.ts';
import { goOnListening, serverListenerRoutes } from './listening/server-listener.ts';
import { beginBeats } from './listening/sessions.ts';
import { liveFor, type MeetingRow, meetingOfPerson, meetingsOf, ownMeeting } from './meetings.ts';
import { allowanceOf, minuteTables } from './minutes.ts';
import { takePiece } from './pieces.ts';
import { boardFromMeeting } from './summary/board.ts';
import { writeDemoMeeting } from './summary/demo.ts';
import { foundMeetings, searchMeetings, waitingSummaries } from './summary/finding.ts';
import { promisesFor, promiseTables } from './summary/promises.ts';
import { trySummaryAgain } from './summary/summarizing.ts';
import { summaryRoutes } from './summary/summary-routes.ts';
import { summaryTables } from './summary/tables.ts';
import { meetingTables } from './tables.ts';
import { allWrittenDown, goOnWritingDown, writeDownAgain } from './writing-down.ts';

const onMeeting = { can: 'everyone', sees: { meeting: ownMeeting } } as const;
/** What was pressed, and recorded, may wait on a device. It is sent whichever organization its person works in then. */
const ofPerson = { sees: { meeting: meetingOfPerson } } as const;
const onPress = { ...ofPerson, body: pressedRule } as const;

const openMeetingsOf = (membershipId: string) =>
  all<MeetingRow>(sql`select * from meetings where hostId = ${membershipId} and endedAt is null`);

export const domain: Domain = {
  name: 'meetings',
  after: ['qimo', 'chat', 'people', 'work', 'boards', 'calls', 'presentations'],
  tables: { ...meetingTables, ...minuteTables, ...summaryTables, ...promiseTables },
  demo: writeDemoMeeting,
  waitingSummaries,
  foundMeetings,
  sibboActions: { 'board.from_meeting': boardFromMeeting },
  sibboLookups: {
    'meetings.search': searchMeetings,
    'promises.open': (member, args) => ({ promises: promisesFor(member, args) }),
  },
  exports: meetingExports,
  notExported: [
    'meetingPauses',
    'meetingPieces',
    'writtenSound',
    'meetingTroubles',
    'meetingMinutes',
    'listenings',
    'listeningSessions',
  ],
  start: () => {
    beginForgetting();
    beginBeats();
    const stops = [goOnWritingDown(), goOnListening()];
    return () => {
      for (const stop of stops) stop();
    };
  },
  settled: allWrittenDown,
  callChanged: followCall,
  atEnd: {
    presentation: endWithPresentation,
    // What they recorded stays theirs, and nobody goes on recording.
    membership: ({ membershipId }) => {
      for (const meeting of openMeetingsOf(membershipId)) endAt(meeting, nowInMs(), 'host');
    },
  },
  routes: [
    ...summaryRoutes,
    ...listeningRoutes,
    ...serverListenerRoutes,
    route('GET', '/sibbo/meetings/status', {}, async ({ member }): Promise<MeetingsStatus> => {
      // Without anybody to write it down, a whole meeting would be lost.
      const available = hasQimo(member) && (await isWrittenDown());
      return {
        available,
        reason: available ? 'ok' : 'switched_off',
        minutes: available ? allowanceOf(member.organizationId) : null,
      };
    }),
    route('GET', '/sibbo/meetings', {}, ({ member }) => ({ meetings: meetingsOf(member) })),
    route('POST', '/sibbo/meetings', { can: 'everyone', body: meetingStartRule }, ({ member, body }) =>
      startMeeting(member, body),
    ),
    route('GET', '/sibbo/meetings/:meeting/live', { sees: { meeting: ownMeeting } }, ({ member, meeting }) =>
      liveFor(member, meeting.id),
    ),
    route('POST', '/sibbo/meetings/:meeting/announcement', onMeeting, ({ meeting }) => announce(meeting)),
    accountRoute('POST', '/sibbo/meetings/:meeting/pause', onPress, ({ meeting, body }) =>
      pauseMeeting(meeting, body),
    ),
    accountRoute('POST', '/sibbo/meetings/:meeting/resume', onPress, ({ meeting, body }) =>
      resumeMeeting(meeting, body),
    ),
    accountRoute('POST', '/sibbo/meetings/:meeting/end', onPress, ({ meeting, body }) =>
      endMeeting(meeting, body),
    ),
    accountRoute(
      'POST',
      '/sibbo/meetings/:meeting/audio',
      { ...ofPerson, headers: audioPieceHeaders },
      ({ meeting, headers, request }) => takePiece(meeting, headers, request),
    ),
    route(
      'POST',
      '/sibbo/meetings/:meeting/problem',
      { ...onMeeting, body: uploadFailureRule },
      ({ meeting, body }) => {
        console.warn(`Sound of the meeting ${meeting.id} does not get here. ${JSON.stringify(body)}`);
      },
    ),
    route(
      'PUT',
      '/sibbo/meetings/:meeting/place',
      { ...onMeeting, body: placeChangeRule },
      ({ member, meeting, body }) => {
        write(() => changePlace(member, meeting, body.place));
        return liveFor(member, meeting.id);
      },
    ),
    route('POST', '/sibbo/meetings/:meeting/retry', onMeeting, ({ member, meeting }) => {
      write(() => {
        writeDownAgain(meeting.id);
        trySummaryAgain(meeting.id);
      });
      return liveFor(member, meeting.id);
    }),
    route('POST', '/sibbo/meetings/:meeting/day-hide', onMeeting, ({ meeting }) => {
      write(() => update('meetings', { hiddenFromDay: true }, sql`id = ${meeting.id}`));
    }),
  ],
};
