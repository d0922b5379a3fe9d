/*
 * Drives one board from two browser pages at a time: first a whole workshop with a host and a
 * visitor who joined by code, then two team members on a board made over the API. What one page
 * does is checked on the other page, through the stage's data-items-count, or in the second test
 * through the server's snapshot. The steps of the first test lean on one another, because item
 * counts, spent votes and the places of notes carry over, so a step cannot be moved or run by
 * itself.
 */
import type { Page } from '@playwright/test';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { BoardSnapshot, OpenedBoard } from '#shared/records/boards.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

const stageOf = (page: Page) => page.getByRole('application', { name: 'Board' });
const noteText = (page: Page) => page.getByRole('textbox', { name: 'Note text' });
const host = (page: Page) => page.getByRole('complementary', { name: 'Host controls' });

/**
 * The point counts from the stage's own top left corner, so panels around the stage do not have to
 * be added in.
 */
async function press(page: Page, x: number, y: number): Promise<void> {
  await stageOf(page).click({ position: { x, y } });
}

/** Writes a new note, and ends the writing with a press elsewhere. */
async function write(page: Page, x: number, y: number, words: string): Promise<void> {
  await page.keyboard.press('n');
  await press(page, x, y);
  // Typing goes to whatever has the focus and does not wait. Without this check the first letters
  // could reach the board as keys instead of the note.
  await expect(noteText(page)).toBeFocused();
  await page.keyboard.type(words);
}

test('anybody joins with a code, writes, votes and is led', async ({ team, browser, server }) => {
  // Two people go through a whole workshop.
  test.slow();
  const ann = await team.join('Ann', 'owner');
  const { page } = ann;
  makeConversation([ann], { name: 'plans' });
  await page.goto('/app/lumra');
  await test.step('a board is made', async () => {
    await page.getByRole('button', { name: 'New board' }).first().click();
    await page.getByRole('button', { name: 'Kanban' }).click();
    await expect(page.getByRole('textbox', { name: 'Board name' })).toHaveValue('Kanban');
    await expectAccessible(page);
    await page.getByRole('button', { name: 'Start board' }).click();
    // The Kanban format brings four items before anybody writes. The later counts of 5 and 6 build
    // on this number.
    await expect(stageOf(page)).toHaveAttribute('data-items-count', '4');
  });

  await page.getByRole('tab', { name: 'Host controls' }).click();
  await host(page).getByRole('button', { name: 'Add notes' }).click();
  await host(page).getByRole('button', { name: 'Make a code' }).click();
  const code = (await host(page).getByLabel('Board code').textContent()) ?? '';
  await expectAccessible(page);

  // A context of its own has its own cookies and storage, so the visitor is not signed in as Ann.
  // The baseURL lets a path such as /lumra-join lead to this test's server.
  const visitor = await (await browser.newContext({ baseURL: server.address })).newPage();
  await test.step('a visitor joins on any device', async () => {
    await visitor.goto('/lumra-join');
    // The code goes in differently from how it is shown: "AB CD" would be typed as "ab-cd". The
    // form has to accept small letters and a dash for the space.
    await visitor
      .getByRole('textbox', { name: 'Code on the screen' })
      .fill(code.toLowerCase().replace(' ', '-'));
    await visitor.getByRole('textbox', { name: 'Your name on the board' }).fill(' Vera ');
    await expectAccessible(visitor);
    await visitor.getByRole('button', { name: 'Join' }).click();
    await expect(stageOf(visitor)).toHaveAttribute('data-items-count', '4');
    await expectAccessible(visitor);
  });

  await test.step('their note is there at once, and theirs alone to change', async () => {
    await write(visitor, 300, 300, 'Fewer meetings');
    await visitor.keyboard.press('Control+Enter');
    // Four items and the visitor's note make five. Counting them on Ann's page shows that the note
    // travelled there.
    await expect(stageOf(page)).toHaveAttribute('data-items-count', '5');
    await expect(page.getByRole('button', { name: 'People: 2' })).toBeVisible();
  });

  // A locator looks its element up anew at each use, so this one still works after the reload
  // below.
  const votes = visitor.getByRole('group', { name: 'Your votes on this note' });
  await test.step('three votes each, also after a reload', async () => {
    // The numbers are what remains after the click: 3 - 1 leaves 2, then 1, then 0. Waiting for
    // the text before the next click makes sure that each vote was counted.
    for (const left of [2, 1, 0]) {
      await votes.getByRole('button', { name: 'Vote for this note' }).click();
      await expect(votes).toContainText(`${left} of 3 left`);
    }
    await visitor.reload();
    await expect(stageOf(visitor)).toHaveAttribute('data-items-count', '5');
    // The visitor must come back as the same person. If the reload made somebody new beside the
    // old entry, this could read 3.
    await expect(page.getByRole('button', { name: 'People: 2' })).toBeVisible();
    // The group with the votes belongs to a chosen note, so the note has to be pressed again after
    // the reload.
    await press(visitor, 300, 300);
    await expect(votes).toContainText('0 of 3 left');
  });

  await test.step('a timer runs for both', async () => {
    await page.getByRole('button', { name: 'Timer' }).click();
    // One and a half minutes start at 1:30, so "1:" stays true for about thirty seconds. With 1 it
    // would be gone after the first second.
    await page.getByRole('spinbutton', { name: 'Minutes' }).fill('1.5');
    await page.getByRole('button', { name: 'Start', exact: true }).click();
    for (const one of [page, visitor]) await expect(one.getByRole('timer')).toContainText('1:');
    // The menu with its button is gone, and the board's keys work at once.
    await expect(stageOf(page)).toBeFocused();
  });

  await test.step('the host turns the page while the visitor writes', async () => {
    await visitor.keyboard.press('Escape');
    // This note is left open on purpose: no key ends the writing before the host turns the page.
    await write(visitor, 300, 420, 'Half a');
    await page.getByRole('switch', { name: 'Bring everyone to my view' }).click();
    await page.getByRole('button', { name: 'Add a page' }).click();
    for (const one of [page, visitor]) {
      await expect(one.getByRole('button', { name: 'Page 2' })).toHaveAttribute('aria-current', 'page');
    }
    await page.getByRole('button', { name: 'Kanban' }).click();
    // Five items and the half-written note make six, so the words were kept although the visitor
    // was led away from them.
    await expect(stageOf(page)).toHaveAttribute('data-items-count', '6');
  });

  await test.step('words that one leaves behind while the host holds everyone go up later', async () => {
    // The visitor has to be back on the first page before writing, or the note could land on Page
    // 2.
    await expect(visitor.getByRole('button', { name: 'Kanban' })).toHaveAttribute('aria-current', 'page');
    await write(visitor, 420, 480, 'Not lost');
    await page.getByRole('switch', { name: 'Freeze everyone' }).click();
    await expect(visitor.getByText('The host has paused editing')).toBeVisible();
    await expect(noteText(visitor)).toHaveValue('Not lost');
    // The reload comes while editing is still paused and clears the page's memory. The words can
    // come back afterwards only if they were kept somewhere else.
    await visitor.reload();
    await expect(visitor.getByText('The host has paused editing')).toBeVisible();
    await page.getByRole('switch', { name: 'Freeze everyone' }).click();
    await expect(visitor.getByText('The host has paused editing')).toBeHidden();
    // The note may not be on the stage yet at the first double click, so click and check are
    // repeated together. The short timeout ends a failed try soon; waiting longer would not help
    // if the click had opened nothing.
    await expect(async () => {
      await stageOf(visitor).dblclick({ position: { x: 420, y: 480 } });
      await expect(noteText(visitor)).toHaveValue('Not lost', { timeout: 1000 });
    }).toPass();
    // Visitors have no undo, so Escape keeps what they wrote.
    await visitor.keyboard.press('End');
    // With the caret at the end, "Not lost" grows to "Not lost at all" instead of being split or
    // replaced.
    await visitor.keyboard.type(' at all');
    await visitor.keyboard.press('Escape');
    await expect(noteText(visitor)).toBeHidden();
    // Opening the note again reads the words from the board, not from the box that was just
    // closed.
    await stageOf(visitor).dblclick({ position: { x: 420, y: 480 } });
    await expect(noteText(visitor)).toHaveValue('Not lost at all');
    await visitor.keyboard.press('Escape');
  });

  await test.step('the visitor is taken off the board', async () => {
    await page.getByRole('tab', { name: 'People' }).click();
    await page
      .getByRole('listitem')
      .filter({ hasText: 'Vera' })
      .getByRole('button', { name: 'Remove' })
      .click();
    // The row and the dialog both have a button called Remove, so the search is limited to the
    // dialog.
    await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).click();
    await expect(visitor.getByText('You are no longer on this board')).toBeVisible();
    // After the removal a reload must lead to the form for the code, not back to the board.
    await visitor.reload();
    await expect(visitor.getByRole('textbox', { name: 'Code on the screen' })).toBeVisible();
  });
  await visitor.context().close();
});

test('columns take their notes along, and words in an open note are in when the host finishes', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const { id } = (await (
    await ann.api.post('/api/v1/boards', { data: { title: 'Retro', format: 'retro' } })
  ).json()) as { id: string };
  for (const { page } of [ann, ben]) {
    await page.goto(`/app/lumra/${id}`);
    await expect(stageOf(page)).toHaveAttribute('data-items-count', '4');
  }
  // Asks the server afresh at each call: opening the board gives the key, and the key leads to the
  // snapshot. Items of other kinds, such as columns, drop out, and a note "Tea" at x 99.6 becomes
  // ['Tea', 100].
  const notes = async () => {
    const { key } = (await (await ann.api.post(`/api/v1/boards/${id}/open`)).json()) as OpenedBoard;
    const { items } = (await (await ann.api.get(`/api/j/${key}/snapshot`)).json()) as BoardSnapshot;
    return items.flatMap((item) => (item.kind === 'note' ? [[item.data.text, Math.round(item.x)]] : []));
  };
  await write(ben.page, 100, 300, 'Tea');
  await ben.page.keyboard.press('Control+Enter');
  await expect.poll(notes).toHaveLength(1);
  // Takes the x of the first note. With no note it would be undefined, Number would make it NaN,
  // and the comparison below could not pass.
  const [[, before] = []] = await notes();

  // The grip is at y 450, well below the note at y 300, so the column is dragged and not the note.
  // The note's x grows only if it travels along.
  await stageOf(ann.page).hover({ position: { x: 100, y: 450 } });
  await ann.page.mouse.down();
  await stageOf(ann.page).hover({ position: { x: 160, y: 450 } });
  await ann.page.mouse.up();
  // The check asks for more and not for exactly 60, because screen points need not equal units on
  // the board.
  await expect.poll(async () => (await notes())[0]?.[1]).toBeGreaterThan(Number(before));

  // The note was written at x 100 and went 60 to the right with its column, so it is now found at
  // 160.
  await stageOf(ben.page).dblclick({ position: { x: 160, y: 300 } });
  // The box stays open with the new words while Ann finishes the board. The last check reads them
  // from the server.
  await noteText(ben.page).fill('Green tea');
  await ann.page.getByRole('button', { name: 'Finish board' }).click();
  await ann.page.getByRole('dialog').getByRole('button', { name: 'Finish without a PDF' }).click();
  await expect(ben.page.getByText('This board has finished. No PDF was sent.')).toBeVisible();
  await expect.poll(async () => (await notes())[0]?.[0]).toBe('Green tea');
});
