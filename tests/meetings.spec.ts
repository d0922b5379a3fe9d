/** A meeting in a room, from its first word to the posted summary, with all that happens to a line and a browser meanwhile. */
import type { Page } from '@playwright/test';
import { fromNow } from '#server/core/clock.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMeeting } from '#server/domains/meetings/public/testing.ts';
import { type AiEngine, startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import { type SpeechServer, startSpeechServer } from '#server/outside/speech/speech-server.ts';
import { hearTones, toneName } from '#server/outside/speech/tones.ts';
import type { MeetingListRow, TranscriptView } from '#shared/records/meetings.ts';
import { expectAccessible } from './support/accessible.ts';
import { meetingRoom } from './support/meeting-room.ts';
import { ownServer } from './support/own-server.ts';
import { test as base, type Colleague, expect } from './support/test.ts';

/**
 * The type hands on opening and killing and leaves out `end`, because `roomOf` ends the room
 * itself once the test is over.
 */
type Room = Pick<ReturnType<typeof meetingRoom>, 'open' | 'kill'> & { colleague: Page };

const test = base.extend<{
  engine: AiEngine;
  speech: SpeechServer;
  /** The host records there; their colleague has a page on the same server. */
  roomOf: (host: Colleague, colleague: Colleague) => Promise<Room>;
  /** On the server of all tests, where nothing is written down. */
  roomHere: (host: Colleague) => Promise<ReturnType<typeof meetingRoom>>;
}>({
  engine: async ({}, use) => {
    const engine = await startAiEngine();
    await use(engine);
    await engine.stop();
  },
  speech: async ({}, use) => {
    const speech = await startSpeechServer();
    // Told how to hear before a test gets it, so that what a browser records comes back as tone
    // names, which the transcript can be compared with.
    speech.hear(hearTones);
    await use(speech);
    await speech.stop();
  },
  roomOf: async ({ browser, server, engine, speech }, use) => {
    // What has to be ended is gathered as it is made. For one room that is first the room and then
    // its server, and the loop below waits for one before it begins the next.
    const ends: (() => Promise<void>)[] = [];
    await use(async (host, colleague) => {
      const own = await ownServer(server, browser, [host, colleague], {
        VARNO_SPEECH_URL: speech.address,
        VARNO_AI_URL: engine.address,
        VARNO_AI_MODEL: 'right',
      });
      const [page, other] = own.pages;
      await page.goto('/app');
      // The page was made for the host's own server, so the address it arrives at tells the room
      // where that server is. The room then gets the host's cookies, and the page is closed
      // because the host goes on in the room's browser.
      const address = new URL(page.url()).origin;
      const room = meetingRoom({ address, cookies: await page.context().cookies() });
      await page.close();
      ends.push(room.end, own.end);
      return { ...room, colleague: other };
    });
    for (const end of ends) await end();
  },
  roomHere: async ({ server: { address } }, use) => {
    const rooms: ReturnType<typeof meetingRoom>[] = [];
    // Nothing here asks for `engine` or `speech`, so a test that uses this without `roomOf` starts
    // neither of them.
    await use(async ({ page }) => {
      const room = meetingRoom({ address, cookies: await page.context().cookies() });
      rooms.push(room);
      return room;
    });
    for (const room of rooms) await room.end();
  },
});

const dialog = (page: Page, name = 'Record with Sibbo') => page.getByRole('dialog', { name });
/**
 * Looks in whatever dialog is open, so it serves the recording and the summary alike. Two open
 * dialogs with a button of that name would make the click fail.
 */
const press = (page: Page, name: string | RegExp) =>
  page.getByRole('dialog').getByRole('button', { name }).click();
/**
 * `to` itself is left out: `tones(25, 28)` gives the names of 25, 26 and 27, and equal ends give
 * an empty list.
 */
const tones = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, place) => toneName(from + place));

async function beginRecording(page: Page): Promise<void> {
  await page.goto('/app');
  // Without `exact` the name would also match the button “Record with Sibbo”.
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  await page.getByRole('button', { name: /^Record with Sibbo/ }).click();
  await press(page, 'Next: the announcement');
  await press(page, 'Everyone heard it. Start recording');
  // Whoever calls this may count on a running recording. The text has to be exact, since a loose
  // match also finds sentences that merely have the word “recording” in them.
  await expect(dialog(page).getByText('Recording', { exact: true })).toBeVisible();
}

test('a second tab goes on where the first one was closed, and an end outlives the browser', async ({
  team,
  roomOf,
}) => {
  test.setTimeout(120_000);
  const [ann, ben] = [await team.join('Ann Lee', 'owner'), await team.join('Ben Ray')];
  await ann.api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await ann.api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  const room = await roomOf(ann, ben);
  const first = await room.open(0);
  // A page of the same context shares cookies and storage with the first, as two tabs of one
  // browser do.
  const second = await first.context().newPage();
  await second.goto('/app');
  await beginRecording(first);
  await first.waitForTimeout(3000);
  await expect(dialog(second)).toBeHidden();
  await second.getByRole('button', { name: 'Sibbo', exact: true }).click();
  await second.getByRole('button', { name: /^Record with Sibbo/ }).click();
  await expect(second.getByText('This meeting is open in another window.')).toBeVisible();
  // The second tab is neither reloaded nor clicked after this. It has to find out by itself that
  // the meeting is free, and then offers to resume it.
  await first.close();
  await expect(dialog(second).getByText(/^Paused while the app was closed/)).toBeVisible();
  await press(second, 'Resume');
  await expect(dialog(second).getByText('Recording', { exact: true })).toBeVisible();
  await second.waitForTimeout(3000);

  // Cut off before “End” is pressed, so the end cannot reach the server from this browser. It has
  // to be kept on the device until the app is opened again.
  await second.context().setOffline(true);
  await press(second, 'End');
  await expect(second.getByRole('dialog').getByText(/^Offline/)).toBeVisible();
  room.kill();
  // The new browser is online, as being offline belonged to the context that was killed. Opening
  // the app is all that is done to get the end sent.
  const page = await room.open(25);
  await page.goto('/app');
  // Asks the server and not the screen. With no meeting in the list it gives undefined, which
  // fails the match, so the poll asks again.
  const latest = async () => {
    const answer = await page.request.get('/api/v1/sibbo/meetings');
    const { meetings } = (await answer.json()) as { meetings: MeetingListRow[] };
    return meetings[0]?.meeting;
  };
  // `endedBy` shows that it is the end the host pressed while offline, and not one that came about
  // in another way.
  await expect.poll(latest, { timeout: 20_000 }).toMatchObject({ state: 'ended', endedBy: 'host' });
  await expect(dialog(page)).toBeHidden();
  // Each tab recorded for about 3 seconds or longer, so some 6 are expected. The lower floor
  // leaves room for what starting and taking over cost.
  expect((await latest())?.billableSeconds).toBeGreaterThan(3);
});

test('another device goes on with a meeting of which nothing has come for a minute', async ({
  team,
  roomHere,
}) => {
  const ann = await team.join('Ann Lee', 'owner');
  await ann.api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  const began = fromNow(-300_000);
  // Begun five minutes ago and last heard of 90 seconds ago, which is past the minute after which
  // another device may go on. The meeting is put in place directly, so no first browser is needed.
  makeMeeting(ann, { createdAt: began, announcedAt: began, goingOnAt: fromNow(-90_000) });
  const page = await (await roomHere(ann)).open(0);
  await page.goto('/app');
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  // A device that did not record does not open the dialog by itself. Its user goes back to the
  // meeting with the button.
  await expect(dialog(page)).toBeHidden();
  await page.getByRole('button', { name: /^Back to the meeting/ }).click();
  await press(page, 'Resume');
  await expect(dialog(page).getByText('Recording', { exact: true })).toBeVisible();
  await expect(dialog(page).getByText(/^Paused from/)).toBeVisible();
});

test('each second that was said is there, and its summary goes where it should', async ({
  team,
  engine,
  roomOf,
}) => {
  // The fixed waits and the longest expectations alone come to 11 + 25 + 20 + 6 + 30 = 92 seconds,
  // and two browser starts are added to that.
  test.setTimeout(150_000);
  const ann = await team.join('Ann Lee', 'owner');
  const ben = await team.join('Ben Ray');
  await ann.api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await ann.api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  const general = makeConversation([ann, ben], { name: 'general' });
  // The engine is made to get its sum wrong: 12 times 40 is 480, not 460. The 480 offered further
  // down therefore has to be worked out apart from the engine's answer. “Speaker 2” stands in the
  // overview and as an owner, so there is somebody to name.
  engine.teach('meeting summary', () => ({
    overview: 'We need 460 chairs, and Speaker 2 calls Anna.',
    nextSteps: [{ owner: 'Speaker 2', text: 'Call Anna about the keys', line: 3 }],
    numbers: [{ said: '12 times 40 is 460', sum: '12 * 40 = 460', line: 4 }],
  }));
  const room = await roomOf(ann, ben);
  let page = await room.open(0);
  await page.goto('/app');
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  await page.getByRole('button', { name: /^Record with Sibbo/ }).click();
  // Chosen before the recording begins, and still known after the browser was killed: the button
  // that approves the summary names this channel.
  await dialog(page).getByLabel('Where the summary goes').selectOption(`channel:${general}`);
  await expectAccessible(page);
  await press(page, 'Next: the announcement');
  await expect(dialog(page).getByText('Sibbo says this to everyone in the room')).toBeVisible();
  await expectAccessible(page);
  await press(page, 'Everyone heard it. Start recording');
  await expect(dialog(page).getByText('Recording', { exact: true })).toBeVisible();
  await expectAccessible(page);

  // A second tab leaves the recording alone.
  const tab = await page.context().newPage();
  await tab.goto('/app');
  await tab.getByRole('button', { name: 'Sibbo', exact: true }).waitFor();
  // Opening the tab put it in front. The recording page gets its place back for the long wait.
  await page.bringToFront();
  await page.waitForTimeout(11_000);
  await expect(dialog(tab)).toBeHidden();
  await expect(dialog(page).getByText('Recording', { exact: true })).toBeVisible();
  await tab.close();

  await page.context().setOffline(true);
  await expect(
    dialog(page).getByText(
      'Offline. The recording is kept on this device and sent when you are back online.',
    ),
  ).toBeVisible({ timeout: 25_000 });
  // Killed in the middle of a recording, with no end pressed and with sound that was kept while
  // offline.
  room.kill();

  // Starting at tone 25 makes the two recordings tell themselves apart in the transcript: the
  // count jumps where the second one begins.
  page = await room.open(25);
  await page.goto('/app');
  // Nobody clicks anything first: the browser that recorded opens the dialog by itself, unlike the
  // other device in the test before.
  await expect(
    dialog(page).getByText('Paused while the app was closed. Nothing was recorded meanwhile.'),
  ).toBeVisible({ timeout: 20_000 });
  await press(page, 'Resume');
  await expect(dialog(page).getByText('Recording', { exact: true })).toBeVisible();
  await page.waitForTimeout(6000);
  await press(page, 'End');
  await expect(page.getByText('Meeting saved')).toBeVisible();
  const summary = dialog(page, 'Meeting summary');
  await expect(summary.getByText('Draft: only you can see it')).toBeVisible({ timeout: 30_000 });
  await expectAccessible(page);

  const { meetings } = (await (await page.request.get('/api/v1/sibbo/meetings')).json()) as {
    meetings: MeetingListRow[];
  };
  const answer = await page.request.get(`/api/v1/sibbo/meetings/${meetings[0]?.meeting.id}/transcript`);
  const heard = ((await answer.json()) as TranscriptView).lines.map(({ text }) => text);
  // On a busy computer the first browser may have come as far before it was killed.
  const second = heard.lastIndexOf(toneName(25));
  const [before, after] = [heard.slice(0, second), heard.slice(second)];
  // The lists below are compared with tones of their own length, so an empty one would match as
  // well. These floors see to it that enough was heard in both parts.
  expect(before.length).toBeGreaterThan(18);
  // How many tones there are depends on the computer, but not which: heard as 0, 1, 3, the list
  // fails against 0, 1, 2. A gap, a double or a wrong order shows in the same way.
  expect(before).toEqual(tones(0, before.length));
  expect(after.length).toBeGreaterThan(3);
  expect(after).toEqual(tones(25, 25 + after.length));

  await expect(summary.getByText('Who is Speaker 2?')).toBeVisible();
  await press(page, 'Say who Speaker 2 is');
  await press(page, 'Ben Ray');
  await expect(summary.getByText('Speaker 2 is now Ben Ray in the summary.')).toBeVisible();
  // One tap changes the sentence in the overview too, though the sum was listed apart from it
  // under the numbers.
  await press(page, 'Sibbo worked this out exactly. Tap to use 480 in the summary.');
  await expect(summary.getByText(/We need 480 chairs/)).toBeVisible();
  await press(page, 'Approve and post in #general');
  await expect(summary.getByText('Posted in #general.')).toBeVisible();

  // The next step arrives in the channel as a task that can be ticked, here by the colleague on
  // the same server.
  await room.colleague.goto(`/app/chat/${general}`);
  const task = room.colleague.getByRole('checkbox', { name: /Call Anna about the keys/ });
  await task.click();
  await expect(task).toBeChecked();
});
