/** People take a break: puzzles that colleagues compare, and a few slow breaths. */
import type { Page } from '@playwright/test';
import { write } from '#server/core/database.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { startGame } from '#server/domains/games/public/start-game.ts';
import { wayUp } from '#server/domains/recess/public/testing.ts';
import type { DailyLadder } from '#shared/records/recess.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { expect, test } from './support/test.ts';

/**
 * Playwright ignores exact for a pattern, so one helper serves whole names as well as beginnings
 * such as /^Calm/.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * Several parts of the page have buttons and headings alike, so checks are bound to the named
 * region they mean.
 */
const section = (page: Page, name: string) => page.getByRole('region', { name, exact: true });

test('somebody climbs the ladder with a wrong step, and colleagues read how far it was', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const tea = makeConversation([ann, ben], { name: 'tea' });
  const { page } = ann;
  await page.goto('/app/recess');
  const ladder = section(page, 'Daily Word Ladder');
  // The solution is worked out from the day's ladder as the server gives it, so the test holds
  // whatever words come up.
  const way = wayUp((await (await ann.api.get('/api/v1/recess/daily/ladder')).json()) as DailyLadder);
  // Reading from a list may give undefined, which is entered as an empty step.
  const enter = async (word: string | undefined) => {
    await ladder.getByLabel('Step').fill(word ?? '');
    await page.keyboard.press('Enter');
  };
  // Two letters are refused at once, before anything is sent in with Finish.
  await enter('no');
  await expect(ladder).toContainText('Use a four-letter word.');
  // The third word is swapped for a wrong one: with way as a, b, c, d the steps are a, b, ZZZZ, d.
  // The wrong one has index 2 and is therefore named as step 3 below.
  for (const word of [...way.slice(0, 2), 'ZZZZ', ...way.slice(3)]) await enter(word);

  // A look at a message takes nothing away.
  await page.goto(`/app/chat/${tea}`);
  // The steps were not handed in yet, so they have to outlast leaving the page and coming back.
  await page.goBack();
  await button(page, 'Finish').click();
  await expect(ladder.getByRole('alert')).toContainText('Step 3: ');
  // Just one step is marked, although the word after it does not follow from it either.
  await expect(ladder.getByText('(not accepted)')).toHaveCount(1);
  await expect(ladder).toContainText('zzzz (not accepted)');
  await expectAccessible(page);
  await button(page, 'Remove the step that was not accepted').click();
  // The later steps are still there, so the right word has to go into the gap and not to the end.
  // Otherwise the ladder would not be accepted.
  await enter(way[2]);

  // It arrives, and nobody hears of it. The second press finds it done.
  await loseAnswers(page, '**/daily/ladder');
  await button(page, 'Finish').click();
  await expect(ladder.getByRole('alert')).toContainText('Could not reach');
  // No number of times was given above, so answers are lost until the route is taken away. The
  // pattern must be the same one for that.
  await page.unroute('**/daily/ladder');
  await button(page, 'Finish').click();
  // The server already had the result from the first press. The second shows it as done, and the
  // streak is 1 and not 2.
  await expect(ladder).toContainText(`Done in ${way.length} steps.`);
  await expect(ladder).toContainText('■'.repeat(way.length));
  await expect(ladder).toContainText('Streak: 1 day.');

  await button(page, 'Post to channel').click();
  await button(page, 'Post').click();
  await expect(ladder.getByRole('status')).toHaveText('Posted to the channel.');
  await ben.page.goto(`/app/chat/${tea}`);
  const message = ben.page.getByRole('log').getByRole('listitem').last();
  await expect(message).toContainText('■'.repeat(way.length));
  const text = (await message.textContent())?.toLowerCase() ?? '';
  // The post may show how far it was, but must not give the solution away. Comparing the list of
  // words found with an empty one makes a failure name them.
  expect(way.filter((word) => text.includes(word))).toEqual([]);
});

test('eight quick puzzles, once a day', async ({ team }) => {
  const { page } = await team.join('Ann');
  await page.goto('/app/recess');
  const warmup = section(page, 'Brain Warm-up');
  await button(page, "Start today's warm-up").click();
  // Puzzles 4 and 8 are about cells to remember; the other six are answered with whatever button
  // comes first, right or wrong.
  for (let puzzle = 1; puzzle <= 8; puzzle += 1) {
    // The focused heading proves that the next puzzle is on the page, so a press cannot land on
    // the one before.
    await expect(warmup.getByRole('heading', { name: `Puzzle ${puzzle} of 8` })).toBeFocused();
    if (puzzle % 4 !== 0) {
      await warmup.getByRole('button').first().click();
      continue;
    }
    // The pattern is shown by pressed cells. Their names are read while they are lit, because the
    // locator would find nothing once they go dark.
    const lit = warmup.locator('[aria-pressed="true"]');
    await lit.first().waitFor();
    const names = await lit.evaluateAll((cells) => cells.map((cell) => cell.getAttribute('aria-label')));
    // Waits until the puzzle takes answers; presses during the showing would not count as such.
    await expect(button(page, 'Next')).toBeEnabled();
    for (const name of names) await button(page, name ?? '').click();
    if (puzzle === 4) await expectAccessible(page);
    await button(page, 'Next').click();
  }
  // The two memory puzzles are answered rightly, so at least 2 of 8 are right. Luck decides the
  // other six, hence the range.
  await expect(warmup).toContainText(/Today: [2-8] of 8 right, in \d+ seconds\./);
  await expect(warmup).toContainText('Come back tomorrow for a new set.');
  await expect(warmup.getByRole('img', { name: 'Your score for the last day' })).toBeVisible();
});

test('whoever wins stands on the scoreboard, and a game that waits is one press away', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const conversationId = makeConversation([ann, ben], { name: 'tea' });
  const { organizationId } = ann;
  const pair = { organizationId, conversationId, hostId: ann.membershipId, opponentId: ben.membershipId };
  // The ids come back in the order of the kinds, so the first is the chess game. The other game is
  // left open, to be found later under "My games".
  const [won] = write(() => (['chess', 'xo'] as const).map((kind) => startGame({ ...pair, kind })));
  // Ben gives up, which makes Ann the winner without a single move being played.
  await ben.api.post(`/api/v1/chat/messages/${won}/game/resign`);
  const { page } = ann;
  await page.goto('/app/recess');
  const board = section(page, 'Scoreboard');
  await expect(board.getByRole('tab', { name: 'This month' })).toHaveAttribute('aria-selected', 'true');
  await expect(board.getByRole('row', { name: '1 Ann 1 0 0' })).toBeVisible();
  await board.getByLabel('Game').selectOption('Chess');
  await expect(board.getByRole('row', { name: '1 Ann 1 0 0 1016' })).toBeVisible();
  await board.getByRole('tab', { name: 'Last month' }).click();
  // The game ended just now, so it must count for this month alone.
  await expect(board).toContainText('No games finished yet');
  await expectAccessible(page);

  // The text of neighbouring elements is read without a gap, which is why the name and "Your move"
  // run together.
  await expect(section(page, 'My games')).toContainText('Noughts & Crosses with BenYour move');
  await page.getByRole('link', { name: 'Noughts & Crosses with Ben' }).click();
  await expect(page.getByRole('region', { name: 'Game: Noughts & Crosses' })).toBeInViewport();

  // The menu in a conversation leads to a puzzle, also a second time.
  await page
    .getByRole('form', { name: /^Message/ })
    .getByRole('textbox')
    .fill('/recess');
  await page.keyboard.press('Enter');
  // Holds the answer back until the test lets it go. The route's handler puts its own resolve in
  // here, so calling this before the request has come does nothing.
  let answer = () => {};
  await page.route('**/recess/mine', async (route) => {
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    await route.continue();
  });
  await button(page, /^Brain Warm-up/).click();
  await expect(section(page, 'Brain Warm-up')).toBeAttached();
  // The section is reached and focused while its data is still under way, so the jump does not
  // depend on how fast the server is.
  await expect(section(page, 'Brain Warm-up').getByRole('heading').first()).toBeFocused();
  answer();
  // The distance is measured from the top of the window. A section that is not there counts as 999
  // and fails. The check comes after the answer is let go, as content that arrives above could
  // push the section down.
  const isAtTop = () =>
    expect.poll(async () => (await section(page, 'Brain Warm-up').boundingBox())?.y ?? 999).toBeLessThan(200);
  await isAtTop();
  // Scrolled away first, so that the second press has something to do although it leads to the
  // same place as before.
  await page.evaluate(() => window.scrollTo(0, 0));
  await button(page, /^Brain Warm-up/).click();
  await isAtTop();
});

test('two minutes of breathing, from a conversation and back', async ({ team }) => {
  const ann = await team.join('Ann');
  const { page } = ann;
  const tea = makeConversation([ann], { name: 'tea' });
  await page.goto(`/app/chat/${tea}`);
  await page.evaluate(() => {
    // The stored pace is not one the page offers, so it falls back to Calm, while the 2 minutes
    // and the dusk are kept. One bad value does not throw away the others.
    localStorage.setItem('varno.breathe', '{"pace":"hasty","mins":2,"scene":"dusk"}');
  });
  await page
    .getByRole('form', { name: /^Message/ })
    .getByRole('textbox')
    .fill('/recess');
  await page.keyboard.press('Enter');
  await page.getByRole('tab', { name: 'Breathe' }).click();
  await button(page, 'Start breathing').click();
  for (const chosen of [/^Calm/, '2 min', 'Desert dusk']) {
    await expect(button(page, chosen)).toHaveAttribute('aria-pressed', 'true');
  }
  await expectAccessible(page);
  await button(page, 'Start').click();
  await expectAccessible(page);
  await button(page, 'End').click();
  // Ending early leads to the closing page too. The next round ends with another saying.
  await expect(page.getByRole('blockquote')).toContainText('Ovid');

  const time = Date.now();
  await page.clock.install({ time });
  // From here time moves only when the test says so. The clock is stopped a minute ahead, because
  // it can be paused only at a moment still to come.
  await page.clock.pauseAt(time + 60_000);
  await button(page, 'Breathe again').click();
  await expect(page.getByText('Breathe in · 1')).toBeVisible();
  await expect(page.getByText('Sit back and let the chair hold you.')).toBeVisible();
  // A calm breath is 4 seconds in and 6 out. After 3 seconds the count is at 4, after 4 the breath
  // turns, after 9 the count is at 6, and after 10 the next breath begins with 1:50 left of 2:00.
  await page.clock.runFor(3000);
  await expect(page.getByText('Breathe in · 4')).toBeVisible();
  await page.clock.runFor(1000);
  await expect(page.getByText('Breathe out · 1')).toBeVisible();
  await page.clock.runFor(5000);
  await expect(page.getByText('Breathe out · 6')).toBeVisible();
  await page.clock.runFor(1000);
  await expect(page.getByText('One hand on your chest')).toBeVisible();
  await expect(page.getByRole('timer')).toHaveText('1:50');
  // Out of sight a browser rings timers late, and the end comes in time all the same.
  await page.clock.fastForward(109_000);
  // 10 seconds had passed and 109 were skipped, which makes 119 of 120. Skipping lets a due timer
  // ring once at most, so the remaining time must come from the clock and not from counted rings.
  await expect(page.getByRole('timer')).toHaveText('0:01');
  await page.clock.runFor(1000);
  await expect(page.getByRole('heading', { name: 'Well done.' })).toBeFocused();
  await expect(page.getByRole('blockquote')).toContainText('Seneca');
  await button(page, 'Done').click();
  // The way back leads to the conversation that the break was started from, across the pages in
  // between.
  await expect(page).toHaveURL(`/app/chat/${tea}`);
  await expect(page.getByRole('form', { name: /^Message/ })).toBeVisible();
});

test('each sound can be heard, none is too loud, and its way to the speakers is closed afterwards', async ({
  team,
}) => {
  const { page } = await team.join('Ann');
  // The same graph, worked out at once and without a speaker.
  await page.addInitScript(() => {
    // Collects each context that the page opens, so the test can reach the newest. The script runs
    // anew with each load, and the list then starts empty.
    const made: OfflineAudioContext[] = [];
    class Recorder extends OfflineAudioContext {
      isClosed = false;
      constructor() {
        // One channel of 12 seconds at 44,100 samples a second, which makes 529,200 samples.
        super(1, 44_100 * 12, 44_100);
        made.push(this);
      }
      /**
       * An offline context refuses to resume before its rendering has begun, so this does nothing
       * instead.
       */
      override async resume() {}
      /**
       * An offline context has no close of its own. This one merely notes the call, for the test
       * to ask about.
       */
      async close() {
        this.isClosed = true;
      }
    }
    Object.assign(window, { AudioContext: Recorder, made });
  });
  await page.goto('/app/recess/breathe');
  for (const scene of ['Ocean', 'Rain', 'Leaves', 'Night']) {
    await button(page, scene).click();
    await button(page, 'Start').click();
    await button(page, 'Play sound').click();
    const levels = await page.evaluate(async () => {
      const { made } = window as unknown as { made: OfflineAudioContext[] };
      // Without a context the samples are empty and the first counts as 1, so silence for lack of
      // any sound fails the checks instead of passing them.
      const samples = (await made.at(-1)?.startRendering())?.getChannelData(0) ?? new Float32Array();
      // The first 4 seconds are left out, so a slow start does not lower the mean. The remaining 8
      // are measured.
      const later = samples.slice(44_100 * 4);
      const loudest = later.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
      const mean = Math.sqrt(later.reduce((sum, sample) => sum + sample * sample, 0) / later.length);
      return { begins: Math.abs(samples[0] ?? 1), loudest, mean };
    });
    // A sound that starts far from zero is heard as a click. A sample beyond 1 would be cut off by
    // the speakers, and the mean must be high enough that something is really heard.
    expect(levels.begins).toBeLessThan(0.01);
    expect(levels.loudest).toBeLessThan(1);
    expect(levels.mean).toBeGreaterThan(0.005);
    await button(page, 'End').click();
    // Asked repeatedly, as the context need not be closed at the very moment of the press.
    await expect
      .poll(() =>
        page.evaluate(() => (window as unknown as { made: { isClosed: boolean }[] }).made.at(-1)?.isClosed),
      )
      .toBe(true);
    await button(page, 'Done').click();
    // Opened by its address: what was before it is not ours.
    await expect(page).toHaveURL('/app/recess');
    // Loads the page afresh for the next sound, so no context is left over from the last one.
    await page.goto('/app/recess/breathe');
  }
  // Wherever the focus is.
  await expect(page.getByRole('heading', { name: 'Breathe' })).toBeFocused();
  // With the focus taken away, Escape has to be heard by the page as a whole and not by the
  // heading.
  await page.locator(':focus').blur();
  await page.keyboard.press('Escape');
  await expect(page).toHaveURL('/app/recess');
});
