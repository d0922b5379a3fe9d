/** The same room by way of a LiveKit server. */
import type { Page } from '@playwright/test';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { SentMessage } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { Presentation } from '#shared/records/presentations.ts';
import { withDevices } from './support/calls/devices.ts';
import { LIVE_KIT, openLiveKit } from './support/calls/live-kit.ts';
import { makeSlides } from './support/slides.ts';
import { expect, test } from './support/test.ts';

// These settings are read when the module loads, before beforeAll opens anything, so address, key
// and secret have to be known beforehand.
test.use({
  ...withDevices,
  serverSettings: {
    VARNO_LIVEKIT_URL: LIVE_KIT.url,
    VARNO_LIVEKIT_KEY: LIVE_KIT.key,
    VARNO_LIVEKIT_SECRET: LIVE_KIT.secret,
  },
});

// Each page sets up its connections first, which takes long on a busy machine.
const PATIENCE = { timeout: 90_000 };
// The limit for the whole test has to be well above the 90 seconds that a single wait may take.
test.describe.configure({ timeout: 240_000 });

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

let liveKit: Awaited<ReturnType<typeof openLiveKit>>;
// Opened once and shared by the tests of this file, then closed in afterAll.
test.beforeAll(async ({ browser }) => {
  liveKit = await openLiveKit(browser);
});
test.afterAll(() => liveKit.close());

test('whoever comes gets all that was drawn, and then each change', async ({ team, browser, baseURL }) => {
  const ann = await team.join('Ann');
  const channel = makeConversation([ann], { name: 'pumps' });
  const headers = { 'x-file-name': 'Pumps.pdf' };
  const slides = await ann.api.post('/api/v1/files', { data: await makeSlides(4), headers });
  const { id: fileId } = (await slides.json()) as FileInfo;
  const message = { text: '', fileIds: [fileId], clientKey: crypto.randomUUID() };
  const posted = await ann.api.post(`/api/v1/chat/conversations/${channel}/messages`, { data: message });
  const { id: messageId } = (await posted.json()) as SentMessage;
  const begun = await ann.api.post('/api/v1/presentations', { data: { fileId, pages: 4 } });
  const { id, link = '' } = (await begun.json()) as Presentation;

  // Too much for one packet.
  const pts = Array.from({ length: 3000 }, (_, at) => 200 + 100 * Math.sin(at / 50));
  const mark = { color: '#e0312b', width: 4, alpha: 1, pts };
  // Twelve marks with the same 3000 numbers and ids from m0 to m11, so 36,000 numbers have to
  // reach whoever joins.
  const drawn = Array.from({ length: 12 }, (_, number) => ({ ...mark, id: `m${number}` }));
  // Replaces the marks as a whole. Slides count from zero here: slide 1 is what the page calls
  // Slide 2 of 4, and the key '1' in the marks means the same slide.
  const save = (marks: object) =>
    ann.api.put(`/api/v1/presentations/${id}/state`, { data: { slide: 1, black: false, marks } });
  await save({ '1': drawn });

  await liveKit.serve(ann.page.context());
  // Runs before the page's own scripts, so the page finds the presentation that was begun through
  // the API and goes on with it at slide 2. Without this entry it would know nothing of that one.
  // The tuple type keeps key and value plain strings.
  await ann.page.addInitScript(([key, value]) => localStorage.setItem(key, value), [
    `varno-presentation:${fileId}`,
    JSON.stringify({ id, link }),
  ] as const);
  await ann.page.goto(`/app/chat/${channel}`);
  await ann.page.getByRole('button', { name: /^Open Pumps\.pdf/ }).click();
  await button(ann.page, 'Present Pumps.pdf').click();
  await expect(ann.page.getByRole('img', { name: 'Slide 2 of 4' })).toBeVisible();
  // Her page has to have loaded the marks and entered the room before the saved ones are emptied
  // below.
  await expect(ann.page.getByText('0 listening')).toBeVisible(PATIENCE);
  // From here on everything has to come from her page, and the file from the presentation.
  await save({});
  await ann.api.delete(`/api/v1/chat/messages/${messageId}`);

  const context = await browser.newContext({ baseURL });
  await liveKit.serve(context);
  const guest = await context.newPage();
  // The guest cannot ask the server for the state, so the marks can only arrive through the room.
  await guest.route('**/state', (route) => route.abort());
  await guest.goto(link);
  await guest.getByLabel('Your name').fill('Zoe');
  await button(guest, 'Join').click();
  // One path for each mark: a count of twelve means that nothing was lost on the way.
  await expect(guest.locator('main svg path')).toHaveCount(12, PATIENCE);
  await expect(ann.page.getByText('1 listening')).toBeVisible(PATIENCE);
  // After the state as a whole, a single change has to come through too, from slide 2 to slide 3.
  await button(ann.page, 'Next').click();
  await expect(guest.getByRole('img', { name: 'Slide 3 of 4' })).toBeVisible();
  await context.close();
});
