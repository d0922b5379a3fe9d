/** Showing a file in a call and drawing on it. */
import type { Page } from '@playwright/test';
import { strToU8, zipSync } from 'fflate';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { expectAccessible } from './support/accessible.ts';
import { withDevices } from './support/calls/devices.ts';
import { needProgram } from './support/programs.ts';
import { type Colleague, expect, test } from './support/test.ts';

test.use(withDevices);
// Each page sends and shows sound all the while, and a document becomes pages first.
test.describe.configure({ timeout: 300_000 });

/**
 * With exact set, Playwright compares the whole name and its case, so a longer name that merely
 * contains the words does not match.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** A text document of so many pages. */
function wordDocument(pages: number): Uint8Array {
  const main = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
  const types = 'http://schemas.openxmlformats.org/package/2006';
  // The first paragraph has no break, as a break there would leave an empty page in front. For 3
  // pages that gives "Valve 1", a break and "Valve 2", then a break and "Valve 3": two breaks,
  // three pages.
  const paragraphs = Array.from(
    { length: pages },
    (_, page) =>
      `<w:p><w:r>${page > 0 ? '<w:br w:type="page"/>' : ''}<w:t>Valve ${page + 1}</w:t></w:r></w:p>`,
  );
  return zipSync({
    '[Content_Types].xml': strToU8(
      `<Types xmlns="${types}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`,
    ),
    '_rels/.rels': strToU8(
      `<Relationships xmlns="${types}/relationships"><Relationship Id="r" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/></Relationships>`,
    ),
    'word/document.xml': strToU8(
      `<w:document xmlns:w="${main}"><w:body>${paragraphs.join('')}</w:body></w:document>`,
    ),
  });
}

/**
 * Uploads first and writes the message second, because the message names the file by the id that
 * the upload answers with. The text is empty, so the file stands alone in the message.
 */
async function send({ api }: Colleague, conversationId: string, name: string, data: Uint8Array) {
  const headers = { 'x-file-name': name };
  const file = (await (
    await api.post('/api/v1/files', { data: Buffer.from(data), headers })
  ).json()) as FileInfo;
  const message = { text: '', fileIds: [file.id], clientKey: crypto.randomUUID() };
  await api.post(`/api/v1/chat/conversations/${conversationId}/messages`, { data: message });
}

test('everyone sees the document, what is drawn on it, and the page that is turned to', async ({ team }) => {
  needProgram('soffice');
  const [ann, ben, gus] = [await team.join('Ann'), await team.join('Ben'), await team.join('Gus', 'guest')];
  const channel = makeConversation([ann, ben, gus], { name: 'roof' });
  await send(ann, channel, 'valves.docx', wordDocument(3));
  const people = [ann, ben, gus];
  // All three have the conversation open before the call begins, so that Ben and Gus can answer it
  // from the page they are on.
  await Promise.all(people.map(({ page }) => page.goto(`/app/chat/${channel}`)));
  await button(ann.page, 'Start a call').click();
  await button(ben.page, 'Accept').click();
  // Gus stays out for now, so that he can later join with a drawing already on the page.
  await button(gus.page, 'Decline').click();

  await button(ann.page, 'Present a file').click();
  await expect(ann.page.getByRole('heading', { name: 'From this chat' })).toBeVisible();
  await expectAccessible(ann.page);
  // The button's name goes on after the file name, so only its beginning is matched.
  await ann.page.getByRole('button', { name: /^valves\.docx/ }).click();
  await expect(ann.page.getByText('Getting the file ready…')).toBeVisible();
  // The first sign on Ben's page may take up to two minutes, since the document has to become
  // pages before anything is shown.
  await expect(ben.page.getByText('Ann is presenting')).toBeVisible({ timeout: 120_000 });
  const shows = (page: Page, n: number) => expect(page.getByText(`Page ${n} of 3`)).toBeVisible();
  await shows(ben.page, 1);
  await expectAccessible(ben.page);

  await button(ann.page, 'Draw on the page').click();
  await expectAccessible(ann.page);
  // The box gives the page's place in the window, which the mouse needs. It is null if the image
  // is not visible, hence the zeros as defaults below.
  const paper = await ann.page.getByRole('img', { name: 'Page 1 of 3' }).boundingBox();
  const { x = 0, y = 0, width = 0 } = paper ?? {};
  const { mouse } = ann.page;
  // A point on a circle of 30 pixels around a centre 60 pixels below the top edge, with the angle
  // in radians. at(0) lies 30 pixels right of the centre, at(2) about 12 left and 27 below. The
  // mouse goes straight between such points, so the stroke is made of chords.
  const at = (share: number) =>
    [x + width / 2 + 30 * Math.cos(share), y + 60 + 30 * Math.sin(share)] as const;
  await mouse.move(...at(0));
  await mouse.down();
  await mouse.move(...at(2), { steps: 5 });
  // Before she has finished it.
  const marks = (page: Page) => page.locator('[aria-label^="Page "] ~ svg path[stroke-opacity]');
  // The mouse button is still down here, so Ben's page has to show a stroke that is under way.
  await expect(marks(ben.page)).toHaveCount(1);
  await mouse.move(...at(6), { steps: 10 });
  await mouse.up();
  // Ann's own path is read after the release, when it no longer grows, and is the measure for the
  // other pages: the same string means the same shape.
  const circle = await marks(ann.page).getAttribute('d');
  await expect(marks(ben.page)).toHaveAttribute('d', circle ?? '');

  // He comes late.
  await button(gus.page, 'Join call').first().click();
  // The stroke was made before Gus joined, so he must be given what is already there and not just
  // what is drawn from now on.
  await expect(marks(gus.page)).toHaveAttribute('d', circle ?? '');

  await button(ann.page, 'Laser pointer').click();
  await mouse.move(...at(1));
  await mouse.down();
  await mouse.move(...at(2), { steps: 3 });
  const dot = gus.page.locator('[aria-label^="Page "] ~ svg circle');
  // The dot has to be seen once before its absence counts, or the next check could pass before it
  // ever arrived. It goes while the button is still held down, so resting is enough to make it
  // fade.
  await expect(dot).toHaveCount(1);
  await expect(dot).toHaveCount(0);
  await mouse.up();
  // It puts the tools away, and leaves the call as large as it is.
  await ann.page.keyboard.press('Escape');

  // Both presses come before the first answer.
  await button(ann.page, 'Next page').evaluate((next) => {
    (next as HTMLElement).click();
    setTimeout(() => (next as HTMLElement).click());
  });
  for (const { page } of people) await shows(page, 3);
  // A stroke belongs to the page it was made on: page 3 is bare, and the stroke is back when page
  // 1 returns.
  await expect(marks(ben.page)).toHaveCount(0);
  // Any key brings the controls back. In a sheet the arrows lead to its choices.
  await ann.page.keyboard.press('Shift');
  await button(ann.page, 'More options').click();
  await ann.page.keyboard.press('ArrowUp');
  await ann.page.keyboard.press('Escape');
  // With the sheet closed the arrow turns pages again, from 3 to 2. Had the ArrowUp in the sheet
  // turned one too, this would not end on 2.
  await ann.page.keyboard.press('ArrowLeft');
  await shows(ben.page, 2);
  await ann.page.keyboard.press('ArrowLeft');
  for (const { page } of people) await shows(page, 1);
  await expect(marks(ben.page)).toHaveAttribute('d', circle ?? '');

  await ben.page.keyboard.press('Shift');
  // Ben's screen takes the place of Ann's file, so her page names him and no longer offers to
  // stop.
  await button(ben.page, 'Share screen').click();
  await expect(ann.page.getByText('Ben is presenting')).toBeVisible();
  await expect(button(ann.page, 'Stop presenting')).toHaveCount(0);
});
