/** Two colleagues play where they talk, and others watch. */
import type { Page } from '@playwright/test';
import { run, sql, write } from '#server/core/database.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { type Colleague, expect, test } from './support/test.ts';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * Takes the card furthest down the page. After a rematch there are two with the same name, and the
 * lower one is the game that is running.
 */
const card = (page: Page, name: string) => page.getByRole('region', { name: `Game: ${name}` }).last();

/**
 * The conversation must already have these people as members. The result is there once all pages
 * have loaded, so nobody misses what is posted next.
 */
const open = (people: readonly Colleague[], id: string) =>
  Promise.all(people.map(({ page }) => page.goto(`/app/chat/${id}`)));

/**
 * Picks the game but sends nothing: the dialog comes back open, so a test can look at it before it
 * presses "Send invitation". `game` is a pattern because the tests match only the start of the
 * button's name.
 */
async function invite(page: Page, game: RegExp) {
  const box = page.getByRole('form', { name: /^Message/ }).getByRole('textbox');
  await box.fill('/recess');
  await box.press('Enter');
  const dialog = page.getByRole('dialog', { name: 'Recess' });
  await dialog.getByRole('button', { name: game }).click();
  return dialog;
}

/** Goes to a square with the arrow keys and presses it. */
async function press(page: Page, from: string, to: string, turned = false) {
  // Black sees the board from the other side, so both directions are reversed. From e7 to e5 the
  // rank falls by 2, which makes `up` 2: two presses of ArrowUp. From d8 to h4 it is four times
  // ArrowLeft and four times ArrowUp.
  const way = turned ? -1 : 1;
  const right = way * (to.charCodeAt(0) - from.charCodeAt(0));
  const up = way * (Number(to[1]) - Number(from[1]));
  for (let step = 0; step < Math.abs(right); step += 1) {
    await page.keyboard.press(right > 0 ? 'ArrowRight' : 'ArrowLeft');
  }
  for (let step = 0; step < Math.abs(up); step += 1) {
    await page.keyboard.press(up > 0 ? 'ArrowUp' : 'ArrowDown');
  }
  // The steps are counted from `from`, so focus must already be there. This check catches a wrong
  // start and waits for focus to arrive before Enter acts on the square.
  await expect(page.locator(':focus')).toHaveAccessibleName(new RegExp(`^${to}, `));
  await page.keyboard.press('Enter');
}

test('chess, by keyboard alone, to the shortest mate', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')] as const;
  await ann.page.setViewportSize({ width: 1366, height: 680 });
  // A direct conversation has just one possible opponent, which is why the dialog can say "With
  // Ben".
  await open([ann, ben], makeConversation([ann, ben], { kind: 'direct' }));
  const dialog = await invite(ann.page, /^Chess/);
  await expect(dialog).toContainText('With Ben');
  await expectAccessible(ann.page);

  // The invitation arrives, and nobody hears of it. The second press is the same one.
  await loseAnswers(ann.page, '**/messages');
  await button(ann.page, 'Send invitation').click();
  await expect(dialog.getByRole('alert')).toContainText('Could not reach');
  await ann.page.unroute('**/messages');
  await button(ann.page, 'Send invitation').click();
  await expect(dialog).toBeHidden();
  // Two presses of "Send invitation" must leave one card. A second one would mean that the repeat
  // was taken for a new invitation.
  await expect(card(ben.page, 'Chess')).toHaveCount(1);
  await card(ben.page, 'Chess').getByRole('button', { name: 'Join' }).click();

  const [white, black] = [ann.page, ben.page];
  // A board is the same in every writing direction, and so are its keys.
  await black.evaluate(() => {
    // From here on Ben's page runs from right to left, yet `press` counts his arrows just as
    // before. If the keys followed the writing direction, his way from e5 to d8 would end on the
    // wrong square.
    document.documentElement.dir = 'rtl';
  });
  await expect(card(white, 'Chess').getByRole('status').first()).toHaveText('Your move');
  // Also in a low window, with the whole board.
  await expect(card(white, 'Chess').getByRole('status').first()).toBeInViewport();
  // Up leads White to higher ranks, so a1 is in the bottom row. If it is in view at a height of
  // 680, the board has not been pushed out of the window.
  await expect(button(white, 'a1, white rook')).toBeInViewport();
  await button(white, 'f2, white pawn').focus();
  // The first Enter picks the pawn up; the one at the end of `press` puts it down on f3.
  await white.keyboard.press('Enter');
  await press(white, 'f2', 'f3');
  // Whoever plays by keyboard stays where they are.
  await expect(button(white, 'f3, white pawn')).toBeFocused();
  await expect(card(black, 'Chess').getByRole('status').first()).toHaveText('Your move');
  await button(black, 'e7, black pawn').focus();
  await black.keyboard.press('Enter');
  await press(black, 'e7', 'e5', true);
  await expect(card(white, 'Chess').getByRole('status').first()).toHaveText('Your move');
  // Counts from f3 because focus stayed there after the first move: one step right and one down to
  // g2, where Enter picks up the pawn. A move that lost focus would break this walk.
  await press(white, 'f3', 'g2');
  await press(white, 'g2', 'g4');
  await expect(card(black, 'Chess').getByRole('status').first()).toHaveText('Your move');
  // The same for Ben, turned: from e5 to the queen on d8 is one ArrowRight and three ArrowDown.
  await press(black, 'e5', 'd8', true);
  await press(black, 'd8', 'h4', true);
  for (const page of [white, black]) await expect(card(page, 'Chess')).toContainText('Ben won by checkmate');
  await expectAccessible(black);
});

test('both fleets are placed in the same moment, and whoever watches learns of no ship', async ({ team }) => {
  const [ann, ben, cleo] = [await team.join('Ann'), await team.join('Ben'), await team.join('Cleo')] as const;
  // Collects the chat answers that Cleo's browser receives. The listener is attached before
  // `open`, so the first load counts too. A body that can no longer be read becomes an empty text
  // instead of failing the test.
  const heard: string[] = [];
  cleo.page.on('response', async (response) => {
    if (response.url().includes('/chat/')) heard.push(await response.text().catch(() => ''));
  });
  await open([ann, ben, cleo], makeConversation([ann, ben, cleo], { name: 'tea' }));
  const dialog = await invite(ann.page, /^Hidden Fleet/);
  await expect(dialog.getByLabel('First to join')).toBeChecked();
  await button(ann.page, 'Send invitation').click();
  await card(ben.page, 'Hidden Fleet').getByRole('button', { name: 'Join' }).click();
  for (const { page } of [ann, ben]) await button(page, 'Random').click();
  // "Random" was pressed one after the other; only the placing is sent at the same time, so
  // neither player has seen the other's fleet arrive.
  await Promise.all([ann, ben].map(({ page }) => button(page, 'Place fleet').click()));
  for (const { page } of [ann, ben]) {
    await expect(card(page, 'Hidden Fleet')).toContainText('Their waters');
    // Finding none passes at once, so it comes after "Their waters", when the placing has been
    // dealt with.
    await expect(page.getByText('The game moved on.')).toHaveCount(0);
  }
  await expect(card(cleo.page, 'Hidden Fleet')).toContainText('you are watching');
  await card(ann.page, 'Hidden Fleet').getByRole('button', { name: 'A1, not fired at' }).click();
  await expect(card(cleo.page, 'Hidden Fleet')).toContainText('Move 3');
  // Read only after Cleo's card shows the shot. The positive check matters as much as the negative
  // one: it proves that the game's state was among what was heard, where an empty list would also
  // contain no "cells".
  const told = heard.join();
  expect(told).toContain('"ships":[[],[]]');
  expect(told).not.toContain('"cells":');
  await expectAccessible(ann.page);
});

test('a draw is accepted during the other’s move, and a day’s time that is over ends no game', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')] as const;
  await ann.api.patch('/api/v1/varno-settings', { data: { recessDailyMinutes: 5 } });
  await open([ann, ben], makeConversation([ann, ben], { name: 'tea' }));
  await invite(ann.page, /^Checkers/);
  await button(ann.page, 'Send invitation').click();
  await card(ben.page, 'Checkers').getByRole('button', { name: 'Join' }).click();
  await button(ann.page, 'Offer a draw').click();
  // Still Ann's move, so Ben accepts at a time when he could not move a piece.
  await expect(card(ben.page, 'Checkers').getByRole('status').first()).toHaveText("Ann's move");
  await button(ben.page, 'Accept draw').click();
  await expect(card(ann.page, 'Checkers')).toContainText('Draw - agreed');
  // Both want another one, and get one.
  await Promise.all([ann, ben].map(({ page }) => button(page, 'Rematch').click()));
  for (const { page } of [ann, ben]) {
    // Both pressed "Rematch", yet there are two cards: the finished game and one new one. Three
    // would mean that each press had started its own.
    await expect(page.getByRole('region', { name: 'Game: Checkers' })).toHaveCount(2);
    await expect(card(page, 'Checkers').getByRole('button', { name: 'Resign' })).toBeVisible();
    await expect(button(page, 'Rematch')).toHaveCount(0);
  }

  // 5 minutes are 300,000 ms, so Ben is exactly at the limit set above. It is written while the
  // rematch runs, because the test needs a game that is open when the time is used up.
  write(() => run(sql`update playTime set ms = 300000 where membershipId = ${ben.membershipId}`));
  const dialog = await invite(ben.page, /^Chess/);
  await expect(dialog).toContainText('Your Recess time for today is used up.');
  await expect(button(ben.page, 'Send invitation')).toBeDisabled();
  await button(ben.page, 'Cancel').click();
  // The limit blocks the new invitation, but the game already begun can still be played to its
  // end.
  await card(ben.page, 'Checkers').getByRole('button', { name: 'Resign' }).click();
  await button(ben.page, 'Yes, resign').click();
  await expect(card(ann.page, 'Checkers')).toContainText('Ann won, Ben resigned');
});
