/** A meeting that a phone records itself, also while the app is closed. */
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { speakTones } from '#server/outside/speech/tones.ts';
import type { MeetingListRow } from '#shared/records/meetings.ts';
import { pcmToWav } from '#shared/vocabulary/wave-file.ts';
import { openPhone } from './support/phone.ts';
import { expect, test } from './support/test.ts';

const HOME = 'https://localhost/app';
type Piece = { seq: number; seconds: number; path: string; type: string };

test('a phone goes on recording while the app is closed, and sends it all', async ({
  browser,
  server: { address },
}) => {
  // The token of this one person serves both the phone and the direct requests below, so the
  // meeting the phone records is found in her own list.
  const ann = makePerson(makeOrganization('Bakery'), 'Ann', 'owner');
  const ask = (path: string, method = 'GET', body?: object) =>
    fetch(`${address}/api/v1${path}`, {
      method,
      headers: {
        authorization: `Bearer ${ann.token}`,
        'x-ketto-request': '1',
        'content-type': 'application/json',
      },
      ...(body && { body: JSON.stringify(body) }),
    });
  // Two steps before a recording can start: the organization switches the feature on, and then the
  // person agrees to it for herself.
  await ask('/ketto-ai', 'PATCH', { enabled: true });
  await ask('/ketto-ai/consent', 'PUT', { agree: true });

  // These two are the memory of the made-up phone. They live in the test and not in the page, so
  // they outlast the app being closed.
  let meetingId: string | null = null;
  let pieces: Piece[] = [];
  const phone = await openPhone(browser, {
    platform: 'android',
    address,
    token: ann.token,
    answers: {
      'VarnoRecorder.start': (options: { meetingId: string }) => {
        // The app chooses the id and the phone keeps it. From now on `state` reports a recording,
        // because `meetingId` is no longer null.
        ({ meetingId } = options);
        return {};
      },
      'VarnoRecorder.state': () => ({ meetingId, recording: meetingId !== null, paused: false }),
      'VarnoRecorder.pieces': () => ({ pieces }),
      'VarnoRecorder.stop': () => ({}),
      'VarnoRecorder.done': ({ seq }: { seq: number }) => {
        // The app calls `done` for a piece it has finished with, and the phone forgets it. An
        // empty list therefore means that the app has dealt with each piece so far.
        pieces = pieces.filter((piece) => piece.seq !== seq);
        return {};
      },
    },
  });
  const sound = Buffer.from(await pcmToWav(speakTones(3, 16_000), 16_000).arrayBuffer()).toString('base64');
  // A new piece: first the file, then its entry in the list, and the event last. An app that
  // reacts at once thus finds both. The list is filled before `hear` returns, so waiting for it to
  // be empty cannot succeed too early.
  const hear = (seq: number) => {
    phone.files.set(`${seq}.wav`, { data: sound, mtime: seq });
    const piece = { seq, seconds: 3, path: `file:///phone/${seq}.wav`, type: 'audio/wav' };
    pieces.push(piece);
    phone.tell('VarnoRecorder', 'piece', piece);
  };
  const { page } = phone;
  const dialog = page.getByRole('dialog', { name: 'Record with Sibbo' });
  await page.goto(HOME);
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  await page.getByRole('button', { name: /^Record with Sibbo/ }).click();
  await expect(dialog.getByText('Keeps recording with the screen locked.')).toBeVisible();
  await dialog.getByRole('button', { name: 'Next: the announcement' }).click();
  await dialog.getByRole('button', { name: 'Everyone heard it. Start recording' }).click();
  await expect(dialog.getByText('Recording', { exact: true })).toBeVisible();
  hear(0);
  await expect.poll(() => pieces).toEqual([]);

  // The phone has ended the app, and records on.
  await page.goto('about:blank');
  // No app is there to hear these events. The two pieces stay in the list until the app opens
  // again and asks for `state` and `pieces`.
  hear(3);
  hear(4);
  await page.goto(HOME);
  // The dialog is back without a press: the app has learned from the phone that a recording is
  // going on.
  await expect(dialog.getByText('Recording', { exact: true })).toBeVisible();
  await expect.poll(() => pieces).toEqual([]);
  await dialog.getByRole('button', { name: 'End' }).click();
  await expect(page.getByRole('heading', { name: 'Meeting summary' })).toBeVisible();
  const { meetings } = (await (await ask('/sibbo/meetings')).json()) as { meetings: MeetingListRow[] };
  // Three pieces of 3 seconds make 9. The numbers 0, 3 and 4 leave a gap, and the length is what
  // was received: counted up to number 4 it would be 15.
  expect(meetings[0]?.meeting).toMatchObject({ id: meetingId, state: 'ended', billableSeconds: 9 });
});
