/** Every page of the app on a made-up iPhone: nothing to press lies under its bars, and what one writes in stays in sight. */
import { globSync, readFileSync } from 'node:fs';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { makeBoard } from '#server/domains/boards/public/make-board.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { EDGES, KEYBOARD, openPhone, type Phone } from './support/phone.ts';
import { expect, test } from './support/test.ts';

/** Two workers share them: starting the app takes longer than a few pages. */
const GROUPS = 2;

/** What features and the shell have registered. */
const paths = globSync('web/*/routes.tsx').flatMap(pathsIn).toSorted();

function pathsIn(file: string): string[] {
  // Takes what stands between the quotes after `path:`, so `path: 'tickets/:id'` gives
  // `tickets/:id`. An empty path or one that begins with a slash does not fit and is left out.
  return [...readFileSync(file, 'utf8').matchAll(/\bpath: '([^'/][^']*)'/g)].map(([, path = '']) => path);
}

/** A record for each page that shows one. */
const examples = (ann: TestPerson): Record<string, string> => ({
  'chat/:id': makeConversation([ann], { name: 'Kitchen' }),
  'tickets/:id': makeTicket(ann.organizationId),
  'lumra/:id': makeBoard({
    organizationId: ann.organizationId,
    title: 'Plans',
    format: 'blank',
    hostId: ann.membershipId,
    pages: [{ title: '', items: () => [] }],
  }),
  'help/a/:slug': 'get-started',
});

for (let group = 0; group < GROUPS; group += 1) {
  // Every second path goes to the same group: places 0, 2, 4 to the first and 1, 3, 5 to the
  // second. The paths are sorted because they make up the test's title, which has to come out the
  // same in each worker that loads the file.
  const pages = paths.filter((_, place) => place % GROUPS === group);
  test(`pages on a phone: ${pages.join(', ')}`, async ({ browser, server: { address } }) => {
    const ann = makePerson(makeOrganization('Tea house'), 'Ann', 'owner');
    const made = examples(ann);
    const phone = await openPhone(browser, { platform: 'ios', address, token: ann.token });
    // Nobody waits for what glides into view.
    await phone.page.emulateMedia({ reducedMotion: 'reduce' });
    await phone.page.goto('https://localhost/app/home');
    await expect(phone.page.getByText('Tea house').first()).toBeVisible();
    const problems: string[] = [];
    for (const path of pages) {
      const example = made[path];
      // A new route with a parameter stops the test here until `examples` has a record for it, so
      // that it cannot go unchecked.
      if (path.includes(':') && !example) throw new Error(`/app/${path} needs an example here.`);
      // `chat/:id` becomes `/app/chat/` and the id of the example. The pattern replaces the first
      // parameter, which is enough for paths with one.
      const found = await problemsOf(phone, `/app/${path.replace(/:\w+/, example ?? '')}`);
      // Problems are gathered and compared at the end, so one run names those of all the pages in
      // the group.
      problems.push(...found.map((problem) => `${path}: ${problem}`));
    }
    expect(problems).toEqual([]);
    expect(phone.lost).toEqual([]);
    await phone.context.close();
  });
}

async function problemsOf({ page, keyboard }: Phone, path: string): Promise<string[]> {
  // `findHidden` comes first because it opens the page that `findCovered` then looks at. Both run
  // inside the browser, where nothing from this module exists: whatever they need has to come in
  // through the argument.
  const hidden = await page.evaluate(findHidden, { ...EDGES, path });
  await keyboard(true);
  const covered = await page.evaluate(findCovered, { ...EDGES, keyboard: KEYBOARD });
  // The keyboard goes down again, since the next page is first looked at without it.
  await keyboard(false);
  return [...hidden, ...covered];
}

/** Opens a page. Answers what can be pressed there and lies under the notch, or under the bar at the foot however far one scrolls. */
async function findHidden({ path, top, bottom }: typeof EDGES & { path: string }): Promise<string[]> {
  const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));
  // The page before stays until the next one has come.
  const shown = () =>
    `${document.title} ${document.querySelector(':is(main, [role="dialog"]) h1')?.textContent ?? ''}`;
  // Noted before the change of address, as the only sign that the new page has come is that title
  // or heading differ from this.
  const before = shown();
  history.pushState(null, '', path);
  // `pushState` changes the address without telling anyone, so the event that the router listens
  // to is sent by hand. The app is not loaded anew.
  dispatchEvent(new PopStateEvent('popstate'));
  const until = Date.now() + 15_000;
  // A page has come when its title or heading is new, it has a heading, and nothing in it is busy.
  // Without a heading the text ends with the space after the title. Two neighbouring pages alike
  // in title and heading would wait here until the time is up.
  while (shown() === before || shown().endsWith(' ') || document.querySelector('main [aria-busy="true"]')) {
    // Answered as a problem of this page and not thrown, so the pages after it still get their
    // turn.
    if (Date.now() > until) return [`it does not come after "${before}"`];
    await frame();
  }
  const look = (isHidden: (place: DOMRect) => boolean, where: string) =>
    [...document.querySelectorAll<HTMLElement>('a[href], button, input, select, textarea, [role="button"]')]
      .filter((element) => {
        const place = element.getBoundingClientRect();
        // What has no size cannot be pressed, such as a button in a closed part of the page.
        if (place.width === 0 || place.height === 0 || !isHidden(place)) return false;
        // The middle of the element, kept within the screen, as nothing is found at a point
        // outside it. On a screen 844 high, a button from 830 to 870 has its middle at 850 and is
        // tried at 843.
        const [x, y] = [
          place.x + place.width / 2,
          Math.min(Math.max(place.y + place.height / 2, 0), innerHeight - 1),
        ];
        // Counts if the topmost thing at that point is the element or lies inside it. What is
        // covered by something else, such as a sheet, could not be pressed there anyway.
        return element.contains(document.elementFromPoint(x, y));
      })
      .map((element) => `${element.ariaLabel ?? element.textContent.trim().slice(0, 40)} ${where}`);
  scrollTo(0, 0);
  await frame();
  // One pixel is allowed for rounding. What has been scrolled out above the screen altogether does
  // not count.
  const above = look((place) => place.top < top - 1 && place.bottom > 0, 'lies under the notch');
  // Everything that scrolls goes to its end; the browser limits the value, and the rest stays put.
  // What lies under the bar even now cannot be brought out by scrolling.
  for (const part of [document.documentElement, ...document.querySelectorAll('body *')]) {
    part.scrollTop = part.scrollHeight;
  }
  await frame();
  const below = look(
    (place) => place.bottom > innerHeight - bottom + 1 && place.top < innerHeight,
    'lies under the bar at the foot',
  );
  // Back to the top, so that the text boxes are next tried from where a person would start.
  scrollTo(0, 0);
  return [...above, ...below];
}

/** Text boxes that the keyboard covers while one writes in them. */
async function findCovered({ top, keyboard }: typeof EDGES & { keyboard: number }): Promise<string[]> {
  const pause = () => new Promise((resolve) => setTimeout(resolve, 16));
  const covered: string[] = [];
  const boxes = document.querySelectorAll<HTMLInputElement>(
    'main textarea, main input:not([type="checkbox"], [type="radio"], [type="file"], [type="range"], [type="color"])',
  );
  for (const box of boxes) {
    // Boxes that nobody can write in are passed over: invisible, disabled, or less than two pixels
    // wide.
    if (!box.checkVisibility() || box.disabled || box.getBoundingClientRect().width < 2) continue;
    box.focus();
    const isSeen = () => {
      const place = box.getBoundingClientRect();
      // The first 30 pixels are enough, because a tall box may well reach below the keyboard. One
      // that starts at 400 and is 500 high has to be free down to 430.
      return place.top >= top - 1 && Math.min(place.bottom, place.top + 30) <= innerHeight - keyboard;
    };
    // The page gets time to scroll the box into view, at most 100 pauses of 16 milliseconds, about
    // 1.6 seconds. A box in sight costs no wait.
    for (let waited = 0; waited < 100 && !isSeen(); waited += 1) await pause();
    if (!isSeen())
      covered.push(`${box.labels?.[0]?.textContent ?? box.ariaLabel ?? box.placeholder} is covered`);
  }
  // The last box lets go of the focus, so that it is not still being written in when the keyboard
  // goes down.
  (document.activeElement as HTMLElement | null)?.blur();
  return covered;
}
