/** A meeting is over: its host reads, corrects and approves the summary, and only then do others see it. */
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeSummedUpMeeting } from '#server/domains/meetings/public/testing.ts';
import type { SummaryBody } from '#shared/records/meetings.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * The wrong sum, the unnamed speaker and the misspelt Lakside are there on purpose: the first test
 * puts each of them right.
 */
const body: SummaryBody = {
  overview: 'The chairs cost 460.',
  decisions: ['Open on Saturdays'],
  nextSteps: [{ owner: 'Speaker 2', text: 'Call Lakside' }],
  openQuestions: [],
};

const meetingOf = (host: Colleague, lines: readonly string[]): string =>
  makeSummedUpMeeting(host, lines, {
    body,
    numbers: [{ said: '12 × 40 = 460', working: '12 × 40', answer: '480', ok: false, seq: 1 }],
    moments: { decisions: [lines.length - 1], nextSteps: [0], openQuestions: [] },
  });

test('a summary is corrected, approved and posted, and its tasks are ticked there', async ({ team }) => {
  const ann = await team.join('Ann Lee', 'owner');
  const ben = await team.join('Ben Ross');
  await ann.api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  const general = makeConversation([ann, ben], { name: 'general' });
  const { page } = ann;
  await page.goto(`/app?sibbo-meeting=${meetingOf(ann, ['I call Lakside.', '12 times 40 is 460.'])}`);
  const dialog = page.getByRole('dialog', { name: 'Meeting summary' });
  await expect(dialog.getByText('Draft: only you can see it')).toBeVisible();
  await expectAccessible(page);

  await dialog.getByRole('button', { name: 'Say who Speaker 2 is' }).click();
  await dialog.getByRole('button', { name: 'Ben Ross' }).click();
  await expect(dialog.getByText('Speaker 2 is now Ben Ross in the summary.')).toBeVisible();
  // Taking the right result also changes the sentence in the overview that repeated the wrong one.
  await dialog.getByRole('button', { name: 'Tap to use 480' }).click();
  await expect(dialog.getByText('The chairs cost 480.')).toBeVisible();

  // What somebody is writing outlives the dialog.
  await dialog.getByRole('button', { name: 'Edit' }).click();
  await dialog.getByRole('textbox', { name: 'Decision 1' }).fill('Open on Sundays');
  await expectAccessible(page);
  await page.keyboard.press('Escape');
  await expect(dialog).toBeHidden();
  // Escape closed the dialog before anything was saved. It is opened here from the list of open
  // things, not by the address, and the changed decision must still be in its field.
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  await page.getByRole('button', { name: "Open: Approve the summary of today's meeting" }).click();
  await expect(dialog.getByRole('textbox', { name: 'Decision 1' })).toHaveValue('Open on Sundays');
  await dialog.getByRole('button', { name: 'Save' }).click();

  await dialog.getByRole('button', { name: 'Approve', exact: true }).click();
  await dialog.getByRole('combobox', { name: 'Post it in' }).selectOption('#general');
  await dialog.getByRole('button', { name: 'Post in #general' }).click();
  await expect(dialog.getByText('Posted in #general.')).toBeVisible();

  // Ben looks only after the posting, and he finds the corrected decision, not the one from the
  // draft.
  await ben.page.goto(`/app/chat/${general}`);
  await expect(ben.page.getByText('Open on Sundays')).toBeVisible();
  await ben.page.getByRole('checkbox', { name: 'Mark Call Lakside done' }).check();
  // The name of the box changes with its state, so the ticked box has to be looked up under its
  // new name.
  await expect(ben.page.getByRole('checkbox', { name: 'Mark Call Lakside not done' })).toBeChecked();

  // Ann's dialog is still open. The renaming is done by keyboard alone, and afterwards the focus
  // must rest on the task under its new name, so that a keyboard user does not lose the place.
  await dialog.getByTitle('Rename').press('Enter');
  await dialog.getByRole('textbox', { name: 'Task name' }).fill('Call Lakeside');
  await page.keyboard.press('Enter');
  await expect(dialog.getByRole('button', { name: 'Call Lakeside' })).toBeFocused();
});

test('a point of the summary leads to its line, also in a very long meeting', async ({ team }) => {
  const ann = await team.join('Ann Lee', 'owner');
  await ann.api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  const { page } = ann;
  // The lines run from 0 to 19,999. The decision belongs to the last one, so its button has to
  // lead to the far end of the meeting.
  const lines = Array.from({ length: 20_000 }, (_, n) => `Line ${n}, and so it went on for a while.`);
  await page.goto(`/app?sibbo-meeting=${meetingOf(ann, lines)}`);
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'See the moment for “Open on Saturdays”' }).click();
  await expect(dialog.getByText('Line 19999,')).toBeInViewport();
  await dialog.getByRole('searchbox', { name: 'Search this meeting' }).fill('line 1234,');
  await expect(dialog.getByText('1 of 1')).toBeVisible();
  await expect(dialog.getByText('Line 1234,')).toBeInViewport();
  await expectAccessible(page);
  await dialog.getByRole('button', { name: 'Back to the summary' }).click();
  await expect(dialog.getByText('Draft: only you can see it')).toBeVisible();
});
