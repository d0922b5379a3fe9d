/** What people say and see goes by the clocks where they sit, wherever their organization and its server are. */
import { beforeAll, expect, test } from 'vitest';
import { nowInMs } from '#server/core/clock.ts';
import { momentOf, startOfDay } from '#server/core/days.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { allowQimo } from '#server/domains/qimo/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { MyWork } from '#shared/records/my-work.ts';
import type { QimoAskAnswer } from '#shared/records/qimo-asks.ts';
import type { SibboAnswer, SibboDay } from '#shared/records/sibbo.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';

const server = openTestServer();
beforeAll(() => {
  settings.ai.url = '';
});
/**
 * `passTime` takes a distance, not a moment; a target before the present test clock gives a
 * negative one.
 */
const goTo = (moment: number) => passTime(moment - nowInMs());

// Both times are wall clocks in the row's zone. At 20:15 in New York it is 01:15 on 12 January in
// London, so a "tomorrow" counted by the organization's clock would come out a day late. A weekday
// without an hour skips today, while "on Monday at 4" at 15:00 on a Monday is still today.
test.each([
  // Where they sit, what the clocks there show, what they say, and what they mean. The first is a Monday.
  ['Asia/Kolkata', '2027-01-11T08:30', 'tomorrow at 9', '2027-01-12T09:00'],
  ['America/New_York', '2027-01-11T20:15', 'tomorrow at 9', '2027-01-12T09:00'],
  ['Australia/Sydney', '2027-01-11T07:45', 'tomorrow at 9', '2027-01-12T09:00'],
  ['Europe/London', '2027-01-11T10:00', 'Friday at 3', '2027-01-15T15:00'],
  ['Asia/Kolkata', '2027-01-11T08:30', 'on Monday', '2027-01-18T09:00'],
  ['Pacific/Apia', '2027-01-11T23:40', 'on Monday', '2027-01-18T09:00'],
  ['America/New_York', '2027-01-11T15:00', 'on Monday at 4', '2027-01-11T16:00'],
  ['Australia/Sydney', '2027-01-11T10:00', 'at 9', '2027-01-12T09:00'],
  ['Europe/London', '2027-01-11T10:00', 'at 3', '2027-01-11T15:00'],
  ['Europe/London', '2027-01-11T10:00', 'at 3pm', '2027-01-11T15:00'],
  ['Europe/London', '2027-01-11T10:00', 'tomorrow morning at 6', '2027-01-12T06:00'],
  ['Asia/Kolkata', '2027-01-08T14:00', 'on 8 January at 5', '2027-01-08T17:00'],
  // The clocks change in the night between.
  ['America/New_York', '2027-03-13T18:00', 'tomorrow at 9', '2027-03-14T09:00'],
  ['Europe/London', '2027-10-30T18:00', 'tomorrow at 9', '2027-10-31T09:00'],
])('in %s at %s, "%s" is %s', async (zone, clock, when, meant) => {
  const organizationId = server.organization('Lakeside', 'Europe/London');
  const begins = startOfDay(clock.slice(0, 10), zone);
  // One minute before midnight in the person's zone. For New York that is 04:59 on 11 January in
  // London, so a day counted there would wrongly take in this ticket as well.
  goTo(begins - MINUTE_MS);
  const ann = server.join(organizationId, 'Ann', 'owner');
  await allowQimo(ann);
  const close = async (subject: string) => {
    const id = makeTicket(organizationId, { subject, assigneeId: ann.membershipId });
    expect((await ann.ask('PATCH', `/tickets/${id}`, { status: 'done' })).status).toBe(200);
  };
  await close('Yesterday');
  goTo(begins + MINUTE_MS);
  await close('Today');
  goTo(momentOf(clock, zone));
  const tz = encodeURIComponent(zone);
  const { recent } = (await ann.ask<MyWork>('GET', `/my-work?tz=${tz}`)).body;
  // The list must have exactly one entry: the ticket closed at 00:01 is in, the one closed at
  // 23:59 is out.
  expect(recent).toMatchObject([{ ticket: { subject: 'Today' } }]);
  expect((await ann.ask<SibboDay>('GET', `/sibbo/agent/day?tz=${tz}`)).body.today).toBe(clock.slice(0, 10));

  makeTicket(organizationId, { subject: 'Boiler', assigneeId: ann.membershipId });
  // Worked out from the wall clock, not by adding hours: from 18:00 to 09:00 takes 14 hours in New
  // York that March night and 16 in London that October night.
  const at = new Date(momentOf(meant, zone)).toISOString();
  const words = `remind me about my tickets ${when}`;
  // The same words and zone go to both assistants, which must arrive at the same instant, here as
  // `card.at` and below as `until`.
  const sibbo = await ann.ask<SibboAnswer>('POST', '/sibbo/agent/chat', { ask: 'chat', words, zone });
  expect(sibbo.body.actions).toMatchObject([{ kind: 'ticket.reminder', card: { at } }]);
  const qimo = await ann.ask<QimoAskAnswer>('POST', '/ketto-ai/ask', { instruction: words, zone });
  expect(qimo.body.options).toMatchObject([{ steps: [{ action: 'remind', until: at }] }]);
});
