/** A whole channel plays: everyone's answers count, and nobody learns anything early. */
import type { Page } from '@playwright/test';
import { get, run, sql, write } from '#server/core/database.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, test } from './support/test.ts';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const card = (page: Page, name: string) => page.getByRole('region', { name: `Game: ${name}` }).last();

/**
 * The fixed length lets the tests take `people[0]` or `people[2]` without asking whether somebody
 * is there.
 */
type Three = readonly [Colleague, Colleague, Colleague];
type Team = { join: (name: string, role?: 'owner') => Promise<Colleague> };

async function channel(team: Team): Promise<Three> {
  // They join in this order, and the order carries meaning: the first is the owner, and `begin`
  // makes the first the host.
  const people: Three = [await team.join('Ann', 'owner'), await team.join('Ben'), await team.join('Cleo')];
  const id = makeConversation(people, { name: 'friday' });
  await Promise.all(people.map(({ page }) => page.goto(`/app/chat/${id}`)));
  return people;
}

/**
 * Returns the dialog with nothing chosen, since one test goes on to a game and another to the
 * "Break" tab.
 */
async function openRecess(page: Page) {
  const box = page.getByRole('form', { name: /^Message/ }).getByRole('textbox');
  await box.fill('/recess');
  await box.press('Enter');
  return page.getByRole('dialog', { name: 'Recess' });
}

/** The first posts it, all join, and it begins. */
async function begin(people: Three, game: string, option?: string): Promise<void> {
  // `map` gives a list of unknown length; the cast restores the three that `Three` guarantees.
  const [host, ...others] = people.map(({ page }) => page) as [Page, Page, Page];
  const dialog = await openRecess(host);
  // The name goes into the pattern as it is, so a character with a meaning there would change what
  // is matched. The "&" in the names used here has none.
  await dialog.getByRole('button', { name: new RegExp(`^${game}`) }).click();
  if (option) await dialog.getByLabel(option, { exact: true }).check();
  await button(host, 'Send invitation').click();
  for (const page of others) await card(page, game).getByRole('button', { name: 'Join' }).click();
  // The number is part of the button's name, so the click waits until both others have reached the
  // host's page.
  await button(host, 'Start with 3 players').click();
}

test('a sketch is the same for everyone, also after a moment without a network, and its word stays secret', async ({
  team,
}) => {
  const people = await channel(team);
  // One list of received texts for each page, filled from before the game begins. Who draws is not
  // known yet, so all three are listened to, and the guessers' lists are picked out later.
  const heard = new Map<Page, string[]>();
  for (const { page } of people) {
    const texts: string[] = [];
    heard.set(page, texts);
    page.on('response', async (response) => {
      if (response.url().includes('/chat/')) texts.push(await response.text().catch(() => ''));
    });
  }
  await begin(people, 'Sketch & Guess');
  const word = 'zebra';
  // Makes the secret word a known one: all three entries of `words` become "zebra". The game must
  // have begun, or there is no row to change. `version` goes up in the same statement, so the new
  // state does not pass under the old number.
  write(() =>
    run(sql`update groupGames set version = version + 1, state = json_set(state, '$.words', json_array(${word}, ${word}, ${word}))
            where organizationId = ${people[0].organizationId}`),
  );
  const pages = people.map(({ page }) => page);
  const flags = await Promise.all(
    pages.map(async (page) => {
      // `isVisible` looks once and does not wait. Without this wait a page that is still drawing
      // itself would answer false, and no drawer might be found.
      await expect(page.getByText(/^Draw: /).or(page.getByLabel('Your guess'))).toBeVisible();
      return page.getByText(/^Draw: /).isVisible();
    }),
  );
  // Exactly one page should show "Draw:", so with flags of false, true, false the second is the
  // drawer and the others guess.
  const drawer = pages[flags.indexOf(true)] as Page;
  const [first, second] = pages.filter((page) => page !== drawer) as [Page, Page];
  await expect(drawer.getByText(`Draw: ${word}`)).toBeVisible();
  await expectAccessible(drawer);

  const sheet = drawer.getByRole('img', { name: 'Sketch' });
  // The mouse works in window coordinates, so the sheet has to be scrolled into place before it is
  // measured. Scrolling afterwards would leave the lines beside the paper.
  await sheet.evaluate((element) => element.scrollIntoView({ block: 'center' }));
  const paper = await sheet.boundingBox();
  // Each row starts 25 pixels below the one before: row 2 begins 70 below the top edge. A line
  // falls by only 15 on its way, so the four do not cross, and 30 steps give it many points.
  const line = async (row: number) => {
    const [x, y] = [(paper?.x ?? 0) + 20, (paper?.y ?? 0) + 20 + row * 25];
    await drawer.mouse.move(x, y);
    await drawer.mouse.down();
    await drawer.mouse.move(x + 250, y + 15, { steps: 30 });
    await drawer.mouse.up();
  };
  await line(0);
  await button(drawer, 'Red').click();
  // One line is drawn with a network, two without, and one after it is back, so lines that waited
  // and a line that did not have to end up in one sketch.
  await drawer.context().setOffline(true);
  await line(1);
  await line(2);
  // A wrong guess sent while the drawer is cut off. The game moves on at the server before the two
  // waiting lines get there.
  await first.getByLabel('Your guess').fill('a boiler, perhaps');
  await first.keyboard.press('Enter');
  await drawer.context().setOffline(false);
  await line(3);

  const lines = () =>
    get<{ count: number }>(
      sql`select json_array_length(state, '$.strokes') as count from groupGames
          where organizationId = ${people[0].organizationId}`,
    )?.count;
  // Exactly 4: fewer means a line was lost, more means one was sent twice. The time is longer than
  // usual because the waiting lines go out only after the connection has recovered.
  await expect.poll(lines, { timeout: 15_000 }).toBe(4);
  /** What the game has, and what only the pen has. */
  const drawn = (page: Page) =>
    card(page, 'Sketch & Guess').evaluate((game) =>
      [...game.querySelectorAll('canvas')].map((sheet) => sheet.toDataURL()),
    );
  // An untouched canvas of the same size, as a picture to compare with. The size has to match,
  // because a blank picture of another size gives another text.
  const blank = await drawer.evaluate((selector) => {
    const like = document.querySelector<HTMLCanvasElement>(selector);
    return Object.assign(document.createElement('canvas'), {
      width: like?.width,
      height: like?.height,
    }).toDataURL();
  }, '[aria-label="Sketch"]');
  // The second canvas holds what only the pen has. Once it is blank, all the lines have moved over
  // to the game's own canvas, and the drawer's page can serve as the model for the others.
  await expect.poll(async () => (await drawn(drawer))[1]).toBe(blank);
  for (const page of [first, second]) {
    // Compares the pictures themselves, both layers, so a line that is in the wrong place or
    // colour fails even when the count is right.
    await expect.poll(() => drawn(page)).toEqual(await drawn(drawer));
  }

  await expect(second.getByRole('log').last()).toContainText('a boiler, perhaps');
  // By now both guessers have received the lines and the wrong guess, so their lists are not empty
  // when the word is looked for.
  for (const page of [first, second]) expect(heard.get(page)?.join()).not.toContain(word);
  await first.getByLabel('Your guess').fill(word);
  await first.keyboard.press('Enter');
  await expect(first.getByText('You got it. Wait for the next round.')).toBeVisible();
  await expect(second.getByText('Got it: ')).toBeVisible();
  // Asked of the second guesser alone: they learn that somebody got it, while the word itself must
  // not be in anything they received.
  expect(heard.get(second)?.join()).not.toContain(word);
  await expectAccessible(second);
});

test('three who type as fast as they can lose no answer, and never touch the mouse', async ({ team }) => {
  const people = await channel(team);
  await begin(people, 'Math Sprint');
  const typed = await Promise.all(
    people.map(async ({ page }, place) => {
      await page.getByLabel('Your answer').focus();
      // 12, 13 and 14 answers: different for each person, so a total that landed with the wrong
      // one would show.
      const count = 12 + place;
      for (let answer = 0; answer < count; answer += 1) {
        await page.keyboard.type('12');
        await page.keyboard.press('Enter');
      }
      return count;
    }),
  );
  for (const [place, { page }] of people.entries()) {
    await expect
      .poll(async () => {
        const text = await page.getByText(/^Right \d+, wrong \d+$/).innerText();
        // Adds right and wrong, since "12" need not be the right answer. "Right 2, wrong 11" makes
        // 13, which is what the second person must reach. If the text has no numbers the sum is 0,
        // and the poll goes on.
        return (text.match(/\d+/g) ?? []).reduce((sum, count) => sum + Number(count), 0);
      })
      .toBe(typed[place]);
    await expect(page.getByLabel('Your answer')).toBeFocused();
  }
});

test('an answer that does not arrive goes back to the field', async ({ team }) => {
  const people = await channel(team);
  await begin(people, 'Anagram Sprint');
  const { page } = people[0];
  // Holds all three moves until the words are typed, so they fail together, after the field has
  // already been emptied for each.
  const typed = Promise.withResolvers<void>();
  await page.route('**/group/move', async (route) => {
    await typed.promise;
    await route.abort();
  });
  const field = page.getByLabel('Type a word');
  for (const word of ['one', 'two', 'three']) {
    await field.fill(word);
    await field.press('Enter');
    // The field is emptied before any answer is known. Only then can the next word be typed
    // without waiting.
    await expect(field).toHaveValue('');
  }
  typed.resolve();
  await expect(field).toHaveValue('one');
  await expect(page.getByText(/^Could not reach/)).toHaveCount(3);
  await page.unroute('**/group/move');
  // One failed word is back in the field at a time: sending it brings the next. A set shows a loss
  // or a repeat, since either would leave fewer than three. Sorting makes the order in which they
  // return unimportant.
  const left = new Set<string>();
  for (let count = 0; count < 3; count += 1) {
    left.add(await field.inputValue());
    await field.press('Enter');
  }
  expect([...left].toSorted()).toEqual(['one', 'three', 'two']);
});

test('the Owner’s question is asked, and its answer is shown once its time is over', async ({
  team,
  server,
}) => {
  const people = await channel(team);
  const [{ page: owner }, { page: ben }] = people;
  const back = owner.url();
  // Ben is not the owner, so the page for questions leads him away to `/app/recess`. `back` is the
  // channel's address, to which both return before the game begins.
  await ben.goto('/app/recess/trivia');
  await expect(ben).toHaveURL(/\/app\/recess$/);
  await ben.goto(back);

  await owner.goto('/app/recess/trivia');
  await button(owner, 'Add a question').click();
  await owner.getByLabel('Question', { exact: true }).fill('Who waters the plants?');
  for (const [place, name] of ['Ann', 'Ben', 'Cleo', 'Nobody'].entries()) {
    await owner.getByRole('textbox', { name: `Answer ${place + 1}` }).fill(name);
  }
  // Answer 2 is Ben, as `place + 1` counts from 1. The three people below are then made to end
  // differently: Ben picks Cleo, Ann picks Ben, and Cleo picks nothing.
  await owner.getByRole('radio', { name: 'Answer 2' }).check();
  await expectAccessible(owner);
  await button(owner, 'Add question').click();
  await expect(owner.getByText('Question added.')).toBeVisible();
  await expect(owner.getByText('Ann / Ben (correct) / Cleo / Nobody')).toBeVisible();
  await owner.goto(back);

  await begin(people, 'Vavado Trivia', 'Vavado');
  // The server's clock is moved instead of waiting: once to bring up the question, and once more
  // below to end its time.
  server.moveClock(3000);
  for (const { page } of people) {
    await expect(card(page, 'Vavado Trivia')).toContainText('Question 1 of 1');
    await expect(page.getByText('Who waters the plants?')).toBeVisible();
  }
  // The pattern ends right after the name. Once chosen, the button's name goes on with "your
  // answer", which is how the next check tells that the press counted and focus stayed.
  await ben.getByRole('button', { name: /: Cleo$/ }).click();
  await expect(ben.getByRole('button', { name: /: Cleo, your answer$/ })).toBeFocused();
  await owner.getByRole('button', { name: /: Ben$/ }).click();
  // Both answers must be in before the clock is moved again, or one of them could come after the
  // time is over.
  await expect(ben.getByText('2 answered')).toBeVisible();
  server.moveClock(20_000);
  await expect(ben.getByText('Not this time.')).toBeVisible();
  await expect(owner.getByText('You got it.')).toBeVisible();
  await expect(people[2].page.getByText('You did not answer.')).toBeVisible();
  await expect(ben.getByRole('list', { name: 'Scores' })).toContainText('Ann 1');
  await expectAccessible(ben);
});

test('a break pairs people up, and calls them back to work wherever they are', async ({ team, server }) => {
  const [{ page: ann }, { page: ben }, { page: cleo }] = await channel(team);
  await openRecess(ann);
  await ann.getByRole('tab', { name: 'Break' }).click();
  await button(ann, 'Post a break').click();
  await card(ben, 'Break together').getByRole('button', { name: 'Join' }).click();
  // The pair may be named in either order. Ann posted the break and is part of it, so Ben makes
  // two, and Cleo is left waiting.
  await expect(ben.getByText('Ann and You').or(ben.getByText('You and Ann'))).toBeVisible();
  await card(cleo, 'Break together').getByRole('button', { name: 'Join' }).click();
  await expect(cleo.getByText('Waiting for one more')).toBeVisible();
  await expect(button(ann, 'Play Code Crack')).toBeVisible();
  await expect(button(ben, 'Play Five in a Row')).toBeVisible();
  // In one moment: a click would wait until nothing moves, and by then the other one's game is there.
  await Promise.all([
    button(ann, 'Play Noughts & Crosses').dispatchEvent('click'),
    button(ben, 'Play Five in a Row').dispatchEvent('click'),
  ]);
  const links = await Promise.all(
    [ann, ben].map((page) => page.getByRole('link', { name: 'Open your game' }).getAttribute('href')),
  );
  // The two asked for different games at the same time. One address for both means that one wish
  // won and the other led to the same game.
  expect(links[0]).toBe(links[1]);
  await expect(ann.getByRole('region', { name: /^Game: (Noughts & Crosses|Five in a Row)$/ })).toHaveCount(1);
  // Cleo leaves the channel before the clock moves: the call back to work has to reach her on
  // another page too, and she never had a partner.
  await cleo.goto('/app/activity');
  server.moveClock(10 * 60_000);
  for (const page of [ann, cleo])
    await expect(page.getByText('Break over. Back to work.').first()).toBeVisible();
});

test('a puzzle is filled as fast as one types, by keyboard alone', async ({ team }) => {
  const ann = await team.join('Ann');
  const { page } = ann;
  await page.goto(`/app/chat/${makeConversation([ann, await team.join('Ben')], { name: 'friday' })}`);
  const dialog = await openRecess(page);
  await dialog.getByRole('button', { name: /^Number Place/ }).click();
  await dialog.getByLabel('Hard').check();
  await button(page, 'Send invitation').click();
  // Ben is a member but does not join, so the host starts alone.
  await button(page, 'Start with 1 player').click();
  const grid = page.getByRole('group', { name: 'Number Place grid' });
  const cells = grid.getByRole('button');
  await cells.first().focus();
  for (let column = 1; column <= 9; column += 1) {
    await page.keyboard.press('7');
    // No arrow after the ninth cell, so focus ends on it, at index 8. There is no wait between the
    // keys, which would show a digit that landed in the wrong cell.
    if (column < 9) await page.keyboard.press('ArrowRight');
  }
  await expect(cells.nth(8)).toBeFocused();
  const names = () => cells.evaluateAll((all) => all.slice(0, 9).map((cell) => cell.ariaLabel ?? ''));
  // A cell counts as full if it was given from the start, where the 7 changes nothing, or if it
  // now holds the 7. Collecting the others makes a failure show their names.
  const isFull = (name: string) => name.endsWith(', given') || name.endsWith(', 7');
  expect((await names()).filter((name) => !isFull(name))).toEqual([]);
  await expectAccessible(page);
  await page.reload();
  // `names` does not wait. Read before the grid is there, it would give an empty list, and the
  // check after the reload would pass without looking at any cell.
  await expect(cells.first()).toBeVisible();
  expect((await names()).filter((name) => !isFull(name))).toEqual([]);
});
