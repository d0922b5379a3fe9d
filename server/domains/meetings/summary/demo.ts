/** A meeting of the demo company whose summary waits for its host. */
import { randomUUID } from 'node:crypto';
import { get, insert, sql } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH, workday } from '#server/core/demo.ts';
import type { MeetingPromise, NumberCheck, SummaryBody } from '#shared/records/meetings.ts';
import { meetingAnnouncementText } from '#shared/vocabulary/meetings.ts';
import type { Moments } from './moments.ts';
import { draftTasks } from './tasks.ts';

/**
 * The position of a line becomes its `seq`, which `moments`, `numbers` and the promise below refer
 * to. A line put in between would shift them all.
 */
const SAID = [
  ['Nora', 'Shall we go through Oakfield School first? They want the boiler room done over the holidays.'],
  ['Speaker 2', 'Two days are enough if the caretaker lets us in early.'],
  ['Nora', 'Good. Then we decided: Jonas and Leo go there on the first two days of the holidays.'],
  ['Priya', 'I will ask the caretaker for the dates by Thursday.'],
  ['Speaker 2', 'We need four expansion vessels. Four at 62 pounds is 238.'],
  ['Nora', 'Order them this week, please.'],
  ['Speaker 2', 'I will do that today.'],
  ['Priya', 'Mrs Ashworth rang again about her new boiler. She still waits for her quote.'],
  ['Nora', 'I will write it tomorrow morning.'],
  ['Speaker 2', 'And who looks after the phone while you are both at the school?'],
  ['Nora', 'Let us think about that until Monday.'],
  ['Priya', 'Van 2 has to go to the garage before the holidays, the brakes are soft.'],
  ['Nora', 'Then we agreed on that too: van 2 goes in next week.'],
] as const;

/**
 * 'Speaker 2' is left without a name here, just as in the transcript, so that the host still has a
 * speaker to name.
 */
const body: SummaryBody = {
  overview:
    'The team planned the work at Oakfield School: two days in the holidays, with four new expansion vessels for 238 pounds. Mrs Ashworth still waits for her quote, and van 2 needs new brakes before the holidays begin.',
  decisions: [
    'Jonas and Leo work at Oakfield School on the first two days of the holidays.',
    'Van 2 goes to the garage next week.',
  ],
  nextSteps: [
    { owner: 'Priya Nair', text: 'Ask the caretaker of Oakfield School for the holiday dates' },
    { owner: 'Speaker 2', text: 'Order four expansion vessels' },
    { owner: 'Nora Finch', text: 'Write the quote for Mrs Ashworth’s new boiler' },
  ],
  openQuestions: ['Who looks after the phone while the others are at the school?'],
};
const moments: Moments = { decisions: [2, 12], nextSteps: [3, 6, 8], openQuestions: [9] };
const numbers: NumberCheck[] = [
  { said: 'Four at 62 pounds is 238', working: '4 × 62', answer: '248', ok: false, seq: 4 },
];

export function writeDemoMeeting(): void {
  const { organizationId, idOf, members } = demoTeam(MARLOW_FINCH);
  // All times are counted in seconds from this start, so the meeting keeps its shape on whatever
  // day the demo is written.
  const begins = Date.parse(workday(1, '15:00'));
  const at = (seconds: number) => new Date(begins + seconds * 1000).toISOString();
  const channel = get<{ id: string }>(
    sql`select id from conversations where organizationId = ${organizationId} and name = 'front-desk'`,
  );
  const meetingId = randomUUID();
  // With one line a minute, the 13 lines make a meeting of 780 seconds, billed as 13 minutes. If
  // the channel is not found, the place is left out and the meeting is written all the same.
  insert('meetings', {
    id: meetingId,
    organizationId,
    hostId: idOf('Nora'),
    announcement: meetingAnnouncementText,
    createdAt: at(-30),
    announcedAt: at(0),
    endedAt: at(SAID.length * 60),
    endedBy: 'host',
    heardAt: at(SAID.length * 60),
    billedMinutes: SAID.length,
    summaryStatus: 'draft',
    timeZone: 'Europe/London',
    ...(channel && { placeKind: 'channel', placeId: channel.id }),
  });
  SAID.forEach(([who, text], seq) => {
    // The space after the name keeps a first name from matching the start of a longer one.
    // 'Speaker 2' matches no member, so it stays as the label and `personId` is left empty.
    const person = members.find(({ name }) => name.startsWith(`${who} `));
    insert('meetingLines', {
      meetingId,
      seq,
      at: at(seq * 60 + 5),
      pieceSeq: seq * 60,
      text,
      label: person ? 'Speaker' : who,
      personId: person?.id,
    });
  });
  // The first ten characters of the ISO time are the date, here three days after the meeting
  // began.
  const due = at(3 * 24 * 60 * 60).slice(0, 10);
  // Only Priya's step becomes a promise, as it is the one for which a day was named. Owner and
  // text are the same as in `body.nextSteps`.
  const promises: MeetingPromise[] = [
    { owner: 'Priya Nair', text: 'Ask the caretaker of Oakfield School for the holiday dates', due, seq: 3 },
  ];
  insert('meetingSummaries', {
    meetingId,
    id: randomUUID(),
    body: JSON.stringify(body),
    numbers: JSON.stringify(numbers),
    promises: JSON.stringify(promises),
    moments: JSON.stringify(moments),
    engine: 'demo',
    sample: false,
    createdAt: at(SAID.length * 60 + 60),
  });
  // This comes last, when the meeting, its lines and its summary are all stored.
  draftTasks(meetingId);
}
