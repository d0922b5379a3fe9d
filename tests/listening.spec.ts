/** Sibbo in a call, with all that happens to its server meanwhile. */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import { startSpeechServer } from '#server/outside/speech/speech-server.ts';
import { hearTones, toneName } from '#server/outside/speech/tones.ts';
import type { Call } from '#shared/records/calls.ts';
import type { MeetingListRow, TranscriptView } from '#shared/records/meetings.ts';
import { expectAccessible } from './support/accessible.ts';
import { withDevices } from './support/calls/devices.ts';
import { giveMicrophone, talk } from './support/calls/talking.ts';
import { ownServer } from './support/own-server.ts';
import { test as base, expect } from './support/test.ts';

/** Each runs its last step when the test is over, however that came. */
const test = base.extend<{ atEnd: (end: () => Promise<void>) => void }>({
  // The code after use runs when the test body is over, failed or not. The steps run one after the
  // other, last registered first: in the first test the server ends before the speech server and
  // the engine it talks to.
  atEnd: async ({}, use) => {
    const ends: (() => Promise<void>)[] = [];
    await use((end) => ends.push(end));
    for (const end of ends.toReversed()) await end();
  },
});
test.use(withDevices);

/**
 * The exact name matters, since 'Sibbo' would otherwise also match 'Sibbo · notes', and 'Remove'
 * would match 'Remove Sibbo'.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const SAYS_ALOUD = '/sounds/sibbo-call-announcement.wav';
const LISTENS = 'Sibbo is listening';
const NOTHING_HEARD = 'Nothing is heard or kept while Sibbo is paused.';

/** How often a page has said by itself that Sibbo listens. */
function countNotices(page: Page): () => number {
  // Counts from the call on, so it has to be called before the page can ask for the sound. The
  // returned function gives the count at that moment.
  let count = 0;
  page.on('request', (request) => {
    if (request.url().endsWith(SAYS_ALOUD)) count += 1;
  });
  return () => count;
}

test('everybody knows that Sibbo listens, and each word stands once, under its speaker', async ({
  team,
  server,
  browser,
  atEnd,
}) => {
  test.setTimeout(360_000);
  const people = [
    await team.join('Ann Lee', 'owner'),
    await team.join('Ben Ray'),
    await team.join('Gus Guest', 'guest'),
    await team.join('Cat Moe'),
  ] as const;
  await people[0].api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await people[0].api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  const place = makeConversation(people, { kind: 'group' });
  const engine = await startAiEngine();
  // Registered right after the start, so that the engine is stopped even if one of the next steps
  // fails.
  atEnd(engine.stop);
  engine.teach('meeting summary', () => ({ overview: 'Ann asked, and Ben said no.' }));
  const speech = await startSpeechServer();
  atEnd(speech.stop);
  speech.hear(hearTones);
  // This server is the test's own because it is killed and started again below. It learns the
  // addresses of the speech server and the engine from its settings, so both must be running
  // first.
  const own = await ownServer(server, browser, people, {
    VARNO_SPEECH_URL: speech.address,
    VARNO_AI_URL: engine.address,
    VARNO_AI_MODEL: 'right',
  });
  atEnd(own.end);
  const [ann, ben, gus, cat] = own.pages;
  await Promise.all(own.pages.map(giveMicrophone));
  // The counters are in place before the pages load, so no request for the sound escapes them.
  const notices = [ann, ben, gus, cat].map(countNotices);
  await Promise.all([ann, ben, gus, cat].map((page) => page.goto(`/app/chat/${place}`)));
  await press(ann, 'Start a call');
  await press(ben, 'Accept');
  await press(gus, 'Accept');
  // Cat is in the conversation but has not accepted, so there are three in the call. She joins
  // later, when Sibbo is already listening.
  await expect(ann.getByText('3 people')).toBeVisible();

  await press(ann, 'More options');
  await ann.getByRole('button', { name: /^Add Sibbo/ }).click();
  const question = ann.getByRole('dialog', { name: 'Add Sibbo to this call?' });
  await expect(question).toContainText('This call is being recorded by Sibbo for note-taking purposes.');
  await expectAccessible(ann);
  await question.getByRole('button', { name: 'Add Sibbo' }).click();
  await expect(ben.getByText('Sibbo is joining…')).toBeVisible();
  // Nobody may talk before Sibbo listens, or the first tones would be missing from the transcript.
  for (const page of [ann, ben, gus]) await expect(page.getByText(LISTENS, { exact: true })).toBeVisible();
  // The numbers are the first tone and how many follow: Ann's are tones 0, 1 and 2, Ben's is tone
  // 10. Each person has a range of their own, so a line under the wrong speaker shows up at the
  // end.
  await talk(ann, 0, 3);
  await talk(ben, 10, 1, 0.4);
  await expect(gus.getByRole('button', { name: 'Sibbo · notes' })).toBeHidden();

  await cat.getByRole('button', { name: 'Join call' }).first().click();
  await expect(cat.getByText(LISTENS, { exact: true })).toBeVisible();
  // In the order Ann, Ben, Gus, Cat: the page that added Sibbo and the one that joined afterwards
  // each fetch the sound once, the two that were already in the call not at all.
  await expect.poll(() => notices.map((count) => count())).toEqual([1, 0, 0, 1]);

  await expectAccessible(ben);
  await press(ann, 'Sibbo · notes');
  await expectAccessible(ann);
  await press(ann, 'Pause Sibbo');
  await expect(ben.getByText(NOTHING_HEARD)).toBeVisible();
  // Tones 20 and 21 fall into the pause. They are missing from the transcript expected at the end,
  // which is how the test proves that nothing is kept.
  await talk(ben, 20, 2);
  await press(ann, 'Resume Sibbo');
  await expect(ben.getByText(NOTHING_HEARD)).toBeHidden();
  // Ben's notice going away is not enough: the next words count again, so Ann's device has to be
  // listening before anybody talks.
  await expect(ann.getByText(/^Sibbo is listening through this device/)).toBeVisible();
  await press(ann, 'Close');

  // They talk on without the server.
  await talk(cat, 30, 2);
  // Cat has spoken just before this, Ann and Gus speak while the server is down, and Ben once it
  // is back. All of it has to arrive, in that order.
  await own.kill();
  await talk(ann, 3, 2);
  await talk(gus, 40, 2);
  await own.start();
  await talk(ben, 11, 2);

  await press(ann, 'Sibbo · notes');
  await press(ann, 'Remove Sibbo');
  await ann.getByRole('button', { name: 'Remove', exact: true }).click();
  for (const page of [ann, ben]) await expect(page.getByText(LISTENS, { exact: true })).toBeHidden();
  await press(ann, 'Leave call');

  await press(ann, 'Sibbo');
  await expect(ann.getByText('Needs your approval')).toBeVisible({ timeout: 30_000 });
  // Requests made through the page's own request object carry its cookies, so Ann is signed in
  // here too.
  const read = async <Answer>(path: string) => (await (await ann.request.get(path)).json()) as Answer;
  const { meetings } = await read<{ meetings: MeetingListRow[] }>('/api/v1/sibbo/meetings');
  const id = meetings[0]?.meeting.id;
  // Reduces the transcript to pairs of speaker and words, the same shape that said builds.
  const heard = async () => {
    const { lines } = await read<TranscriptView>(`/api/v1/sibbo/meetings/${id}/transcript`);
    return lines.map(({ who, text }) => [who.name, text]);
  };
  // One pair for each tone: said('Ann Lee', 3, 2) gives Ann's name with the words for tone 3, then
  // with those for tone 4.
  const said = (name: string, first: number, count = 1) =>
    Array.from({ length: count }, (_, second) => [name, toneName(first + second)]);
  // Asked again until it fits, because the last lines may still be on their way. The comparison
  // covers order and number, so a line that is lost, doubled or under another name fails it:
  // twelve lines are expected, none from the pause.
  await expect
    .poll(heard)
    .toEqual([
      ...said('Ann Lee', 0, 3),
      ...said('Ben Ray', 10),
      ...said('Cat Moe', 30, 2),
      ...said('Ann Lee', 3, 2),
      ...said('Gus Guest', 40, 2),
      ...said('Ben Ray', 11, 2),
    ]);
});

test('for a device that cannot listen the server does', async ({ team, server, browser, atEnd }) => {
  test.setTimeout(240_000);
  const people = [await team.join('Ann Lee', 'owner'), await team.join('Ben Ray')] as const;
  await people[0].api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await people[0].api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  const place = makeConversation(people, { kind: 'direct' });
  const speech = await startSpeechServer();
  atEnd(speech.stop);
  speech.hear(hearTones);
  const own = await ownServer(server, browser, people, { VARNO_SPEECH_URL: speech.address });
  atEnd(own.end);
  const [ann, ben] = own.pages;
  await Promise.all(own.pages.map(giveMicrophone));
  await Promise.all(own.pages.map((page) => page.goto(`/app/chat/${place}`)));
  // Listens for the answer before the click that causes it; the call's id in it is needed to ask
  // for Sibbo below.
  const begun = ann.waitForResponse((answer) => answer.url().endsWith('/api/v1/calls'));
  await press(ann, 'Start a call');
  const { id } = (await (await begun).json()) as Call;
  await press(ben, 'Accept');
  // Ben has the Mute button only once he is in the call.
  await ben.getByRole('button', { name: 'Mute' }).waitFor();

  // As the phone app of an iPhone asks.
  const headers = { 'x-ketto-request': '1' };
  // Ann's device says that it cannot listen itself, which leaves the listening to the server.
  const asked = { headers, data: { canListen: false, device: 'iphone' } };
  expect((await ann.request.post(`/api/v1/calls/${id}/sibbo`, asked)).status()).toBe(200);
  await expect(ben.getByText(LISTENS, { exact: true })).toBeVisible({ timeout: 40_000 });
  await talk(ben, 5, 2);
  await talk(ann, 20, 1);
  const heard = async () => {
    const { meetings } = (await (await ann.request.get('/api/v1/sibbo/meetings')).json()) as {
      meetings: MeetingListRow[];
    };
    const path = `/api/v1/sibbo/meetings/${meetings[0]?.meeting.id}/transcript`;
    const { lines } = (await (await ann.request.get(path)).json()) as TranscriptView;
    return lines.map(({ who, text }) => [who.name, text]);
  };
  const said = [
    ['Ben Ray', toneName(5)],
    ['Ben Ray', toneName(6)],
    ['Ann Lee', toneName(20)],
  ];
  // These three lines must be there before the kill, so that whatever is missing afterwards was
  // lost during the outage.
  await expect.poll(heard, { timeout: 30_000 }).toEqual(said);
  // The server is killed, and whoever listens for it goes on.
  await own.kill();
  // Tones 7 and 8 are spoken while the server is down. They are expected between the earlier lines
  // and tone 21, which comes after the restart.
  await talk(ben, 7, 2);
  await own.start();
  await talk(ann, 21, 1);
  await expect
    .poll(heard, { timeout: 30_000 })
    .toEqual([...said, ...[7, 8].map((tone) => ['Ben Ray', toneName(tone)]), ['Ann Lee', toneName(21)]]);
  await expect(ben.getByText(NOTHING_HEARD)).toBeHidden();
  await press(ann, 'Sibbo · notes');
  await press(ann, 'Pause Sibbo');
  await expect(ben.getByText(NOTHING_HEARD)).toBeVisible();
  // Sibbo is removed while paused, without being resumed first; the notice about the pause has to
  // go with it.
  await press(ann, 'Remove Sibbo');
  await ann.getByRole('button', { name: 'Remove', exact: true }).click();
  await expect(ben.getByText(NOTHING_HEARD)).toBeHidden();
  // Its browser ends by itself, and nothing of it is left.
  await expect.poll(() => readdirSync(join(own.data, 'listening')), { timeout: 20_000 }).toEqual([]);
});
